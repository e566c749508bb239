#include "zireru4/message/set_content.h"

#include <optional>
#include <string>
#include <utility>

#include "api/plain/error_codes.h"
#include "api/tree/field_walk.h"
#include "api/tree/node_kinds.h"
#include "runtime/c_memory.h"
#include "runtime/text_numbers.h"
#include "zireru4/message/special_places.h"
#include "zireru4/store/definition/standard.h"

using Dunex::Engine::IsSpareField;
using Dunex::Engine::IsSpareGroup;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Zireru4 {
namespace {

using Definition::Standard;

constexpr char kMandatory = 'M', kOptional = 'O', kConditional = 'C';

bool IsComposite(const MtfNode* field) {
    return field->GetKind() == MtfNodeKind::CompositeField;
}

/// True when no field of the group says anything. In a component "-" is a value like any other.
bool IsEmptyGroup(const MtfNode* group) {
    for (const MtfNode* field = group->GetFirstChild(); field; field = field->next) {
        if (HasText(*field) && TextOf(field->GetValue()) != Standard::kNoDataMarker) return false;
    }
    return true;
}

const MtfNode* NextGroup(const MtfNode* node) {
    while (node && node->GetKind() != MtfNodeKind::FieldGroup) node = node->next;
    return node;
}

template <class Condition> bool AnyGroup(const MtfNode* firstSibling, Condition condition) {
    for (const MtfNode* group = NextGroup(firstSibling); group; group = NextGroup(group->next)) {
        if (condition(group)) return true;
    }
    return false;
}

/// One group, and nothing behind it.
bool IsOnlyGroup(const MtfNode* node) {
    return !node->next && NextGroup(node->GetFirstSibling()) == node;
}

}  // namespace

SetContentCheck::SetContentCheck(const Definition::SetFormatPosition& place, TreeErrors& errors,
                                 Options options)
    : place_(place), format_(*place.setFormat), errors_(errors), options_(options) {}

/// Reading does not ask what the rules of the message want to stand at this very place.
bool SetContentCheck::HasOnlyRightFields(const MtfNode* set) const {
    return options_.locations && options_.locations->IsAccepted(set) && place_.assignedValues.empty();
}

void SetContentCheck::CheckGroups(const MtfNode* set) {
    next_ = format_.fieldPositions.size();  // no field is missing
    for (const MtfNode* group = NextGroup(set->GetFirstChild()); group; group = NextGroup(group->next)) {
        EnterGroup(group);
    }
}

// ---- Which fields are there

void SetContentCheck::CheckField(const MtfNode* field) {
    const bool hasValue = !TextOf(field->GetValue()).empty();
    if (!hasValue && field->IsAbsent()) return;
    // A component has its place in a composite field only.
    const Position* const position = IsField(*field) ? FindPosition(field->GetApos()) : nullptr;
    if (!position) return errors_.AddValueError(ErrorCode::FieldBehindLast, field, 0);
    const bool isThere = static_cast<int>(next_) >= position->positionNumber;
    if (!hasValue && IsSpareField(*field, position->EndNumber(), isThere)) return;
    const bool mustHaveValue = position->IsRequired() && options_.reportEmptyRequiredFields;
    if (!hasValue && !mustHaveValue && !IsComposite(field)) return;

    MoveTo(*position, field);
    if (IsComposite(field)) {
        CheckComponents(field, *position);
    } else {
        CheckValue(field, *position);
    }
}

/// Null when the set has no field of this number.
const SetContentCheck::Position* SetContentCheck::FindPosition(int number) const {
    if (next_ < format_.fieldPositions.size()) {
        const Position& due = *format_.fieldPositions[next_];
        const auto offset = static_cast<std::size_t>(number - due.automatNumber);
        if (offset < due.assignedFieldFormats.size()) return &due;
    }
    const bool isKnown = number >= 1 && number <= format_.CountAssignedFieldFormats();
    return isKnown ? format_.PositionFromAutomatNumber(number) : nullptr;
}

/// Passes the positions up to that of the field.
void SetContentCheck::MoveTo(const Position& position, const MtfNode* field) {
    // XML has no place for a value that stands beside its group.
    const bool isInPlace = isInGroup_ || position.groupAutomatNumber == -1 || !HasText(*field);
    while (next_ < format_.fieldPositions.size()) {
        const Position& due = *format_.fieldPositions[next_++];
        if (&due == &position) {
            if (isInPlace) return;
            break;
        }
        ReportWhenRequired(due, field);
    }
    errors_.AddValueError(ErrorCode::FieldBehindLast, field,
                          static_cast<std::uint32_t>(position.positionNumber));
}

void SetContentCheck::ReportWhenRequired(const Position& position, const MtfNode* place) {
    if (!options_.reportEmptyRequiredFields || !position.IsRequired()) return;
    // Before the first group both are 0.
    const std::uint32_t fieldsBefore = (groupCount_ - 1) * fieldsPerGroup_;
    errors_.AddFieldError(ErrorCode::EmptyField, place, place_.automatNumber,
                          static_cast<std::uint32_t>(position.positionNumber) + fieldsBefore);
}

void SetContentCheck::CheckEnd(const MtfNode* set) {
    if (groupCount_ == 0) CheckGroupCount(set);  // else the last group has been the place for it
    if (!options_.reportEmptyRequiredFields || next_ == format_.fieldPositions.size()) return;
    const bool mayLackGroups = format_.MayLackGroup() && (groupCount_ == 0 || filledGroups_ < groupCount_);
    for (; next_ < format_.fieldPositions.size(); ++next_) {
        const Position& position = *format_.fieldPositions[next_];
        const bool isInGroup = position.groupAutomatNumber != -1;
        if (!(isInGroup && mayLackGroups)) ReportWhenRequired(position, set);
    }
}

// ---- Groups of fields

bool SetContentCheck::EnterGroup(const MtfNode* group) {
    if (IsSpareGroup(*group, groupCount_ > 0)) {
        if (!group->next) CheckGroupCount(group);
        return false;
    }
    if (groupCount_++ == 0) {
        // What is missing in front of the groups is missing once.
        const int start = format_.FirstGroupPositionIndex();
        for (; static_cast<int>(next_) < start; ++next_) {
            ReportWhenRequired(*format_.fieldPositions[next_], group);
        }
        groupStart_ = start < 0 ? next_ : static_cast<std::size_t>(start);
        isOnlyGroup_ = !group->next;
        hasFilledGroup_ = AnyGroup(group, [](const MtfNode* each) { return !IsEmptyGroup(each); });
    }
    next_ = groupStart_;

    if (!isOnlyGroup_ && IsEmptyGroup(group)) errors_.AddValueError(ErrorCode::EmptyGroup, group, 0);
    if (HasText(*group)) {
        if (filledGroups_++ == 0) {
            for (const MtfNode* field = group->GetFirstChild(); field; field = field->next) ++fieldsPerGroup_;
        }
    }
    if (!group->next) CheckGroupCount(group);
    isInGroup_ = filledGroups_ != 0 || hasFilledGroup_ || format_.groupOccurrence == kMandatory;
    return isInGroup_;
}

/// The last group ends with the set.
void SetContentCheck::LeaveGroup(const MtfNode* group) {
    isInGroup_ = false;
    if (!NextGroup(group->next)) return;
    for (; next_ < format_.fieldPositions.size(); ++next_) {
        const Position& position = *format_.fieldPositions[next_];
        if (position.groupAutomatNumber == -1) return;
        ReportWhenRequired(position, group);
    }
}

void SetContentCheck::CheckGroupCount(const MtfNode* lastGroup) {
    const char occurrence = format_.groupOccurrence;
    const bool isCounted = occurrence == kMandatory ||
                           ((occurrence == kOptional || occurrence == kConditional) && filledGroups_ != 0);
    const std::optional<double> least = AsNumber(format_.groupMinimumText),
                                most = AsNumber(format_.groupMaximumText);
    bool isAbove = false, isBelow = false;
    if (isCounted && least && most) {
        isAbove = *most >= 0 && filledGroups_ > *most;
        isBelow = filledGroups_ < *least;
    } else {
        const auto maximum = static_cast<std::uint32_t>(format_.groupMaximum);  // -1 is no limit
        const auto minimum = static_cast<std::uint32_t>(format_.groupMinimum);
        isAbove = maximum != 0 && filledGroups_ > maximum;
        isBelow = filledGroups_ < minimum;
    }
    if (isAbove) {
        errors_.AddNodeError(ErrorCode::TooManyGroups, lastGroup);
    } else if (isBelow) {
        errors_.AddErrorAtSet(ErrorCode::TooFewGroups, lastGroup);
    }
}

// ---- Values

void SetContentCheck::CheckValue(const MtfNode* field, const Position& position) {
    if (place_.setSequenceNumber == kUnrecognisedSet) return;
    const std::string_view value = TextOf(field->GetValue());
    const auto& assigned = *position.ElementFromAutomatNumber(field->GetApos());
    const Definition::FieldFormat& format = *assigned.fieldFormat;
    if (!format_.columnar && !format.IsFreeText()) CheckOuterBlanks(field, value, position);

    const auto fieldNumber = static_cast<std::uint32_t>(position.positionNumber);
    const bool isAssigned = place_.HasAssignedValue(fieldNumber);
    ErrorCode code = ErrorCode::None;
    std::string illegalCharacters;
    if (isAssigned && value == Standard::kNoDataMarker && value != place_.GetAssignedValue(fieldNumber)) {
        code = ErrorCode::AssignedValueMissing;
    } else if (!isAssigned && value.empty() && position.IsRequired()) {
        code = ErrorCode::EmptyField;
    } else if (!(options_.locations && options_.locations->IsAccepted(field))) {
        code = format.Validate(value, &illegalCharacters);
        // Without a descriptor it may be meant for any format of the position: why it does not fit this one
        // says nothing.
        const bool hasOthers = position.HasSeveralFieldFormats() && assigned.descriptor.empty();
        if (hasOthers && code != ErrorCode::None && code != ErrorCode::OnlyUpperCaseMatches) {
            code = ErrorCode::NoMatch;
            illegalCharacters.clear();
        }
    }
    if (code == ErrorCode::None) return;
    errors_.AddValueError(code, field, fieldNumber, format.elemental.get(), std::move(illegalCharacters));
}

void SetContentCheck::CheckOuterBlanks(const MtfNode* field, std::string_view value,
                                       const Position& position) {
    const auto fieldNumber = static_cast<std::uint32_t>(position.positionNumber);
    if (value.starts_with(' ')) errors_.AddValueError(ErrorCode::LeadingBlank, field, fieldNumber);
    if (value.ends_with(' ')) errors_.AddValueError(ErrorCode::TrailingBlank, field, fieldNumber);
}

void SetContentCheck::CheckComponents(const MtfNode* field, const Position& position) {
    const Definition::FieldFormat& format = *position.ElementFromAutomatNumber(field->GetApos())->fieldFormat;
    std::size_t missing = format.IsComposite() ? format.composite->elements.size() : 0;
    for (const MtfNode* child = field->GetFirstChild(); child; child = child->next) {
        if (child->GetKind() != MtfNodeKind::Component) continue;
        CheckComponent(child, position, format);
        if (missing > 0) --missing;
    }
    // One without a node is as good as empty.
    const bool mustHaveValue = position.IsRequired() && options_.reportEmptyRequiredFields;
    if (missing > 0 && (mustHaveValue || HasText(*field))) {
        errors_.AddValueError(ErrorCode::EmptyField, field,
                              static_cast<std::uint32_t>(position.positionNumber));
    }
}

void SetContentCheck::CheckComponent(const MtfNode* component, const Position& position,
                                     const Definition::FieldFormat& format) {
    const auto fieldNumber = static_cast<std::uint32_t>(position.positionNumber);
    const std::string_view value = TextOf(component->GetValue());
    if (value.empty() && options_.reportEmptyRequiredFields && position.IsRequired()) {
        errors_.AddValueError(ErrorCode::EmptyField, component, fieldNumber);
        return;
    }
    const Definition::ElementalFieldFormat* const element =
        format.IsComposite() ? format.composite->FindElement(component->GetCompNo()) : nullptr;
    if (!element) return;
    std::string illegalCharacters;
    const ErrorCode result = element->Validate(value, &illegalCharacters);
    if (result == ErrorCode::None) return;
    errors_.AddValueError(result, component, fieldNumber, element, std::move(illegalCharacters));
}

void SetContentCheck::CheckSingleField(const MtfNode* field) {
    const int number = Mtf_ParseTreeGetApos(field);  // a component needs none of its own
    const Position* const position = FindPosition(number);
    if (!position) return errors_.AddValueError(ErrorCode::FieldBehindLast, field, 0);
    if (!HasText(*field)) {
        if (position->IsRequired() ? !options_.reportEmptyRequiredFields : !IsComposite(field)) return;
        if (IsOnlyGroup(field->parent) && IsEmptyGroup(field->parent) &&
            format_.groupOccurrence != kMandatory) {
            return;
        }
    }
    if (IsComposite(field)) {
        CheckComponents(field, *position);
    } else if (field->GetKind() == MtfNodeKind::Component) {
        CheckComponent(field, *position, *position->ElementFromAutomatNumber(number)->fieldFormat);
    } else {
        CheckValue(field, *position);
    }
}

}  // namespace Zireru4
