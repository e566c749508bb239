#include "zireru4/message/tree_errors.h"

#include <utility>

using Dunex::Engine::MtfNodeKind;

namespace Zireru4 {

std::shared_ptr<const ErrorDetail> DescribeLimits(const Definition::ElementalFieldFormat& format,
                                                  std::string illegalCharacters) {
    const auto detail = std::make_shared<ErrorDetail>();
    detail->minimumLength = format.minimumLength;
    detail->maximumLength = format.maximumLength;
    detail->minimum = format.GetRangeMinimumText();
    detail->maximum = format.GetRangeMaximumText();
    detail->illegalCharacters = std::move(illegalCharacters);
    return detail;
}

void TreeErrors::EnterSet(const Node* set) {
    set_ = set;
    if (locations_) setLocation_ = locations_->Find(set);
}

void TreeErrors::EnterSetOf(const Node* node) {
    while (node && node->GetKind() != MtfNodeKind::Set) node = node->parent;
    EnterSet(node);
}

void TreeErrors::AddNodeError(ErrorCode code, const Node* node) {
    Add(code, node, node);
}

void TreeErrors::AddErrorAtSet(ErrorCode code, const Node* group) {
    Add(code, group, set_);
}

void TreeErrors::AddSegmentError(ErrorCode code, const Node* segment) {
    Add(code, segment, segment).setOrdinal = 0;
}

void TreeErrors::AddFieldError(ErrorCode code, const Node* node, int setNumber, std::uint32_t fieldOrdinal) {
    ValidationError& error = Add(code, node, node);
    error.automatNumber = static_cast<std::uint32_t>(setNumber);
    error.fieldOrdinal = fieldOrdinal;
}

void TreeErrors::AddValueError(ErrorCode code, const Node* field, std::uint32_t fieldOrdinal,
                               const Definition::ElementalFieldFormat* format,
                               std::string illegalCharacters) {
    ValidationError& error = Add(code, field, field);
    const std::uint32_t counted = ordinals_.CountFieldOrdinal(set_, field);
    error.fieldOrdinal = counted != 0 ? counted : fieldOrdinal;
    error.componentNumber = static_cast<std::uint32_t>(field->GetCompNo());
    if (!format) return;
    std::shared_ptr<const ErrorDetail>& detail = limits_[format];
    if (!detail || detail->illegalCharacters != illegalCharacters) {
        detail = DescribeLimits(*format, std::move(illegalCharacters));
    }
    error.detail = detail;
}

void TreeErrors::AddMissingError(ErrorCode code, std::uint32_t segmentStart, int number) {
    errors_.push_back(
        {.code = code, .segmentStart = segmentStart, .automatNumber = static_cast<std::uint32_t>(number)});
}

void TreeErrors::AddRuleError(ErrorCode code, const Node* node, std::string rule) {
    const auto detail = std::make_shared<ErrorDetail>();
    detail->rule = std::move(rule);
    if (!node) {
        errors_.push_back({.code = code, .location = {}, .detail = detail});
        return;
    }
    ValidationError& error = Add(code, node, node->IsAbsent() ? set_ : node);
    error.fieldOrdinal = ordinals_.CountFieldOrdinal(set_, node);
    error.componentNumber = static_cast<std::uint32_t>(node->GetCompNo());
    error.detail = detail;
}

void TreeErrors::FixLocation(ValidationError& error) {
    if (!error.node) return;
    EnterSetOf(error.node);
    PutIntoTree(error);
}

void TreeErrors::PutIntoTree(ValidationError& error) {
    const Node* set = set_;
    if (error.node->GetKind() == MtfNodeKind::Segment) {
        set = error.node;  // its first one
        while (set && set->GetKind() == MtfNodeKind::Segment) set = set->GetFirstChild();
    }
    const auto [ordinal, segmentStart] = ordinals_.LocateSet(set);
    error.setOrdinal = ordinal;
    error.segmentStart = segmentStart;
    // A field that was moved still has the number of its old set.
    const Node* const named = error.node->GetKind() < MtfNodeKind::FieldGroup ? error.node : set_;
    if (named) error.automatNumber = static_cast<std::uint32_t>(named->GetProd());
}

ValidationError& TreeErrors::Add(ErrorCode code, const Node* node, const Node* place) {
    NodeLocation location;
    if (locations_) location = place == set_ ? setLocation_ : locations_->Find(place);
    errors_.push_back({.code = code, .location = location, .node = node});
    PutIntoTree(errors_.back());
    return errors_.back();
}

}  // namespace Zireru4
