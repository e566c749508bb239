#include "legacy/message/check/empty_parts.h"

#include <utility>
#include <vector>

#include <boost/container/flat_set.hpp>
#include <boost/container/small_vector.hpp>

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

int CountSets(const MtfNode& node) {
    if (node.GetKind() != MtfNodeKind::Segment) return 1;
    int count = 0;
    for (const MtfNode* inside = node.GetFirstChild(); inside; inside = inside->next)
        count += CountSets(*inside);
    return count;
}

namespace {

class Copier {
public:
    explicit Copier(const EmptyParts& empty) : empty_(empty) {}

    void CopyLevel(const MtfNode* first, GrowingTree::Level level) {
        for (const MtfNode* node = first; node; node = node->next) {
            const bool mayBeAlone = node == first && !level.parent;
            if (empty_.Contains(node) && !(mayBeAlone && !HasValue(first))) {
                sets_ += CountSets(*node);
                continue;
            }
            if (node->GetKind() == MtfNodeKind::Set) numbers_.push_back(++sets_);
            MtfNode* const copy = tree_.AppendCopy(level, *node);
            copy->extra = node->extra;
            if (node->text) copy->SetText(node->GetText());
            if (!HoldsValue(*node)) CopyLevel(node->GetFirstChild(), {copy});
        }
    }

    FilledTree Take() { return {tree_.Take(), std::move(numbers_)}; }

private:
    const EmptyParts& empty_;
    GrowingTree tree_;
    int sets_ = 0;  ///< of the whole tree so far
    std::vector<int> numbers_;
};

}  // namespace

/// True when the whole level is empty.
bool EmptyParts::FindInLevel(const MtfNode* first, bool isTop) {
    bool isAllEmpty = true;
    const MtfNode* initial = nullptr;  // the first with a value that opens the segment, or is one of a choice
    boost::container::small_flat_set<int, 16> filledRows;
    std::vector<const MtfNode*> missed;  // empty, but the message cannot do without such a part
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
            filledRows.insert(node->GetProd());
            if (isInitial && !initial) initial = node;
            continue;
        }
        const bool isRepeated = previous && previous->GetProd() == node->GetProd();
        const bool isOptional = !set || !set->IsMandatory() || isRepeated;
        const bool isMissed = !isTop && isInitial && !initial;  // nothing else opens the segment
        if (isOptional && !isMissed)
            parts_.insert(node);
        else
            missed.push_back(node);
    }
    // One that repeats is there already.
    for (const MtfNode* node : missed)
        if (filledRows.contains(node->GetProd())) parts_.insert(node);
    for (const MtfNode* node = first; initial && node != initial; node = node->next) {
        const bool isOtherChoice = message_.AreAlternatives(node->GetProd(), initial->GetProd());
        if (isOtherChoice && !HasValue(node->GetFirstChild())) parts_.insert(node);
    }
    return isAllEmpty;
}

FilledTree EmptyParts::CopyOthers(const MtfNode* tree) const {
    Copier copier(*this);
    copier.CopyLevel(tree, {});
    return copier.Take();
}

}  // namespace Legacy
