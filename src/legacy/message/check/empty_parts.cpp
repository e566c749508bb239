#include "legacy/message/check/empty_parts.h"

#include <algorithm>
#include <utility>

#include <boost/container/flat_set.hpp>
#include <boost/container/small_vector.hpp>

#include "api/plain/error_codes.h"
#include "api/tree/field_walk.h"
#include "api/tree/growing_tree.h"
#include "api/tree/node_kinds.h"

namespace Legacy {

using Dunex::Engine::FindLastFilled;
using Dunex::Engine::GrowingTree;
using Dunex::Engine::IsSpareGroup;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

int CountSets(const MtfNode& node) {
    if (node.GetKind() != MtfNodeKind::Segment) return 1;
    int count = 0;
    for (const MtfNode* inside = node.GetFirstChild(); inside; inside = inside->next)
        count += CountSets(*inside);
    return count;
}

namespace {

/// Calls use(node, isThere) for the fields and rows of a set. Of several rows one is there in any case: it
/// has the place of the others.
template <class Use> void ForEachPart(const MtfNode* first, bool keepsEmpty, const Use& use) {
    const MtfNode* lastFilled = nullptr;  // of the rows that follow each other; null behind it
    const MtfNode* before = nullptr;      // a row that is there
    for (const MtfNode *node = first, *previous = nullptr; node; previous = std::exchange(node, node->next)) {
        bool isThere = true;
        if (node->GetKind() == MtfNodeKind::FieldGroup) {
            if (!keepsEmpty && !AreRepetitions(*node, previous)) lastFilled = FindLastFilled(*node);
            const bool isBehindOther = AreRepetitions(*node, before);
            isThere = !IsSpareGroup(*node, isBehindOther) && (keepsEmpty || !isBehindOther || lastFilled);
            if (node == lastFilled) lastFilled = nullptr;
            if (isThere) before = node;
        }
        use(*node, isThere);
    }
}

/// Trees that come out of texts have none.
bool HasEmptyParts(const MtfNode* part, bool keepsEmpty) {
    bool result = false;
    for (; part && !result; part = part->next) {
        if (!keepsEmpty && !HasText(*part)) return true;
        if (part->GetKind() == MtfNodeKind::Segment)
            result = HasEmptyParts(part->GetFirstChild(), keepsEmpty);
        else
            ForEachPart(part->GetFirstChild(), keepsEmpty,
                        [&](const MtfNode&, bool isThere) { result |= !isThere; });
    }
    return result;
}

class Copier {
public:
    Copier(const MessageGrammar& message, bool keepsEmpty) : message_(message), keepsEmpty_(keepsEmpty) {}

    void CopyParts(const MtfNode* first, GrowingTree::Level level) {
        const std::size_t begin = filled_.places.size();
        const int firstSet = sets_ + 1;
        boost::container::small_flat_set<int, 16> taken;  // rows of the message, of a choice the first one
        const auto take = [&](const MtfNode& part) {
            return taken.insert(message_.ChoiceOf(part.GetProd())).second;
        };
        for (const MtfNode* part = first; part; part = part->next)
            if (HasText(*part)) take(*part);
        for (const MtfNode* part = first; part; part = part->next) {
            if (keepsEmpty_ || HasText(*part) || (MustCome(*part) && take(*part)))
                CopyPart(*part, level);
            else
                sets_ += CountSets(*part);
        }
        if (begin < filled_.places.size() && filled_.places[begin].segment == 0)
            filled_.places[begin].segment = firstSet;
    }

    FilledTree Take() {
        filled_.copy = tree_.Take();
        filled_.first = filled_.copy.get();
        return std::move(filled_);
    }

private:
    /// A segment without a set that must come has nothing to carry a finding.
    bool MustCome(const MtfNode& part) const {
        const Shared::IndexedSet* const row = message_.Index().FindSet(part.GetProd());
        if (!row || !row->IsMandatory()) return false;
        if (part.GetKind() != MtfNodeKind::Segment) return true;
        const MtfNode* inside = part.GetFirstChild();
        while (inside && !MustCome(*inside)) inside = inside->next;
        return inside;
    }

    void CopyPart(const MtfNode& part, GrowingTree::Level& level) {
        MtfNode* const copy = Copy(part, level);
        if (part.GetKind() == MtfNodeKind::Segment) return CopyParts(part.GetFirstChild(), {copy});
        filled_.places.push_back({++sets_});
        CopyFields(part.GetFirstChild(), {copy});
    }

    void CopyFields(const MtfNode* first, GrowingTree::Level level) {
        fields_ = 0;
        int leftOut = 0;
        ForEachPart(first, keepsEmpty_, [&](const MtfNode& node, bool isThere) {
            if (!isThere) {
                const int before = fields_;
                CountFields(node);
                leftOut += fields_ - before;
                return;
            }
            if (leftOut > 0) filled_.gaps.push_back({sets_, fields_ - leftOut, std::exchange(leftOut, 0)});
            CopyAll(node, level);
        });
    }

    void CopyAll(const MtfNode& node, GrowingTree::Level& level) {
        GrowingTree::Level inside{Copy(node, level)};
        fields_ += IsField(node);
        if (HoldsValue(node)) return;
        for (const MtfNode* child = node.GetFirstChild(); child; child = child->next) CopyAll(*child, inside);
    }

    void CountFields(const MtfNode& row) {
        for (const MtfNode* field = row.GetFirstChild(); field; field = field->next)
            fields_ += IsField(*field);
    }

    MtfNode* Copy(const MtfNode& node, GrowingTree::Level& level) {
        MtfNode* const copy = tree_.AppendCopy(level, node);
        copy->extra = node.extra;
        if (node.text) copy->SetText(node.GetText());
        return copy;
    }

    const MessageGrammar& message_;
    const bool keepsEmpty_;
    GrowingTree tree_;
    FilledTree filled_;
    int sets_ = 0;    ///< of the whole tree so far
    int fields_ = 0;  ///< of the whole set so far
};

}  // namespace

FilledTree WithoutEmptyParts(const MessageGrammar& message, const MtfNode* tree, bool keepsEmpty) {
    if (!HasEmptyParts(tree, keepsEmpty)) return {.first = tree};
    Copier copier(message, keepsEmpty);
    copier.CopyParts(tree, {});
    return copier.Take();
}

void FilledTree::NumberAsInWhole(Finding& finding) const {
    const auto placeOf = [this](int set) -> const Place* {
        const auto index = static_cast<std::size_t>(set) - 1;
        return index < places.size() ? &places[index] : nullptr;
    };
    if (const Place* const segment = placeOf(finding.segment)) finding.segment = segment->segment;
    const Place* const set = placeOf(finding.set_ordinal);
    if (!set) return;
    finding.set_ordinal = set->set;
    for (const Gap& gap : std::ranges::equal_range(gaps, finding.set_ordinal, {}, &Gap::set))
        if (finding.field_number > gap.field) finding.field_number += gap.count;
}

}  // namespace Legacy
