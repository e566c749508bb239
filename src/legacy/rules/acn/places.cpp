#include "legacy/rules/acn/places.h"

#include "api/tree/node_kinds.h"
#include "legacy/rules/acn/reports.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Shared::FieldAlternative;
using Shared::IndexedSet;

namespace Legacy {

namespace {

bool Holds(const MtfNode* node, MtfNodeKind kind) {
    return node && node->GetKind() == kind && node->GetFirstChild();
}

bool HasValue(const MtfNode* field) {
    return field->GetKind() == MtfNodeKind::CompositeField ? !GetMtfNodeValue(field).empty()
                                                           : field->GetValue() && *field->GetValue();
}

/// The parser adds fields and groups that a message lacks. A host may have filled them in since.
bool IsMissing(const MtfNode* node) {
    if (!node->IsAbsent()) return false;
    if (node->GetKind() != MtfNodeKind::FieldGroup) return !HasValue(node);
    const MtfNode* field = node->GetFirstChild();
    while (field && !HasValue(field)) field = field->next;
    return !field;
}

}  // namespace

// ---- A place

bool AcnPlace::IsPositioned() const {
    return sets_ && set_ < sets_->items.size() && (!fields_ || field_ < fields_->items.size());
}

bool AcnPlace::HasContent() const {
    return IsPositioned() && (!IsField() || HasValue(FieldNode()));
}

int AcnPlace::SetNumber() const {
    return IsPositioned() ? sets_->items[set_].number : 0;
}

int AcnPlace::Position() const {
    return IsPositioned() && fields_ ? fields_->items[field_].number : 0;
}

int AcnPlace::Production() const {
    return IsPositioned() ? SetNode()->GetProd() : 0;
}

AcnRefKind AcnPlace::ElementKind() const {
    if (!IsPositioned()) return AcnRefKind::Unknown;
    if (fields_) return isGroup_ ? AcnRefKind::FieldGroup : AcnRefKind::Field;
    return Holds(SetNode(), MtfNodeKind::Segment) ? AcnRefKind::Segment : AcnRefKind::Set;
}

int AcnPlace::Occurrences() const {
    return IsPositioned() ? (fields_ ? fields_ : sets_)->count : 0;
}

int AcnPlace::ValuedOccurrences() const {
    return IsPositioned() ? (fields_ ? fields_ : sets_)->valued : 0;
}

void AcnPlace::Advance(int count) {
    if (IsPositioned() && count > 0) (fields_ ? field_ : set_) += static_cast<std::size_t>(count);
}

const MtfNode* AcnPlace::SetNode() const {
    return IsPositioned() ? sets_->items[set_].node : nullptr;
}

const MtfNode* AcnPlace::FieldNode() const {
    return fields_->items[field_].node;
}

std::string AcnPlace::Value() const {
    std::string value = Dunex::Engine::GetMtfNodeValue(FieldNode());
    value.erase(value.find_last_not_of(' ') + 1);
    value.erase(0, value.find_first_not_of(' '));
    return value;
}

// ---- Sets and segments

AcnMessage::AcnMessage(const Shared::DefinitionIndex& index, const MtfNode* tree) : index_(index) {
    int number = 1;
    ListSets(nullptr, tree, number);
}

void AcnMessage::ListSets(const MtfNode* parent, const MtfNode* first, int& number) {
    for (const MtfNode* node = first; node; node = node->next) {
        AcnOccurrences& found = occurrences_[{parent, node->GetProd()}];
        found.items.push_back({node, number});
        found.valued = ++found.count;
        if (Holds(node, MtfNodeKind::Segment)) {
            ListSets(node, node->GetFirstChild(), number);
        } else {
            ++number;
        }
    }
}

AcnPlace AcnMessage::FirstOf(const MtfNode* parent, int production) const {
    AcnPlace place;
    const auto found = occurrences_.find({parent, production});
    if (found != occurrences_.end()) place.sets_ = &found->second;
    return place;
}

AcnPlace AcnMessage::FindSegmentAround(int number, const AcnPlace& scope) const {
    const MtfNode* parent = scope.SetNode();
    if (parent && scope.ElementKind() != AcnRefKind::Segment) return {};

    // Of the segments around the row, from the innermost outwards, the one that stands right in the scope.
    const IndexedSet* row = index_.FindSet(number);
    while (row && row->parentSegment != 0) {
        const AcnPlace segment = FirstOf(parent, row->parentSegment);
        if (segment.IsPositioned()) return segment;
        row = index_.FindSet(row->parentSegment);
    }
    return {};
}

AcnPlace AcnMessage::Find(AcnRefKind kind, int number, const AcnPlace& scope) {
    const AcnRefKind scopeKind = scope.ElementKind();
    if (kind != AcnRefKind::FieldGroup && kind != AcnRefKind::Field) {
        const bool isKnown = kind == AcnRefKind::Segment || kind == AcnRefKind::Set;
        if (!isKnown || (scope.IsPositioned() && scopeKind != AcnRefKind::Segment))
            throw AcnRuleError(AcnError::kNotInScope);
        return FirstOf(scope.SetNode(), number);
    }

    const bool ofGroup = kind == AcnRefKind::Field && scopeKind == AcnRefKind::FieldGroup;
    if (!Holds(scope.SetNode(), MtfNodeKind::Set) || (scopeKind != AcnRefKind::Set && !ofGroup))
        throw AcnRuleError(AcnError::kFieldOutsideSet);
    AcnPlace place = scope;
    place.isGroup_ = kind == AcnRefKind::FieldGroup;
    place.fields_ = &FieldsOf(scope.SetNode(), place.isGroup_ ? 0 : number);
    place.field_ = 0;
    return place;
}

// ---- Fields

const AcnOccurrences& AcnMessage::FieldsOf(const MtfNode* set, int position) {
    const auto [entry, isNew] = occurrences_.try_emplace({set, position});
    if (isNew) entry->second = ListFields(set, position);
    return entry->second;
}

/// A subscript can name a field in each group, up to the first group without it, but only the first one of
/// those outside of groups. All are counted, except for missing groups, and missing fields outside of groups.
AcnOccurrences AcnMessage::ListFields(const MtfNode* set, int position) const {
    AcnOccurrences found;
    const auto note = [&](const MtfNode* node, int number, bool canBeNamed, bool isMissing) {
        if (canBeNamed) found.items.push_back({node, number});
        if (!isMissing) ++found.count;
        if (position == 0 || HasValue(node)) ++found.valued;
    };
    const auto isMeant = [&](const MtfNode* node) {
        return position > 0 && IsField(*node) && DefinitionOf(set, node).position == position;
    };

    int number = 1;
    std::size_t groups = 0;
    bool isComplete = false;
    for (const MtfNode* node = set->GetFirstChild(); node; node = node->next) {
        if (!Holds(node, MtfNodeKind::FieldGroup)) {
            const bool isFound = isMeant(node);
            isComplete |= groups > 0;
            if (isFound) note(node, number, !isComplete, IsMissing(node));
            isComplete |= isFound;
            ++number;
            continue;
        }
        const bool isMissing = IsMissing(node);
        if (position == 0 && !isMissing) note(node, number, !isComplete, false);
        bool isFirstHere = true;
        for (const MtfNode* field = node->GetFirstChild(); field; field = field->next, ++number) {
            if (!isMeant(field)) continue;
            note(field, number, isFirstHere && !isComplete && found.items.size() == groups, isMissing);
            isFirstHere = false;
        }
        ++groups;
    }
    return found;
}

const FieldAlternative& AcnMessage::DefinitionOf(const AcnPlace& field) const {
    return DefinitionOf(field.SetNode(), field.FieldNode());
}

const FieldAlternative& AcnMessage::DefinitionOf(const MtfNode* set, const MtfNode* field) const {
    const IndexedSet* const entry = index_.FindSet(set->GetProd());
    const FieldAlternative* const definition =
        entry ? entry->Definition().FindField(field->GetApos()) : nullptr;
    if (!definition) throw AcnFailure();
    return *definition;
}

}  // namespace Legacy
