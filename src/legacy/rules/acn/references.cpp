#include "legacy/rules/acn/references.h"

#include <algorithm>

#include "legacy/text/legacy_text.h"
#include "runtime/text_numbers.h"

namespace Legacy {

namespace {

/// How a text says that nobody knows the value.
constexpr std::string_view kUnknown = "UNK";

bool IsSetOrSegment(AcnRefKind kind) {
    return kind == AcnRefKind::Set || kind == AcnRefKind::Segment;
}

AcnValueType TypeOf(char acnType) {
    switch (acnType) {
    case 'I':
        return AcnValueType::Integer;
    case 'F':
        return AcnValueType::Float;
    case 'S':
        return AcnValueType::Symbol;
    default:
        return AcnValueType::Invalid;
    }
}

}  // namespace

// ---- Binding

AcnBoundItem::AcnBoundItem(const AcnExpression& item, AcnContext& context)
    : written_(item.elements), context_(context) {
    for (const AcnElement& written : written_) {
        const auto letter = context.letters.find(written.letter);
        const AcnAbbreviation* abbreviated = letter == context.letters.end() ? nullptr : &letter->second;
        const AcnRefKind kind = abbreviated ? abbreviated->value.origin.kind : written.kind;
        elements_.push_back({&written, abbreviated, kind, written.type});
    }
}

AcnReach AcnBoundItem::Reach() const {
    AcnReach reach = AcnReach::Inside;
    if (!context_.range.partial) return reach;
    for (const Element& element : elements_) reach = std::min(reach, ReachOf(element));
    return reach;
}

AcnReach AcnBoundItem::ReachOf(const Element& element) const {
    if (element.written->letter) return element.abbreviated ? element.abbreviated->reach : AcnReach::Outside;
    if (!IsSetOrSegment(element.kind)) return AcnReach::Inside;
    const AcnRange& range = context_.range;
    const int row = element.written->number;
    if (row == range.around) return AcnReach::Outside;
    if (range.first < row && row < range.last) return AcnReach::Inside;
    const bool isBound = row == range.first || row == range.last;
    return isBound && !element.written->subscript ? AcnReach::AtBound : AcnReach::Outside;
}

bool AcnBoundItem::HasSubscript(const Element& element) const {
    return element.written->subscript || (element.abbreviated && element.abbreviated->lastSubscript);
}

AcnRuleError AcnBoundItem::Error(const char* error, std::size_t element, std::source_location place) const {
    return AcnRuleError(error, TextOf(std::span(written_).subspan(element)), place);
}

AcnValue AcnBoundItem::Bind() {
    return Reach() == AcnReach::Outside ? AcnValue() : BindFrom(0, {});
}

AcnValue AcnBoundItem::BindFrom(std::size_t number, const AcnPlace& scope) {
    context_.work.Count();
    Element& element = elements_[number];
    const AcnElement& written = *element.written;
    const bool isLast = number + 1 == elements_.size();
    for (std::size_t i = number; i < elements_.size(); ++i) elements_[i].place = {};

    if (!written.letter) {
        element.place = context_.message.Find(element.kind, written.number, scope);
    } else if (!element.abbreviated) {
        throw AcnRuleError(AcnError::kUnknownAbbreviation, std::string(1, written.letter));
    } else if (element.abbreviated->isReference) {
        element.place = element.abbreviated->value.origin.place;
        element.type = element.abbreviated->type;
    } else {
        if (!isLast) throw AcnRuleError(AcnError::kUnknownAbbreviation);
        if (written.subscript) throw Error(AcnError::kSubscriptOfValue, number);
        return context_.Counted(element.abbreviated->value);
    }

    AcnValue subscript;
    if (written.subscript && element.place.IsPositioned() && !ApplySubscript(number, subscript))
        return subscript;
    if (!element.place.IsPositioned()) return {};
    if (isLast) return Value();
    if (element.place.Occurrences() > 1 && !HasSubscript(element))
        throw Error(AcnError::kSubscriptMissing, number);
    AcnValue value = BindFrom(number + 1, element.place);
    if (!value.origin.IsPositioned()) value.origin = {element.kind, element.place};
    return value;
}

bool AcnBoundItem::ApplySubscript(std::size_t number, AcnValue& subscript) {
    const AcnExpression& written = *elements_[number].written->subscript;
    subscript = Evaluate(written, context_);
    if (subscript.IsInvalid()) return false;
    if (subscript.type() != AcnValueType::Integer)
        throw AcnRuleError(AcnError::kSubscriptType, TextOf(written));
    const std::int32_t occurrence = std::get<std::int32_t>(subscript.data);
    if (occurrence > 1) elements_[number].place.Advance(occurrence - 1);
    return true;
}

AcnAbbreviation AcnBoundItem::Abbreviate() {
    const Element& last = elements_.back();
    AcnAbbreviation meaning{.value = Value(), .isReference = true, .type = last.type, .reach = Reach()};
    // Also a field without value is a place.
    if (!meaning.value.origin.IsPositioned()) meaning.value.origin = {last.kind, last.place};
    meaning.lastSubscript = HasSubscript(last);
    meaning.noSubReference = elements_.size() == 1 && (!last.abbreviated || last.abbreviated->noSubReference);
    return meaning;
}

// ---- Values

AcnValue AcnBoundItem::Value() {
    Element& last = elements_.back();
    const AcnOrigin origin{last.kind, last.place};
    if (last.kind != AcnRefKind::Field) return AcnValue::Undetermined(origin);
    if (!last.place.HasContent()) return {};

    const bool isTyped = last.type != AcnValueType::Invalid;
    const AcnValueType type = isTyped ? last.type : TypeOf(last.place->definition->acnType);

    const bool isNumber = type == AcnValueType::Integer || type == AcnValueType::Float;
    if (isNumber && SaysNoData()) return AcnValue::Undetermined(origin);

    std::string value = last.place.Value();
    switch (type) {
    case AcnValueType::Integer:
        return AcnValue(ToInt32(value), origin);
    case AcnValueType::Float:
        std::ranges::replace(value, context_.message.Index().decimalPoint, '.');
        return AcnValue(ToDouble(value), origin);
    case AcnValueType::Symbol:
        return context_.Counted(AcnValue(std::move(value), origin));
    case AcnValueType::Boolean:
        throw Error(AcnError::kReferenceType, elements_.size() - 1);
    default:
        return AcnValue::Undetermined(origin);
    }
}

AcnOrigin AcnBoundItem::OriginWithin(std::size_t count) const {
    while (count > 0 && !elements_[count - 1].place.IsPositioned()) --count;
    return count > 0 ? AcnOrigin{elements_[count - 1].kind, elements_[count - 1].place} : AcnOrigin();
}

int AcnBoundItem::Occurrences() const {
    const AcnAbbreviation* const abbreviated = elements_.back().abbreviated;
    const bool isValue = abbreviated && !abbreviated->isReference;
    return (isValue ? abbreviated->value.origin.place : elements_.back().place).Occurrences();
}

bool AcnBoundItem::IsField() const {
    return elements_.back().kind == AcnRefKind::Field || elements_.back().kind == AcnRefKind::Unknown;
}

bool AcnBoundItem::SaysNoData() const {
    const AcnPlace& field = elements_.back().place;
    return IsOnly(field->definition->acnNoDataMarker, field.Value());
}

AcnValue AcnBoundItem::Says(AcnOperator test) const {
    if (!IsField()) throw Error(AcnError::kNoField, elements_.size() - 1);
    const AcnPlace& field = elements_.back().place;
    if (!field.HasContent())
        return AcnValue(false, test == AcnOperator::Unknown ? OriginWithin(elements_.size() - 1) : Origin());
    const bool isUnknown = field.Value().starts_with(kUnknown);
    if (test == AcnOperator::Unknown) return AcnValue(isUnknown, Origin());
    return AcnValue(test == AcnOperator::Nodata ? SaysNoData() : !isUnknown && !SaysNoData(), Origin());
}

std::optional<int> AcnBoundItem::Alternative() const {
    const Element& last = elements_.back();
    if (last.kind != AcnRefKind::Field) throw Error(AcnError::kNoField, elements_.size() - 1);
    // The parser puts the first alternative where a field is missing.
    if (!last.place.HasContent()) return std::nullopt;
    return last.place->field->GetApos();
}

// ---- Presence and repetitions

AcnValue AcnBoundItem::InAllSegments(AcnOperator test, const AcnPlace& scope) {
    const Element& first = elements_.front();
    AcnPlace segment;
    if (!first.written->letter || (first.abbreviated && first.abbreviated->noSubReference)) {
        if (!IsSetOrSegment(first.kind)) throw Error(AcnError::kNotInScope, 0);
        const int row =
            first.abbreviated ? first.abbreviated->value.origin.place->row : first.written->number;
        segment = context_.message.FindSegmentAround(row, scope);
    }
    if (!segment.IsPositioned()) {
        BindFrom(0, scope);
        return Answer(test);
    }

    std::optional<AcnValue> result;
    for (; segment.IsPositioned(); segment.Advance(1)) {
        AcnValue here = InAllSegments(test, segment);
        if (result) {
            const AcnValue both[] = {*std::move(result), std::move(here)};
            here = Apply(test == AcnOperator::Repetitions ? AcnOperator::Plus : AcnOperator::And, both);
        }
        if (!here.origin.IsPositioned()) here.origin = {AcnRefKind::Segment, segment};
        result = std::move(here);
    }
    return *result;
}

AcnValue AcnBoundItem::Answer(AcnOperator test) const {
    const AcnPlace& place = elements_.back().place;
    if (test != AcnOperator::Repetitions)
        return AcnValue(place.HasContent() == (test == AcnOperator::Present), Origin());
    const bool isOne = HasSubscript(elements_.back());
    return AcnValue(isOne ? std::int32_t{place.HasContent()} : place.ValuedOccurrences(), Origin());
}

}  // namespace Legacy
