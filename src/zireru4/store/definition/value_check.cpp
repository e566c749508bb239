#include "zireru4/store/definition/value_check.h"

#include <algorithm>

#include "runtime/characters.h"
#include "runtime/short_number.h"
#include "zireru4/store/definition/regular_expression.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4::Definition {

ValueCheck::ValueCheck(const FieldFormat& format) : format_(format) {
    if (format.IsComposite()) {
        ReadElements(*format.composite);
    } else {
        ReadElemental(*format.elemental);
    }
}

void ValueCheck::ReadElemental(const ElementalFieldFormat& format) {
    minimumLength_ = format.minimumLength;
    maximumLength_ = format.maximumLength;
    keepsMarkers_ = format.format.KeepsMarkers();
    switch (format.kind) {
    case FieldKind::FreeText:
        if (!format.instructiveEntry) return;
        SetPatterns(format.instructiveEntry->patterns);
        content_ = Content::FreeText;
        return;
    case FieldKind::Instructive:
        return SetPatterns(format.instructiveEntry->patterns);
    case FieldKind::AlphaNumericRange:
        return SetPatterns(format.alphaNumericRange->patterns);
    case FieldKind::IntegerRange:
        SetPatterns(format.integerRange->patterns);
        return SetBounds(format.integerRange->lowerBound, format.integerRange->upperBound);
    case FieldKind::DecimalRange:
        SetPatterns(format.decimalRange->patterns);
        return SetBounds(format.decimalRange->lowerBound, format.decimalRange->upperBound);
    case FieldKind::IndividualValues:
        return SetCodes(format.listEntry->individuals);
    default:
        break;
    }
}

void ValueCheck::SetPatterns(const List<Text>& patterns) {
    content_ = Content::Patterns;
    for (const Text& pattern : patterns) patterns_.push_back(&RegularExpression::Of(pattern));
}

void ValueCheck::SetBounds(std::string_view lower, std::string_view upper) {
    const auto lowerBound = ReadMillionths(lower), upperBound = ReadMillionths(upper);
    content_ = lowerBound && upperBound ? Content::Range : Content::Other;
    lowerBound_ = lowerBound.value_or(0);
    upperBound_ = upperBound.value_or(0);
}

void ValueCheck::SetCodes(const List<Entry::Individual>& individuals) {
    content_ = Content::List;
    for (const Entry::Individual& individual : individuals) codes_.push_back(individual.dataCode);
    std::sort(codes_.begin(), codes_.end());
}

/// Only where each element has its length there is but one way to cut a value.
void ValueCheck::ReadElements(const CompositeFieldFormat& format) {
    if (format.elements.empty()) return;
    for (const auto& element : format.elements) {
        if (element->minimumLength != element->maximumLength || element->minimumLength == 0) return;
        elements_.emplace_back(element->format);
        minimumLength_ += element->minimumLength;
    }
    maximumLength_ = minimumLength_;
    content_ = Content::Elements;
}

bool ValueCheck::IsRight(std::string_view value) const {
    return value == Standard::kNoDataMarker || Fits(value);
}

bool ValueCheck::Fits(std::string_view value) const {
    if (content_ == Content::Other) return FitsSlowly(value);
    if (keepsMarkers_ && IsInvalidFreeText(value)) return false;
    if (content_ == Content::FreeText) return MatchesAnyPattern(value);
    const std::size_t length = CountCharacters(value);
    if (length < minimumLength_ || length > maximumLength_) return false;
    switch (content_) {
    case Content::Patterns:
        return MatchesAnyPattern(value);
    case Content::Range:
        return MatchesAnyPattern(value) && IsInRange(value);
    case Content::List:
        return std::binary_search(codes_.begin(), codes_.end(), value);
    default:
        return FitElements(value);
    }
}

bool ValueCheck::FitsSlowly(std::string_view value) const {
    return format_.IsComposite() ? format_.composite->Validate(value) == ErrorCode::None
                                 : format_.elemental->IsValid(value);
}

bool ValueCheck::MatchesAnyPattern(std::string_view value) const {
    return std::any_of(patterns_.begin(), patterns_.end(),
                       [&](const RegularExpression* pattern) { return pattern->Matches(value); });
}

bool ValueCheck::IsInRange(std::string_view value) const {
    const auto number = ReadMillionths(value);
    const bool isWhole = format_.elemental->kind == FieldKind::IntegerRange;
    if (!number || (isWhole && value.find('.') != value.npos)) return FitsSlowly(value);
    return lowerBound_ <= *number && *number <= upperBound_;
}

bool ValueCheck::FitElements(std::string_view value) const {
    for (const ValueCheck& element : elements_) {
        const std::string_view part = SubCharacters(value, 0, element.minimumLength_);
        if (!element.Fits(part)) return false;
        value.remove_prefix(part.size());
    }
    return true;
}

}  // namespace Zireru4::Definition
