#include "legacy/message/check/empty_parts.h"

#include "api/tree/growing_tree.h"
#include "api/tree/node_kinds.h"

namespace Legacy {

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

bool HasValue(const MtfNode* node) {
    for (; node; node = node->next) {
        if (HoldsValue(*node) ? node->GetValue() && *node->GetValue() : HasValue(node->GetFirstChild()))
            return true;
    }
    return false;
}

namespace {

void CopyLevel(const MtfNode* first, const EmptyParts& empty, GrowingTree& tree, GrowingTree::Level level) {
    for (const MtfNode* node = first; node; node = node->next) {
        const bool isFirstOfAll = node == first && !level.parent;
        if (empty.Contains(node) && !isFirstOfAll) continue;
        MtfNode* const copy = tree.AppendCopy(level, *node);
        copy->extra = node->extra;
        if (node->text) copy->SetText(node->GetText());
        if (!HoldsValue(*node)) CopyLevel(node->GetFirstChild(), empty, tree, {copy});
    }
}

}  // namespace

/// True when the whole level is empty.
bool EmptyParts::FindInLevel(const MtfNode* first, bool isTop) {
    bool isAllEmpty = true;
    const MtfNode* initial = nullptr;  // the first with a value that opens the segment, or is one of a choice
    const MtfNode* previous = nullptr;
    for (const MtfNode* node = first; node; previous = node, node = node->next) {
        const Shared::IndexedSet* const set = message_.Index().FindSet(node->GetProd());
        const bool isSegment = node->GetKind() == MtfNodeKind::Segment;
        // A line that nobody knows can be nothing but a word.
        const bool isEmpty = isSegment ? FindInLevel(node->GetFirstChild(), false)
                                       : !HasValue(node->GetFirstChild()) && node->GetText().empty();
        const bool isInitial = set && set->initial;
        if (!isEmpty) {
            isAllEmpty = false;
            if (isInitial && !initial) initial = node;
            continue;
        }
        const bool isRepeated = previous && previous->GetProd() == node->GetProd();
        const bool isOptional = !set || !set->IsMandatory() || isRepeated;
        const bool isMissed = !isTop && isInitial && !initial;  // nothing else opens the segment
        if (isOptional && !isMissed) parts_.insert(node);
    }
    for (const MtfNode* node = first; initial && node != initial; node = node->next) {
        const bool isOtherChoice = message_.AreAlternatives(node->GetProd(), initial->GetProd());
        if (isOtherChoice && !HasValue(node->GetFirstChild())) parts_.insert(node);
    }
    return isAllEmpty;
}

Dunex::Engine::OwnedTree EmptyParts::CopyOthers(const MtfNode* tree) const {
    GrowingTree copy;
    CopyLevel(tree, *this, copy, {});
    return copy.Take();
}

}  // namespace Legacy
