#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <unordered_set>
#include <utility>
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

/// Finds the rows of a definition at which the sets of a message stand.
///
/// The same set can stand at several rows, and only the sets behind it tell which is right:
///
///     1 MSGID   2 REF?   3 TOPIC?   4 REF   5 ( 6 UNIT   7 REF?   8 )*   9 REF?
///
///     MSGID REF                  1 4: at the first row that fits, 2, it would leave the required REF missing
///     MSGID REF REF              1 2 4: it stands as far in front as the others allow
///     MSGID REF UNIT REF UNIT    1 4 6 7 6: behind row 9 there could be no UNIT
///
/// Taking the first row that fits and going back where nothing follows would find this, too, but each set
/// with two rows doubles the work. So the search asks one question, CanPlace(): *can the sets from this one
/// on be placed behind this stand?* The answer depends on nothing else, so it is remembered, and no way is
/// gone twice. Then each set takes the first row behind which the answer is yes. There is no recursion over
/// the sets: a text can have a million.
///
/// Rules may ask for another placement. Then the last set with another such row takes it, and those behind it
/// begin anew.
///
/// Groups in any order are what makes it hard. There a stand also tells which rows of the group have come,
/// and where a set has many rows that could be any selection of them. But most rows are alike, so CanPlace()
/// tries only the best of these. Whether *segments* in any order that open with the same set fit a text is
/// NP-complete: there it gives up after some seconds.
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
    /// The next placement in which all values agree; false when there is none. Then no set has a row.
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
    /// What was tried for a set from a stand. Its candidates are the rows that could follow, and behind the
    /// last one "outside the rows", where the set may stand there.
    struct Visit {
        int stand;
        std::uint32_t tried = 0;  ///< so many candidates
        std::uint32_t way = 0;    ///< the next one to the candidate behind these
    };
    /// Can the sets from one on be placed behind a stand? What is known of the answers.
    struct Question {
        bool valuesCount;
        bool isBeginning;                                 ///< the message need not end behind the sets
        std::size_t end;                                  ///< the number of sets that shall be placed
        std::vector<int> open;                            ///< for each set the last stand with the answer yes
        std::size_t furthest = 0;                         ///< the last set that was reached
        std::unordered_set<std::uint64_t> alsoOpen = {};  ///< all others with the answer yes
        std::unordered_set<std::uint64_t> deadEnds = {};
        std::size_t tries = 0;  ///< rows that led there behind members of free-order groups

        bool IsOpen(std::size_t set, int stand) const {
            return open[set] == stand || alsoOpen.contains(Key(set, stand));
        }
        void Open(std::size_t set, int stand) {
            const int last = std::exchange(open[set], stand);
            if (last != stand && last != NumberedStands::kNone) alsoOpen.insert(Key(set, last));
        }
    };

    void FindLimits();
    std::size_t FirstCandidate(std::size_t set, int stand) const;
    bool IsWithinLimits(std::size_t set, int row) const;
    std::optional<FoundRow> NextRow(std::size_t set, Visit& visit, int begin);
    bool MayEnd(int stand);

    bool CanPlace(Question& question, std::size_t set, int stand);
    bool MayTake(const Question& question, std::size_t set, const FoundRow& next);
    bool HasBetterRow(const Question& question, std::size_t set, int stand, const FoundRow& found) const;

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
