#include "legacy/message/check/empty_parts.h"

#include <algorithm>
#include <utility>

#include <boost/container/flat_set.hpp>
#include <boost/container/small_vector.hpp>

#include "api/plain/error_codes.h"
#include "api/tree/growing_tree.h"
#include "api/tree/node_kinds.h"

namespace Legacy {

using Dunex::Engine::GrowingTree;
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

/// Rows of the same fields that follow each other, or a single field.
struct Run {
    explicit Run(const MtfNode& first) : behindFilled(first.next), end(first.next) {
        const bool isRow = first.GetKind() == MtfNodeKind::FieldGroup;
        while (isRow && end && end->GetKind() == first.GetKind() && end->GetApos() == first.GetApos()) {
            const bool isFilled = HasText(*end);
            end = end->next;
            if (isFilled) behindFilled = end;
        }
    }

    const MtfNode* behindFilled;  ///< the first one counts in any case: it has the place of the others
    const MtfNode* end;
};

/// Trees that come out of texts have none.
bool HasEmptyParts(const MtfNode* part) {
    for (; part; part = part->next) {
        if (!HasText(*part)) return true;
        if (part->GetKind() == MtfNodeKind::Segment) {
            if (HasEmptyParts(part->GetFirstChild())) return true;
            continue;
        }
        for (const MtfNode* field = part->GetFirstChild(); field;) {
            const Run run(*field);
            if (run.behindFilled != run.end) return true;
            field = run.end;
        }
    }
    return false;
}

class Copier {
public:
    explicit Copier(const MessageGrammar& message) : message_(message) {}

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
            if (HasText(*part) || (MustCome(*part) && take(*part)))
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
        for (const MtfNode* node = first; node;) {
            const Run run(*node);
            for (; node != run.behindFilled; node = node->next) CopyAll(*node, level);
            const int before = fields_;
            for (; node != run.end; node = node->next) CountFields(*node);
            if (node && fields_ > before) filled_.gaps.push_back({sets_, before, fields_ - before});
        }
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
    GrowingTree tree_;
    FilledTree filled_;
    int sets_ = 0;    ///< of the whole tree so far
    int fields_ = 0;  ///< of the whole set so far
};

}  // namespace

FilledTree WithoutEmptyParts(const MessageGrammar& message, const MtfNode* tree) {
    if (!HasEmptyParts(tree)) return {.first = tree};
    Copier copier(message);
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
