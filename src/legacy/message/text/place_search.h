#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <unordered_set>
#include <vector>

#include "legacy/message/grammar/message_grammar.h"

namespace Legacy {

/// The stands of one search as numbers, so that what is known about them can be looked up.
class NumberedStands {
public:
    static constexpr int kNone = -1;
    struct Move {
        int stand = kNone;      ///< none when the definition does not allow it
        int row = 0;            ///< 0 for the end of the message
        bool hasOther = false;  ///< there is another way to the same row
        const Step* step = nullptr;
    };

    explicit NumberedStands(const MessageGrammar& grammar) : grammar_(grammar) {}

    int NumberOf(const Stand& stand);
    int RowOf(int stand) const;
    /// Whether a member of a free-order group has come that may not come again, or had to come.
    bool HasCome(int row, int stand) const;
    /// A member of a free-order group that repeats can go on with the group, or begin the next occurrence of
    /// the segment around it. `way` chooses, from 0 on.
    Move GoTo(int row, int stand, std::size_t way = 0);

private:
    struct Less {
        bool operator()(const Stand& left, const Stand& right) const {
            return left.row != right.row ? left.row < right.row : left.used < right.used;
        }
    };

    Stand StandOf(int stand) const;

    const MessageGrammar& grammar_;
    // Where no member of a free-order group has come, the stand has the number of its row. The others follow.
    std::map<Stand, int, Less> numbers_;
    std::vector<const Stand*> others_;
    /// From each stand, by row, into, within and out of free-order groups. All others are the same in every
    /// text, so the grammar remembers them.
    std::vector<std::vector<Move>> moves_;
    std::set<Step> steps_;
};

/// The rows of a message definition that count.
struct MessagePart {
    int first = 1, last = 0;
    bool isWhole = true;
};

/// A set whose place is asked for.
struct SearchedSet {
    const std::vector<int>* rows = nullptr;  ///< where it may stand, ascending
    int outside = 0;                         ///< its number when it may also stand outside the rows, else 0
};

/// A row that was found for a set, and the way there from the row of the set before it.
struct FoundRow {
    int row = 0;
    int stand = 0;               ///< behind it
    const Step* step = nullptr;  ///< null outside the rows
};

/// Finds rows for the sets of a message that its definition allows in this order.
///
/// A set can stand at several rows, and only the sets behind it tell which is right. So each set gets the
/// first row from which all others can still be placed. CanPlace() says whether they can: it looks for any
/// placement and remembers dead ends, since that depends on nothing but the set and the stand before it.
/// There is no recursion over the sets: a text can have a million.
///
/// A stand remembers which rows of a free-order group have come. Where a set has many rows there, that could
/// be any selection of them. But most are alike, so CanPlace() tries only the first of these. Whether
/// *segments* in any order that open with the same set fit a text is NP-complete: there it gives up after
/// some seconds.
class PlaceSearch {
public:
    /// Whether the values of a set are those that the definition forces at a row.
    using Agrees = std::function<bool(std::size_t set, int row)>;

    /// With `isBeginning` the sets need not be a whole message.
    PlaceSearch(const MessageGrammar& grammar, std::span<const SearchedSet> sets, const MessagePart& part,
                const Agrees& agrees, bool isBeginning = false);

    /// The first set that finds no row when they stand in ascending order, which costs less to say than
    /// whether they can be placed.
    std::optional<std::size_t> FirstWithoutRow() const;

    /// Places all sets, whatever their values. If that fails, it places those before the one that gets
    /// furthest.
    bool Find();
    /// Once they can be placed: so that all values agree, or else those of as many sets as possible from the
    /// first one on.
    void FindAgreeing();
    /// The next placement in which all values agree; false when the last set has no further row.
    bool FindNext();

    /// The rows that were found, from the first set on.
    const std::vector<FoundRow>& Rows() const { return rows_; }
    /// The first row that the set behind these could be meant for; 0 for none, and for the end of the
    /// message.
    int RefusedRow() const;

    const NumberedStands& Stands() const { return stands_; }
    /// The stand behind the sets that have rows.
    int LastStand() const { return rows_.empty() ? firstStand_ : rows_.back().stand; }

private:
    /// The rows of a set that were tried from a stand.
    struct Visit {
        int stand;
        std::uint32_t candidate = 0;  ///< the next row
        std::uint32_t way = 0;        ///< there
        bool isSecondRound = false;   ///< those behind the last one have been tried
    };
    /// Can the sets from one on be placed behind a stand? What is known of the answers.
    struct Question {
        bool valuesCount;
        bool isBeginning;          ///< the message need not end behind the sets
        std::size_t end;           ///< the number of sets that shall be placed
        std::vector<int> open;     ///< for each set the last stand with the answer yes
        std::size_t furthest = 0;  ///< the last set that was reached
        std::unordered_set<std::uint64_t> deadEnds = {};
        std::size_t tries = 0;  ///< rows that led there behind members of free-order groups
    };

    void FindLimits();
    std::size_t FirstCandidate(std::size_t set, int stand) const;
    bool IsWithinLimits(std::size_t set, int row) const;
    bool GoOn(std::size_t set, Visit& visit, FoundRow& next, const Question* question = nullptr);
    bool MayEnd(int stand);

    bool CanPlace(Question& question, std::size_t set, int stand);
    bool MayTake(const Question& question, std::size_t set, const FoundRow& next);
    bool HasBetterRow(const Question& question, std::size_t set, int stand, int row, bool isNewGroup) const;

    bool Answer(Question& question);
    void TakeFirstRows(Question& question);
    bool TakeNextRow(Question& question);

    static std::uint64_t Key(std::size_t set, int stand) {
        return std::uint64_t{set} << 32 | static_cast<std::uint32_t>(stand);
    }

    const MessageGrammar& grammar_;
    std::span<const SearchedSet> sets_;
    MessagePart part_;
    const Agrees& agrees_;
    NumberedStands stands_;
    int firstStand_;
    /// For each set the highest row from which on it and those behind it still find rows in ascending order.
    std::vector<int> limits_;

    Question anyValues_, rightValues_;
    std::vector<FoundRow> rows_;
    std::vector<Visit> visits_;  ///< how the rows were found, to go on from there
};

}  // namespace Legacy
