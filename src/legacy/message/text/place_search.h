#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "legacy/message/grammar/message_grammar.h"

namespace Legacy {

/// The stands of one search as numbers, so that what is known about them can be looked up.
class NumberedStands {
public:
    static constexpr int kNone = -1;
    struct Move {
        int stand = kNone;  ///< none when the definition does not allow it
        const Step* step = nullptr;
        bool hasOther = false;  ///< there is another way to the same row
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

    const MessageGrammar& grammar_;
    // Where no member of a free-order group has come, the stand has the number of its row. The others follow.
    std::map<Stand, int, Less> numbers_;
    std::vector<const Stand*> others_;
    std::unordered_map<std::uint64_t, std::vector<Move>> moves_;
    std::deque<Step> steps_;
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
/// A set can stand at several rows, and only the sets behind it tell which is right. So the rows are tried
/// one after the other, the lowest first and "outside the rows" last. Whether the rest of the message can be
/// placed depends on nothing but the set and the stand before it: what has failed once is not tried again,
/// and the work, which would double with each set, grows with their number. There is no recursion, since a
/// text can have a million sets.
class PlaceSearch {
public:
    /// Whether the values of a set are those that the definition forces at a row.
    using Agrees = std::function<bool(std::size_t set, int row)>;

    /// With `isBeginning` the sets need not be a whole message.
    PlaceSearch(const MessageGrammar& grammar, const std::vector<SearchedSet>& sets, const MessagePart& part,
                bool isBeginning = false);

    /// Whether all sets find rows in ascending order, which costs less to say than whether they can be
    /// placed. If not, `unplaced` is the first one that finds none.
    bool CanAscend(std::size_t& unplaced) const;

    /// The first placement that there is.
    bool Find();
    /// The first one in which all values agree.
    bool FindAgreeing(const Agrees& agrees);
    /// When none agrees: the one whose first disagreement stands furthest behind. Answers the set that
    /// disagrees.
    std::size_t FindLeastWrong();
    /// The next one in which all values agree; nothing when the last set has no further row.
    bool FindNext(const Agrees& agrees);

    /// The rows of the placement that was found, or of the sets before the one that got furthest when none
    /// was.
    std::vector<FoundRow> Rows() const;
    /// The set that got furthest before it was refused, or the number of sets for the end of the message, and
    /// the row that it was tried at.
    struct Refusal {
        std::size_t set = 0;
        int row = 0;
    };
    const Refusal& Furthest() const { return furthest_; }
    bool HasRefused() const { return furthestNode_ >= 0; }

    NumberedStands& Stands() { return stands_; }
    const NumberedStands& Stands() const { return stands_; }
    int FirstStand() const { return nodes_.front().found.stand; }

private:
    /// A set with its row, and all before it.
    struct Node {
        int before;
        FoundRow found;
    };
    /// A set that is being tried.
    struct Visit {
        int node;                     ///< the sets before it
        std::uint32_t candidate = 0;  ///< the next one
        std::uint32_t way = 0;        ///< there
        bool isDeadEnd = true;        ///< so far
    };
    /// A row that only its values forbid.
    struct Disagreement {
        std::size_t set;
        int node;  ///< with the row
    };

    void FindLimits();
    bool Begin(std::size_t set, int node, const Agrees* agrees);
    bool Run(const Agrees* agrees);
    bool FindEnd(const Agrees* agrees);
    void TryNextRow(std::size_t number, const Agrees* agrees);
    bool MayEnd(int stand);
    void Refuse(std::size_t set, int row, int node);
    int AddNode(int before, const FoundRow& found);
    int StandBehind(int node) const { return nodes_[static_cast<std::size_t>(node)].found.stand; }
    std::unordered_set<std::uint64_t>& DeadEnds(const Agrees* agrees) {
        return agrees ? deadWithValues_ : deadEnds_;
    }
    static std::uint64_t Key(std::size_t set, int stand) {
        return std::uint64_t{set} << 32 | static_cast<std::uint32_t>(stand);
    }

    const MessageGrammar& grammar_;
    const std::vector<SearchedSet>& sets_;
    MessagePart part_;
    bool isBeginning_;
    NumberedStands stands_;
    /// For each set the highest row from which on it and those behind it still find rows in ascending order.
    std::vector<int> limits_;

    std::vector<Node> nodes_;
    std::vector<Visit> visits_;
    std::size_t firstVisited_ = 0;
    std::unordered_set<std::uint64_t> deadEnds_;        ///< whatever the values
    std::unordered_set<std::uint64_t> deadWithValues_;  ///< when all values shall agree
    std::vector<Disagreement> disagreements_;

    int found_ = -1;
    Refusal furthest_;
    int furthestNode_ = -1;
};

}  // namespace Legacy
