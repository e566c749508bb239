#include <algorithm>
#include <vector>

#include "api/plain/ownership.h"
#include "legacy/catalogue/model/catalogue.h"
#include "legacy/message/processing.h"
#include "runtime/ascii.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

struct Rows {
    int first = 0, last = 0;
    bool IsEmpty() const { return first > last; }
};

/// Finds what could be inserted, level by level. A place of a level lies in front of its first node or behind
/// one of its nodes; what fits there are the rows between those of the neighbours.
class GhostFinder {
public:
    GhostFinder(const MessageGrammar& message, bool firstRowsExclude)
        : message_(message), index_(message.Index()), firstRowsExclude_(firstRowsExclude) {}

    GHOST_ITEM_T* FindLevel(const MtfNode* first, Rows level) const {
        ListBuilder<GHOST_ITEM_T> items;
        const std::vector<Node> nodes = NodesOf(first);
        const std::vector<int> taken = TakenRowsOf(nodes);
        for (std::size_t i = 0; i <= nodes.size(); ++i) {
            const Node* const before = i > 0 ? &nodes[i - 1] : nullptr;
            const Node* const behind = i < nodes.size() ? &nodes[i] : nullptr;
            AddItems(items, before ? before->count : 0, taken, before, behind, level);
        }
        return items.Take();
    }

private:
    /// A node with its row. Information on a set has that of its set, information on the message the remarks
    /// position.
    struct Node {
        const MtfNode* node;
        int count;  ///< of the level's nodes up to this one
        int row;
        bool isInformation;  ///< on the set in front of it
    };

    using Items = ListBuilder<GHOST_ITEM_T>;

    /// Sets that the message no longer has are passed over.
    std::vector<Node> NodesOf(const MtfNode* node) const {
        std::vector<Node> nodes;
        int count = 0, row = 0;
        for (; node && (node->GetKind() == MtfNodeKind::Set || node->GetKind() == MtfNodeKind::Segment);
             node = node->next) {
            const int production = node->GetProd();
            ++count;
            if (!index_.FindSet(production)) continue;
            const bool isInformation = production >= kUnrecognisedSet && production < kMessageInformation;
            if (production == kMessageInformation)
                row = index_.remarksPosition ? index_.remarksPosition : index_.RowCount();
            else if (!isInformation)
                row = production;
            nodes.push_back({node, count, row, isInformation});
        }
        return nodes;
    }

    /// Null for information on the message.
    const Shared::IndexedSet* RowOf(const Node& node) const {
        return node.node->GetProd() == kMessageInformation ? nullptr : index_.FindSet(node.row);
    }

    /// The free-order group of this level that a node belongs to, by its first row. Rows inside a segment of
    /// a group have its number, too.
    int GroupOf(const Node* node) const {
        const Shared::IndexedSet* const row = node ? RowOf(*node) : nullptr;
        const int group = row ? row->sequenceGroupStart : 0;
        return group > 0 && index_.FindSet(group)->parentSegment == row->parentSegment ? group : 0;
    }

    void AddItems(Items& items, int place, const std::vector<int>& taken, const Node* before,
                  const Node* behind, Rows level) const {
        const int groupBefore = GroupOf(before);
        const int groupBehind = GroupOf(behind);
        GHOST_ITEM_T* children = ChildrenOf(before);
        Rows rows{FirstRow(before, level), LastRow(before, behind, level)};

        if (groupBefore != 0) {
            if (children) Add(items, place, {0, -1}, children);
            if (behind && behind->isInformation) return;
            AddFreeMembers(items, place, taken, groupBefore);
            if (groupBefore == groupBehind) return;
            rows.first = std::max(rows.first, EndOfGroup(groupBefore));
            children = nullptr;
        } else if (const Shared::IndexedSet* const single = SingleSegment(before, level)) {
            // Such a segment has items of its own: for its children, or at the beginning of its level for
            // itself when it is missing.
            if (children)
                Add(items, place, {before->row, 0}, children);
            else if (!before && !rows.IsEmpty())
                Add(items, place, {single->position, single->lastRow}, nullptr);
            rows.first = std::max(rows.first, single->lastRow + 1);
            children = nullptr;
        }
        if (groupBehind != 0) rows.last = std::min(rows.last, groupBehind - 1);
        if (HasAlternatives(before) || HasAlternatives(behind)) {
            AddWithoutAlternatives(items, place, rows, before, behind, children);
        } else {
            Add(items, place, rows, children);
        }
        if (groupBehind != 0) AddFreeMembers(items, place, taken, groupBehind);
    }

    void AddWithoutAlternatives(Items& items, int place, Rows rows, const Node* before, const Node* behind,
                                GHOST_ITEM_T* children) const {
        for (int row = rows.first; row <= rows.last;) {
            const Shared::IndexedSet& set = *index_.FindSet(row);
            const int next = set.lastRow + 1;
            if (IsAlternativeOf(before, row) || IsAlternativeOf(behind, row)) {
                if (row > rows.first) {
                    Add(items, place, {rows.first, row - 1}, children);
                    children = nullptr;
                }
                rows.first = next;
            }
            row = next;
        }
        Add(items, place, rows, children);
    }

    /// The segment that `before` is, or with which the level begins, when it may not be repeated.
    const Shared::IndexedSet* SingleSegment(const Node* before, Rows level) const {
        const Shared::IndexedSet* const row = before ? RowOf(*before) : index_.FindSet(level.first);
        return row && row->segmentStart && !row->repeatable ? row : nullptr;
    }

    GHOST_ITEM_T* ChildrenOf(const Node* node) const {
        const Shared::IndexedSet* const row = node ? RowOf(*node) : nullptr;
        if (!row || !row->segmentStart || node->node->GetKind() != MtfNodeKind::Segment) return nullptr;
        return FindLevel(node->node->GetFirstChild(), {row->position + 1, row->lastRow - 1});
    }

    int FirstRow(const Node* before, Rows level) const {
        if (!before) return level.first;
        const Shared::IndexedSet* const row = RowOf(*before);
        if (row && row->repeatable) return row->position;
        return (row ? row->lastRow : before->row) + 1;
    }

    int LastRow(const Node* before, const Node* behind, Rows level) const {
        if (!behind) return level.last;
        if (behind->isInformation) return 0;
        const Shared::IndexedSet* const row = RowOf(*behind);
        if (!row) return behind->row;
        if (row->repeatable && !row->segmentStart) return row->position;
        return row->repeatable && before && !SingleSegment(before, level) ? row->lastRow : row->position - 1;
    }

    /// Alternatives stand side by side.
    bool HasAlternatives(const Node* node) const {
        const Shared::IndexedSet* const own = node ? RowOf(*node) : nullptr;
        if (!own) return false;
        const int next = own->lastRow + 1;
        return IsAlternativeOf(node, own->position - 1) || IsAlternativeOf(node, next);
    }

    bool IsAlternativeOf(const Node* node, int row) const {
        const Shared::IndexedSet* const own = node ? RowOf(*node) : nullptr;
        return own && own->position != row && message_.AreAlternatives(own->position, row);
    }

    // ---- Sets in any order

    int EndOfGroup(int group) const {
        int row = group;
        while (row <= index_.RowCount() && index_.FindSet(row)->sequenceGroupStart == group) {
            row = index_.FindSet(row)->lastRow + 1;
        }
        return row;
    }

    /// The sets of free-order groups that may not come again, ascending.
    std::vector<int> TakenRowsOf(const std::vector<Node>& nodes) const {
        std::vector<int> rows;
        for (const Node& node : nodes) {
            const Shared::IndexedSet* const row = RowOf(node);
            if (GroupOf(&node) != 0 && !row->segmentStart && !row->repeatable) rows.push_back(row->position);
        }
        std::ranges::sort(rows);
        return rows;
    }

    /// Offers the members that the level lacks or that may be repeated.
    void AddFreeMembers(Items& items, int place, const std::vector<int>& taken, int group) const {
        const int end = EndOfGroup(group);
        Rows run{group, group - 1};
        for (int row = group; row <= end; ++row) {
            const bool isTaken = std::ranges::binary_search(taken, row);
            if (row < end && !isTaken) {
                run.last = row;
                continue;
            }
            Add(items, place, run, nullptr);
            run = {row + 1, row};
        }
    }

    void Add(Items& items, int place, Rows rows, GHOST_ITEM_T* children) const {
        if (firstRowsExclude_) {
            if (rows.first == 2) rows.first = 3;
            if (rows.first == 1 && rows.last == 1) rows.last = 0;
        }
        if (rows.IsEmpty() && !children) return;
        GHOST_ITEM_T& item = items.Append();
        item.position = place;
        item.first = rows.first;
        item.last = rows.last;
        item.children = children;
    }

    const MessageGrammar& message_;
    const Shared::DefinitionIndex& index_;
    const bool firstRowsExclude_;
};

/// The number behind the next "#US" of a line, which is cut off up to there; 0 for none.
int NextSetNumber(std::string_view& line) {
    const std::size_t found = line.find("#US");
    line = found == std::string_view::npos ? std::string_view() : line.substr(found + 3);
    const auto digit = std::ranges::find_if(line, Ascii::IsDigit);
    return digit == line.end() ? 0 : *digit - '0';
}

}  // namespace

bool FirstRowsExclude(const Model::Class& messageClass, const Model::Message& message) {
    const std::string_view rules = messageClass.rules.empty() ? message.rules : messageClass.rules;
    if (!rules.empty()) return rules.starts_with("(1) P ([2] @)") || rules.starts_with("(2) P ([1] @)");
    const std::string_view conditions =
        messageClass.acnConditions.empty() ? message.acnConditions : messageClass.acnConditions;
    std::string_view line = conditions.substr(0, conditions.find('\n'));
    const int one = NextSetNumber(line);
    const int other = NextSetNumber(line);
    return (one == 1 && other == 2) || (one == 2 && other == 1);
}

Owned<GHOST_ITEM_T> ListGhosts(const MessageGrammar& message, const MtfNode* tree, bool firstRowsExclude) {
    return Owned<GHOST_ITEM_T>(
        GhostFinder(message, firstRowsExclude).FindLevel(tree, {1, message.Index().RowCount()}));
}

}  // namespace Legacy
