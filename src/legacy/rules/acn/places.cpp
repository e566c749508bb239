#include "legacy/rules/acn/places.h"

#include "api/tree/field_walk.h"
#include "api/tree/node_kinds.h"
#include "legacy/rules/acn/reports.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Shared::IndexedSet;

namespace Legacy {

namespace {

bool Holds(const MtfNode* node, MtfNodeKind kind) {
    return node && node->GetKind() == kind && node->GetFirstChild();
}

int CountSets(const MtfNode* node) {
    if (!Holds(node, MtfNodeKind::Segment)) return 1;
    int count = 0;
    for (const MtfNode* inside = node->GetFirstChild(); inside; inside = inside->next)
        count += CountSets(inside);
    return count;
}

}  // namespace

// ---- A place

bool AcnPlace::HasContent() const {
    const AcnOccurrence& here = **this;
    return here.kind != AcnRefKind::Unknown && (here.kind != AcnRefKind::Field || HasText(*here.field));
}

std::string AcnPlace::Value() const {
    std::string value = Dunex::Engine::GetMtfNodeValue((**this).field);
    value.erase(value.find_last_not_of(' ') + 1);
    value.erase(0, value.find_first_not_of(' '));
    return value;
}

// ---- Sets and segments

AcnPlace AcnMessage::FirstOf(const AcnPlace& scope, int production) {
    if (listed_.insert(scope->set).second) ListSets(scope);
    const auto found = occurrences_.find({scope->set, production});
    return found == occurrences_.end() ? AcnPlace() : AcnPlace(found->second);
}

void AcnMessage::ListSets(const AcnPlace& scope) {
    const MtfNode* const parent = scope->set;
    int number = parent ? scope->setNumber : 1;
    for (const MtfNode* node = parent ? parent->GetFirstChild() : tree_; node; node = node->next) {
        AcnOccurrences& found = occurrences_[{parent, node->GetProd()}];
        const bool isSegment = Holds(node, MtfNodeKind::Segment);
        found.items.push_back(
            {isSegment ? AcnRefKind::Segment : AcnRefKind::Set, node, node->GetProd(), number});
        found.valued = ++found.count;
        number += CountSets(node);
    }
}

AcnPlace AcnMessage::FindSegmentAround(int number, const AcnPlace& scope) {
    if (scope.IsPositioned() && scope->kind != AcnRefKind::Segment) return {};

    // Of the segments around the row, from the innermost outwards, the one that stands right in the scope.
    const IndexedSet* row = index_.FindSet(number);
    while (row && row->parentSegment != 0) {
        const AcnPlace segment = FirstOf(scope, row->parentSegment);
        if (segment.IsPositioned()) return segment;
        row = index_.FindSet(row->parentSegment);
    }
    return {};
}

AcnPlace AcnMessage::Find(AcnRefKind kind, int number, const AcnPlace& scope) {
    if (kind != AcnRefKind::FieldGroup && kind != AcnRefKind::Field) {
        const bool isKnown = kind == AcnRefKind::Segment || kind == AcnRefKind::Set;
        if (!isKnown || (scope.IsPositioned() && scope->kind != AcnRefKind::Segment))
            throw AcnRuleError(AcnError::kNotInScope);
        return FirstOf(scope, number);
    }

    const bool ofGroup = kind == AcnRefKind::Field && scope->kind == AcnRefKind::FieldGroup;
    if (!Holds(scope->set, MtfNodeKind::Set) || (scope->kind != AcnRefKind::Set && !ofGroup))
        throw AcnRuleError(AcnError::kFieldOutsideSet);
    const int position = kind == AcnRefKind::FieldGroup ? kGroups : number;
    const auto [entry, isNew] = occurrences_.try_emplace({scope->set, position});
    if (isNew) entry->second = ListFields(*scope, position);
    return AcnPlace(entry->second);
}

/// A subscript can name a field in each group, from the first one that has it up to the next one that has
/// not, but only the first one of those outside of groups. Trees have fields and groups that the message
/// lacks: what has no value does not count, but for groups in front of one that has, and the fields in them.
AcnOccurrences AcnMessage::ListFields(const AcnOccurrence& set, int position) const {
    const IndexedSet* const row = index_.FindSet(set.row);
    AcnOccurrences found;
    AcnOccurrence here{position == kGroups ? AcnRefKind::FieldGroup : AcnRefKind::Field, set.set, set.row,
                       set.setNumber};
    here.fieldNumber = 1;
    const auto note = [&](const MtfNode* node, bool canBeNamed, bool isMissing) {
        here.field = node;
        if (canBeNamed) found.items.push_back(here);
        if (!isMissing) ++found.count;
        if (position == kGroups || HasText(*node)) ++found.valued;
    };
    const auto isMeant = [&](const MtfNode* node) {
        if (position == kGroups || !IsField(*node)) return false;
        here.definition = row ? row->Definition().FindField(node->GetApos()) : nullptr;
        if (!here.definition) throw AcnFailure();
        return here.definition->position == position;
    };

    bool isComplete = false;
    const MtfNode *before = nullptr, *lastFilled = nullptr;  // of the groups that repeat each other
    for (const MtfNode* node = set.set->GetFirstChild(); node; before = std::exchange(node, node->next)) {
        if (!Holds(node, MtfNodeKind::FieldGroup)) {
            if (isMeant(node)) note(node, found.items.empty(), !HasText(*node));
            ++here.fieldNumber;
            continue;
        }
        if (!AreRepetitions(*node, before)) lastFilled = FindLastFilled(*node);
        const bool isMissing = !lastFilled;
        if (node == lastFilled) lastFilled = nullptr;
        if (position == kGroups && !isMissing) note(node, true, false);
        bool isFirstHere = true;
        for (const MtfNode* field = node->GetFirstChild(); field; field = field->next, ++here.fieldNumber) {
            if (!isMeant(field)) continue;
            note(field, isFirstHere && !isComplete, isMissing);
            isFirstHere = false;
        }
        isComplete |= isFirstHere && !found.items.empty();
    }
    return found;
}

}  // namespace Legacy
