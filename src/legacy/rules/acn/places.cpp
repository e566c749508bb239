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

bool ACNPlace::IsPositioned() const {
    return sets_ && set_ < sets_->items.size() && (!fields_ || field_ < fields_->items.size());
}

bool ACNPlace::HasContent() const {
    return IsPositioned() && (!IsField() || HasValue(FieldNode()));
}

int ACNPlace::SetNumber() const {
    return IsPositioned() ? sets_->items[set_].number : 0;
}

int ACNPlace::Position() const {
    return IsPositioned() && fields_ ? fields_->items[field_].number : 0;
}

int ACNPlace::Production() const {
    return IsPositioned() ? SetNode()->GetProd() : 0;
}

ACNRefKind ACNPlace::ElementKind() const {
    if (!IsPositioned()) return ACNRefKind::Unknown;
    if (fields_) return isGroup_ ? ACNRefKind::FieldGroup : ACNRefKind::Field;
    return Holds(SetNode(), MtfNodeKind::Segment) ? ACNRefKind::Segment : ACNRefKind::Set;
}

int ACNPlace::Occurrences() const {
    return IsPositioned() ? (fields_ ? fields_ : sets_)->count : 0;
}

int ACNPlace::ValuedOccurrences() const {
    return IsPositioned() ? (fields_ ? fields_ : sets_)->valued : 0;
}

void ACNPlace::Advance(int count) {
    if (IsPositioned() && count > 0) (fields_ ? field_ : set_) += static_cast<std::size_t>(count);
}

const MtfNode* ACNPlace::SetNode() const {
    return IsPositioned() ? sets_->items[set_].node : nullptr;
}

const MtfNode* ACNPlace::FieldNode() const {
    return fields_->items[field_].node;
}

std::string ACNPlace::Value() const {
    std::string value = Dunex::Engine::GetMtfNodeValue(FieldNode());
    value.erase(value.find_last_not_of(' ') + 1);
    value.erase(0, value.find_first_not_of(' '));
    return value;
}

// ---- Sets and segments

ACNMsg::ACNMsg(const Shared::DefinitionIndex& index, const MtfNode* tree) : index_(index) {
    int number = 1;
    ListSets(nullptr, tree, number);
}

void ACNMsg::ListSets(const MtfNode* parent, const MtfNode* first, int& number) {
    for (const MtfNode* node = first; node; node = node->next) {
        ACNOccurrences& found = occurrences_[{parent, node->GetProd()}];
        found.items.push_back({node, number});
        found.valued = ++found.count;
        if (Holds(node, MtfNodeKind::Segment)) {
            ListSets(node, node->GetFirstChild(), number);
        } else {
            ++number;
        }
    }
}

ACNPlace ACNMsg::FirstOf(const MtfNode* parent, int production) const {
    ACNPlace place;
    const auto found = occurrences_.find({parent, production});
    if (found != occurrences_.end()) place.sets_ = &found->second;
    return place;
}

ACNPlace ACNMsg::CreateScope(int number, const ACNPlace& scope) const {
    const MtfNode* parent = scope.SetNode();
    if (parent && scope.ElementKind() != ACNRefKind::Segment) return {};

    // Of the segments around the row, from the innermost outwards, the one that stands right in the scope.
    const IndexedSet* row = index_.FindSet(number);
    while (row && row->parentSegment != 0) {
        const ACNPlace segment = FirstOf(parent, row->parentSegment);
        if (segment.IsPositioned()) return segment;
        row = index_.FindSet(row->parentSegment);
    }
    return {};
}

ACNPlace ACNMsg::CreateIterator(ACNRefKind kind, int number, const ACNPlace& scope) {
    const ACNRefKind scopeKind = scope.ElementKind();
    if (kind != ACNRefKind::FieldGroup && kind != ACNRefKind::Field) {
        const bool isKnown = kind == ACNRefKind::Segment || kind == ACNRefKind::Set;
        if (!isKnown || (scope.IsPositioned() && scopeKind != ACNRefKind::Segment))
            throw ACNRuleError(AcnError::NotInScope);
        return FirstOf(scope.SetNode(), number);
    }

    const bool ofGroup = kind == ACNRefKind::Field && scopeKind == ACNRefKind::FieldGroup;
    if (!Holds(scope.SetNode(), MtfNodeKind::Set) || (scopeKind != ACNRefKind::Set && !ofGroup))
        throw ACNRuleError(AcnError::FieldOutsideSet);
    ACNPlace place = scope;
    place.isGroup_ = kind == ACNRefKind::FieldGroup;
    place.fields_ = &FieldsOf(scope.SetNode(), place.isGroup_ ? 0 : number);
    place.field_ = 0;
    return place;
}

// ---- Fields

const ACNOccurrences& ACNMsg::FieldsOf(const MtfNode* set, int position) {
    const auto [entry, isNew] = occurrences_.try_emplace({set, position});
    if (isNew) entry->second = ListFields(set, position);
    return entry->second;
}

/// A subscript can name a field in each group, up to the first group without it, but only the first one of
/// those outside of groups. All are counted, except for missing groups, and missing fields outside of groups.
ACNOccurrences ACNMsg::ListFields(const MtfNode* set, int position) const {
    ACNOccurrences found;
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

const FieldAlternative& ACNMsg::DefinitionOf(const ACNPlace& field) const {
    return DefinitionOf(field.SetNode(), field.FieldNode());
}

const FieldAlternative& ACNMsg::DefinitionOf(const MtfNode* set, const MtfNode* field) const {
    const IndexedSet* entry = index_.FindSet(set->GetProd());
    const int number = field->GetApos();
    if (!entry || !entry->definition || number < 1 ||
        number > static_cast<int>(entry->definition->alternatives.size()))
        throw ACNFailure();
    return entry->definition->alternatives[static_cast<std::size_t>(number - 1)];
}

}  // namespace Legacy
