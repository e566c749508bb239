#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "legacy/message/grammar/forced_values.h"
#include "legacy/message/grammar/set_grammar.h"
#include "shared/message_view/definition_index.h"

namespace Legacy {

class Catalogue;
namespace Model {
struct Class;
struct Message;
}  // namespace Model

/// A set that can open a line of a message.
struct KnownSet {
    std::string_view sfi;
    std::vector<int> rows;  ///< where it may stand, ascending. Special sets can have none
    int specialNumber = 0;  ///< a SpecialSetNumber, else 0
    /// Of its first row, or the special one; its class is that of the set.
    const Shared::IndexedSet* entry = nullptr;
    const SetGrammar* grammar = nullptr;  ///< null when the catalogue lacks the set that the message names
};

/// Where the walk through a message definition stands. Equal stands go on alike.
struct Stand {
    int row = 0;  ///< of the last set; 0 before the message
    /// For each open level: members of free-order groups that came already.
    std::vector<std::vector<int>> used = {};
    bool operator==(const Stand&) const = default;
};

/// The way from one set to the next: out of some segments, then into others.
struct Step {
    int leave = 0;
    std::vector<int> enter;  ///< their "(START)" rows, the outermost first
    auto operator<=>(const Step&) const = default;
};

/// A message definition, laid out for reading messages: catalogue.Get<MessageGrammar>(message).
///
/// It refers to the DefinitionIndex, and has beside it what may follow what. On each level of the definition,
/// which is the message or a segment, a row *leads to* others:
///
///     a set, a segment that ends,   the rows behind it up to the first mandatory one; when none is, also
///     the beginning of the message  the end of the level. Repeatable sets and segments also themselves
///     a segment that begins         the row behind it, and alternatives that directly follow that one
///     an alternative                no other one of the same choice
///     a member of a free-order      every member that has not come yet. From outside the group is one row
///     group
///
/// The way to the next set leaves some segments, each where it may end, and enters others.
class MessageGrammar {
public:
    MessageGrammar(const Catalogue& catalogue, const Model::Message& message);
    /// Without catalogue, as tests write it down. It refers to `index`.
    explicit MessageGrammar(const Shared::DefinitionIndex& index);

    const Shared::DefinitionIndex& Index() const { return index_; }
    /// The class of the message; null without a catalogue.
    const Model::Class* MessageClass() const { return class_; }
    int RowCount() const { return index_.RowCount(); }
    /// Whether the rows `first` to `last` can be judged alone, where 0 stands for the first or last row of
    /// all: 0, kNoFirstSet or kNoLastSet.
    int CheckPart(int first, int last) const;

    /// The set with this identifier; null when neither message nor class has it. "UNRECOG" is always known.
    const KnownSet* FindSet(std::string_view sfi) const;
    /// The values that the definition forces on the set of a row.
    const std::vector<ForcedValue>& ForcedAt(int row) const;

    /// Goes on to a row, or to the end of the message for 0; nothing when the definition does not allow it.
    /// Of several ways it takes the one that leaves the fewest segments, but at least so many.
    std::optional<Step> GoTo(int row, Stand& stand, int leave = 0) const;
    /// The step between two rows that do not lie in free-order groups; null when there is none. It is
    /// remembered.
    const Step* StepBetween(int from, int to) const;
    /// Whether the row, or a segment around it, belongs to a free-order group.
    bool IsInFreeOrder(int row) const { return row > 0 && At(row).inFreeOrder; }
    /// No row before this one can follow.
    int FirstRowBehind(int row) const;

    /// Where a part of a message begins: as if the row in front of it had just been read, and all that stands
    /// before it in its free-order groups.
    Stand StandBefore(int row) const;

    /// The segment around a row, by its "(START)"; 0 at the top. Bounds lie outside of their own segment.
    int SegmentAround(int row) const { return row > 0 ? At(row).level : 0; }
    /// The first set of a segment, after which XML and findings call it.
    const Shared::IndexedSet* FirstSetOf(int segment) const;
    /// Whether a row can be the first one in its segment.
    bool MayBegin(int segment, int row) const;
    /// Whether a set for information may stand directly behind another set: after one on a group, none on a
    /// set can come. `information` is its SpecialSetNumber.
    bool InformationMayFollow(const KnownSet& before, int information) const;
    /// The first of the rows of which a message has only one; of other rows the row itself.
    int ChoiceOf(int row) const;
    /// Two rows of which a message has only one.
    bool AreAlternatives(int row, int other) const;
    /// Two rows that may come in any order.
    bool AreInFreeOrder(int row, int other) const;
    /// Two such rows behind which the same may come, but for what has come already.
    bool HaveSameFollowers(int row, int other) const;

private:
    /// What a row is on its level. A segment is there under its "(START)", and its "(END)" refers to that.
    struct Row {
        int level = 0;       ///< the segment around it
        int start = 0;       ///< of an "(END)" its "(START)", of other rows the row itself
        int place = 0;       ///< among the members of its level
        int groupStart = 0;  ///< place of the first member of its free-order group; its own for other rows
        int groupEnd = 0;    ///< place behind the last member; 0 for other rows
        int choice = 0;      ///< rows with the same number exclude each other
        bool isSegment = false, isMandatory = false, isRepeatable = false;
        bool isAlternative = false;  ///< opens the segment, or is one of a choice
        bool inFreeOrder = false;
    };

    bool HasRow(int row) const { return 0 < row && row <= RowCount(); }
    const Row& At(int row) const { return rows_[static_cast<std::size_t>(row)]; }
    void LayOut();
    void FindRuns(int segment);
    void NameSets(const std::function<const SetGrammar*(const Shared::IndexedSet&)>& grammarOf);

    int LevelBehind(int row) const;
    bool Leads(int row, int next, int level, const std::vector<int>& used) const;
    bool BeginAll(const std::vector<int>& way, std::size_t left) const;
    void Use(int member, int row, std::vector<int>& used) const;

    const Shared::DefinitionIndex& index_;
    const Model::Class* class_ = nullptr;
    std::vector<Row> rows_;                  ///< by their numbers; the first one is the message
    std::vector<std::vector<int>> members_;  ///< of the message and of each segment, by its row
    std::vector<std::vector<ForcedValue>> forced_;
    std::deque<SetGrammar> ownGrammars_;
    std::deque<KnownSet> sets_;
    std::unordered_map<std::string_view, KnownSet*> setsByName_;

    // Steps that were asked for: by row, then by the next row, the number of the step.
    static constexpr int kUnknown = -2, kRefused = -1;
    mutable std::vector<std::vector<std::int32_t>> known_;
    mutable std::deque<Step> steps_;
};

}  // namespace Legacy
