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
    if (!locations_) return;
    set_ = set;
    setLocation_ = locations_->Find(set);
}

void TreeErrors::AddNodeError(ErrorCode code, const Node* node, const Node* place) {
    Add(code, node, place);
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
    const std::uint32_t counted = ordinals_.CountFieldOrdinal(field);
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
    ValidationError& error = Add(code, node, node->IsAbsent() ? EnclosingSet(node) : node);
    error.fieldOrdinal = ordinals_.CountFieldOrdinal(node);
    error.componentNumber = static_cast<std::uint32_t>(node->GetCompNo());
    error.detail = detail;
}

void TreeErrors::FixLocation(ValidationError& error) {
    if (!error.node) return;
    const auto [ordinal, segmentStart] = ordinals_.LocateSet(error.node);
    error.setOrdinal = ordinal;
    error.segmentStart = segmentStart;
    // A field that was moved still has the number of its old set.
    const bool isSegment = error.node->GetKind() == MtfNodeKind::Segment;
    const Node* const named = isSegment ? error.node : EnclosingSet(error.node);
    if (named) error.automatNumber = static_cast<std::uint32_t>(named->GetProd());
}

ValidationError& TreeErrors::Add(ErrorCode code, const Node* node, const Node* place) {
    NodeLocation location;
    if (locations_) location = place == set_ ? setLocation_ : locations_->Find(place);
    errors_.push_back({.code = code, .location = location, .node = node});
    FixLocation(errors_.back());
    return errors_.back();
}

}  // namespace Zireru4
