#include "legacy/rules/acn/references.h"

#include "runtime/text_numbers.h"

namespace Legacy {

using Test = ACNOccurrence::Operator;

namespace {

/// How a text says that nobody knows the value.
constexpr std::string_view kUnknown = "UNK";

bool IsSetOrSegment(ACNRefKind kind) {
    return kind == ACNRefKind::Set || kind == ACNRefKind::Segment;
}

ACNValueType TypeOf(char acnType) {
    switch (acnType) {
    case 'I':
        return ACNValueType::Integer;
    case 'F':
        return ACNValueType::Float;
    case 'S':
        return ACNValueType::Symbol;
    default:
        return ACNValueType::Invalid;
    }
}

}  // namespace

// ---- Letters

void ACNContext::BeginRule(const ACNRange& rows) {
    range = rows;
    work.BeginRule();
    types.clear();
    for (auto& slot : abbreviations_) slot.reset();
}

const MFSAbbrevEntry* ACNContext::Find(char letter) const {
    const auto& slot = abbreviations_[static_cast<std::size_t>(letter - 'A')];
    return slot ? &*slot : nullptr;
}

MFSAbbrevEntry& ACNContext::InsertMFSAbbrev(char letter, MFSAbbrevEntry entry) {
    if (Slot(letter)) throw ACNRuleError(AcnError::AbbreviationInUse, std::string(1, letter));
    return Slot(letter).emplace(std::move(entry));
}

MFSAbbrevEntry ACNBoundReference::Abbreviate() {
    const Element& last = elements_.back();
    MFSAbbrevEntry entry{.value = GenValue(), .isReference = true};
    // Also a field without value is a place.
    if (!entry.value.origin.IsPositioned()) entry.value.origin = {last.kind, last.place};
    entry.inRange = IsInRange();
    entry.insideRange = IsInsideRange();
    entry.lastSubscript = LastSub();
    entry.noSubReference = elements_.size() == 1 && (!last.abbreviated || last.abbreviated->noSubReference);
    return entry;
}

// ---- Binding

ACNValue ACNReference::Evaluate(ACNContext& context) const {
    return ACNBoundReference(*this, context).Validate();
}

ACNBoundReference::ACNBoundReference(const ACNReference& reference, ACNContext& context)
    : reference_(reference), context_(context) {
    for (const ACNElement& written : reference.Elements()) {
        const MFSAbbrevEntry* abbreviated = written.letter ? context.Find(written.letter) : nullptr;
        const ACNRefKind kind = abbreviated ? abbreviated->value.origin.kind : written.kind;
        elements_.push_back({&written, abbreviated, kind, written.type});
    }
}

bool ACNBoundReference::IsInRange() const {
    const ACNRange& range = context_.range;
    return !range.partial || std::ranges::all_of(elements_, [&](const Element& element) {
        if (element.written->letter) return element.abbreviated && element.abbreviated->inRange;
        if (!IsSetOrSegment(element.kind)) return true;
        const int row = element.written->number;
        const bool isBound = row == range.first || row == range.last;
        return range.first <= row && row <= range.last && !(isBound && element.written->subscript);
    });
}

bool ACNBoundReference::IsInsideRange() const {
    const ACNRange& range = context_.range;
    return !range.partial || std::ranges::all_of(elements_, [&](const Element& element) {
        if (element.written->letter) return element.abbreviated && element.abbreviated->insideRange;
        const int row = element.written->number;
        return !IsSetOrSegment(element.kind) || (range.first < row && row < range.last);
    });
}

bool ACNBoundReference::HasSubscript(const Element& element) const {
    return element.written->subscript || (element.abbreviated && element.abbreviated->lastSubscript);
}

ACNRuleError ACNBoundReference::Error(AcnError error, std::size_t element, std::source_location place) const {
    return ACNRuleError(error, reference_.TextFrom(element), place);
}

ACNValue ACNBoundReference::Validate() {
    return IsInRange() ? PrivValidate(0, {}) : ACNValue();
}

/// Binds the elements from this one on.
ACNValue ACNBoundReference::PrivValidate(std::size_t number, const ACNPlace& scope) {
    context_.work.Count();
    Element& element = elements_[number];
    const ACNElement& written = *element.written;
    const bool isLast = number + 1 == elements_.size();
    for (std::size_t i = number; i < elements_.size(); ++i) elements_[i].place = {};

    if (!written.letter) {
        element.place = context_.message.CreateIterator(element.kind, written.number, scope);
    } else if (!element.abbreviated) {
        throw ACNRuleError(AcnError::UnknownAbbreviation, std::string(1, written.letter));
    } else if (element.abbreviated->isReference) {
        element.place = element.abbreviated->value.origin.place;
        element.type = element.abbreviated->value.type();
    } else {
        if (!isLast) throw ACNRuleError(AcnError::UnknownAbbreviation);
        if (written.subscript) throw Error(AcnError::SubscriptOfValue, number);
        return context_.Counted(element.abbreviated->value);
    }

    ACNValue subscript;
    if (written.subscript && element.place.IsPositioned() && !ApplySubscript(number, subscript))
        return subscript;
    if (!element.place.IsPositioned()) return {};
    if (isLast) return GenValue();
    if (element.place.Occurrences() > 1 && !HasSubscript(element))
        throw Error(AcnError::SubscriptMissing, number);
    ACNValue value = PrivValidate(number + 1, element.place);
    if (!value.origin.IsPositioned()) value.origin = {element.kind, element.place};
    return value;
}

bool ACNBoundReference::ApplySubscript(std::size_t number, ACNValue& subscript) {
    const ACNExpression& written = *elements_[number].written->subscript;
    subscript = written.Evaluate(context_);
    if (subscript.IsInvalid()) return false;
    if (subscript.type() != ACNValueType::Integer)
        throw ACNRuleError(AcnError::SubscriptType, written.Text());
    const std::int32_t occurrence = std::get<std::int32_t>(subscript.data);
    if (occurrence > 1) elements_[number].place.Advance(occurrence - 1);
    return true;
}

// ---- Values

ACNValue ACNBoundReference::GenValue() {
    const Element& last = elements_.back();
    const ACNOrigin origin{last.kind, last.place};
    if (last.kind != ACNRefKind::Field) return ACNValue::Undetermined(origin);
    if (!last.place.HasContent()) return {};

    ACNValueType type = last.type;
    if (type == ACNValueType::Invalid) {
        const auto typeHere = [&] {
            return TypeOf(context_.factsOf(context_.message.DefinitionOf(last.place)).acnType);
        };
        if (last.written->letter) {
            type = typeHere();
        } else {
            ACNValueType& known = context_.types[last.written];
            if (known == ACNValueType::Invalid) known = typeHere();
            type = known;
        }
    }

    std::string value = last.place.Value();
    switch (type) {
    case ACNValueType::Integer:
        return ACNValue(ToInt32(value), origin);
    case ACNValueType::Float:
        return ACNValue(ToDouble(value), origin);
    case ACNValueType::Symbol:
        return context_.Counted(ACNValue(std::move(value), origin));
    case ACNValueType::Boolean:
        throw Error(AcnError::ReferenceType, elements_.size() - 1);
    default:
        return ACNValue::Undetermined(origin);
    }
}

ACNOrigin ACNBoundReference::OriginWithin(std::size_t count) const {
    while (count > 0 && !elements_[count - 1].place.IsPositioned()) --count;
    return count > 0 ? ACNOrigin{elements_[count - 1].kind, elements_[count - 1].place} : ACNOrigin();
}

bool ACNBoundReference::FldRef() const {
    return elements_.back().kind == ACNRefKind::Field || elements_.back().kind == ACNRefKind::Unknown;
}

bool ACNBoundReference::SaysNoData(const std::string& value) const {
    const char marker = context_.factsOf(context_.message.DefinitionOf(elements_.back().place)).noDataMarker;
    return marker && value.starts_with(marker);
}

ACNValue ACNBoundReference::Says(Test test) const {
    if (!FldRef()) throw Error(AcnError::NoField, elements_.size() - 1);
    const ACNPlace& field = elements_.back().place;
    if (!field.HasContent())
        return ACNValue(false, test == Test::Unknown ? OriginWithin(elements_.size() - 1) : Origin());
    const std::string value = field.Value();
    const bool isUnknown = value.starts_with(kUnknown);
    if (test == Test::Unknown) return ACNValue(isUnknown, Origin());
    const bool isNodata = SaysNoData(value);
    return ACNValue(test == Test::Nodata ? isNodata : !isUnknown && !isNodata, Origin());
}

bool ACNBoundReference::IsAlternative(int number) const {
    const Element& last = elements_.back();
    if (last.kind != ACNRefKind::Field) throw Error(AcnError::NoField, elements_.size() - 1);
    // The parser puts the first alternative where a field is missing.
    return last.place.HasContent() && last.place.FieldNode()->GetApos() == number;
}

ACNBoundReference::AltStatus ACNBoundReference::FindAlt(int& alternative) const {
    const Element& last = elements_.back();
    if (last.kind != ACNRefKind::Field) throw Error(AcnError::NoField, elements_.size() - 1);
    if (!last.place.HasContent()) return AltStatus::Absent;
    if (SaysNoData(last.place.Value())) return AltStatus::NoData;
    alternative = last.place.FieldNode()->GetApos();
    return AltStatus::Present;
}

// ---- Presence and repetitions

ACNValue ACNBoundReference::ValidateRepOcc(Test test) {
    return test == Test::Repetitions && !IsInsideRange() ? ACNValue() : ValidateRepOcc(test, {});
}

ACNValue ACNBoundReference::ValidateRepOcc(Test test, const ACNPlace& scope) {
    const Element& first = elements_.front();
    ACNPlace segment;
    if (!first.written->letter || (first.abbreviated && first.abbreviated->noSubReference)) {
        if (!IsSetOrSegment(first.kind)) throw Error(AcnError::NotInScope, 0);
        const int row =
            first.abbreviated ? first.abbreviated->value.origin.place.Production() : first.written->number;
        segment = context_.message.CreateScope(row, scope);
    }
    if (!segment.IsPositioned()) {
        PrivValidate(0, scope);
        return Answer(test);
    }

    std::optional<ACNValue> result;
    for (; segment.IsPositioned(); segment.Advance(1)) {
        const ACNValue here = ValidateRepOcc(test, segment);
        if (!result) {
            result = here;
        } else {
            result = test == Test::Repetitions ? result->Plus(here) : result->And(here);
        }
        if (!result->origin.IsPositioned()) result->origin = {ACNRefKind::Segment, segment};
    }
    return *result;
}

ACNValue ACNBoundReference::Answer(Test test) const {
    const ACNPlace& place = elements_.back().place;
    if (test != Test::Repetitions) return ACNValue(place.HasContent() == (test == Test::Present), Origin());
    return ACNValue(LastSub() ? std::int32_t{place.HasContent()} : place.ValuedOccurrences(), Origin());
}

}  // namespace Legacy
