#include "legacy/catalogue/answers/value_check.h"

#include <algorithm>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "api/plain/class_type.h"
#include "legacy/catalogue/answers/characters.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/catalogue/language/range_check.h"
#include "runtime/log.h"
#include "runtime/text_numbers.h"

namespace Legacy {
namespace {

using TextList = Store::List<Store::Text>;

/// What is legal for a field or for an element of its template.
struct LegalValues {
    char type = 'N';
    std::vector<const TextList*> values;  // sorted ones
    std::vector<RangeSpecification> ranges;
};

/// The lists of values that an element allows by naming fields. Their templates may name further fields.
std::vector<const TextList*> ValuesOfNamedFields(const Catalogue& catalogue, const Model::Field& field,
                                                 const Model::FieldElement& element) {
    std::vector<const TextList*> values;
    std::set<const Model::Field*> seen = {&field};
    std::vector<const Model::FieldElement*> waiting = {&element};
    while (!waiting.empty()) {
        const Model::FieldElement& next = *waiting.back();
        waiting.pop_back();
        for (const Store::Text& id : next.texts) {
            const Model::Field* named = catalogue.Root().fields.Find(id, field.className);
            if (named == &field)
                Log_Write("The template of field %s refers to itself", std::string(field.id).c_str());
            if (!named || !seen.insert(named).second) continue;
            if (named->elements.empty())
                values.push_back(&named->values);
            else if (named->elements[0].HasValuesOfOthers())
                waiting.push_back(&named->elements[0]);
            else
                values.push_back(&named->elements[0].values);
        }
    }
    return values;
}

/// The legal values of a field, laid out for many checks: catalogue.Get<FieldValues>(field).
class FieldValues {
public:
    FieldValues(const Catalogue& catalogue, const Model::Field& field) {
        const std::string id(field.id);
        parts_.push_back({field.legalValuesType, {&field.values}, ReadRanges(field.ranges, id)});
        for (const Model::FieldElement& element : field.elements) {
            LegalValues& part = parts_.emplace_back();
            part.type = element.legalValuesType;
            if (part.type == 'V') part.values = {&element.values};
            if (part.type == 'P') part.values = ValuesOfNamedFields(catalogue, field, element);
            if (part.type == 'R') part.ranges = ReadRanges(element.texts, id);
        }
    }

    /// Null when the template has no such element.
    const LegalValues* Find(int element) const {
        const auto index = static_cast<std::size_t>(element);
        return index < parts_.size() ? &parts_[index] : nullptr;
    }

private:
    static std::vector<RangeSpecification> ReadRanges(const TextList& texts, const std::string& fieldId) {
        std::vector<RangeSpecification> ranges;
        for (const Store::Text& text : texts) ranges.push_back(ReadRange(text, fieldId));
        return ranges;
    }

    /// A text with a fault may be right up to its first "(".
    static RangeSpecification ReadRange(std::string_view text, const std::string& fieldId) {
        const RangeSpecification range = ParseRange(text);
        if (range.kind != RangeSpecification::Kind::Wrong) return range;
        Log_Write("Syntax error in range specification for fieldid %s", fieldId.c_str());
        return ParseRange(text.substr(0, text.find('(')));
    }

    std::vector<LegalValues> parts_;  // the field itself, then its elements
};

/// Compares character by character. A wildcard in either text stands for any one.
bool AreEqual(std::string_view left, std::string_view right, char wildCard) {
    while (!left.empty() && !right.empty()) {
        const std::string_view a = FirstCharacter(left).text, b = FirstCharacter(right).text;
        if (a != b && a.front() != wildCard && b.front() != wildCard) return false;
        left.remove_prefix(a.size());
        right.remove_prefix(b.size());
    }
    return left.empty() && right.empty();
}

bool IsLegalValue(const LegalValues& legal, std::string_view value, char wildCard) {
    const auto isIn = [&](const TextList* values) {
        return std::ranges::binary_search(std::span(values->data(), values->size()), value, {},
                                          &Store::Text::View);
    };
    const auto matchesOneOf = [&](const TextList* values) {
        return std::any_of(values->begin(), values->end(),
                           [&](const Store::Text& known) { return AreEqual(known, value, wildCard); });
    };
    return std::all_of(legal.values.begin(), legal.values.end(),
                       [](const TextList* values) { return values->empty(); }) ||
           std::any_of(legal.values.begin(), legal.values.end(), isIn) ||
           (wildCard && std::any_of(legal.values.begin(), legal.values.end(), matchesOneOf));
}

ValueCheck CheckRanges(const LegalValues& legal, std::string_view value, char decimalPoint) {
    const auto accepts = [&](const RangeSpecification& range) {
        const RangeFinding finding = CheckRange(range, value, decimalPoint);
        return finding == RangeFinding::Legal || finding == RangeFinding::SyntaxError;
    };
    if (legal.ranges.empty() || std::any_of(legal.ranges.begin(), legal.ranges.end(), accepts)) return {};

    const auto hasWithin = [&](const auto& range) { return IsBetweenBounds(range, value, decimalPoint); };
    const bool isWithin = std::ranges::any_of(legal.ranges, hasWithin);
    ValueCheck result{isWithin ? ErrorCode::IllegalValue : ErrorCode::ValueOutOfRange};
    const RangeSpecification& range = legal.ranges.front();
    if (legal.ranges.size() == 1 && range.IsNumeric()) {
        result.lowest = range.start;
        result.highest = range.finish;
        result.plainNumbers = range.decimalPlaces.empty();
    }
    return result;
}

/// Of a class that says nothing of characters.
bool IsOnlyZeros(std::span<const std::uint32_t> masks) {
    return std::ranges::all_of(masks, [](std::uint32_t mask) { return mask == 0; });
}

}  // namespace

ValueCheck CheckLegalValue(const Catalogue& catalogue, const Model::Field& field,
                           const Model::Class& messageClass, std::string_view value, int element) {
    const LegalValues* legal = catalogue.Get<FieldValues>(field).Find(element);
    if (!legal) return {};
    switch (legal->type) {
    case 'P':
        if (element == 0) return {};  // that is for the elements to say
        [[fallthrough]];
    case 'V':
    case 'S':
        return {IsLegalValue(*legal, value, messageClass.wildCard) ? ErrorCode::None
                                                                   : ErrorCode::IllegalValue};
    case 'B':
        // An element that lists both values and ranges takes any value.
        if (element > 0 || IsLegalValue(*legal, value, messageClass.wildCard)) return {};
        [[fallthrough]];
    case 'R':
        return CheckRanges(*legal, value, messageClass.decimalPoint);
    default:
        return {};
    }
}

bool ListsNumber(const Catalogue& catalogue, const Model::Field& field, std::string_view number) {
    const auto isNumber = [&](std::string_view value) {
        return IsNumber(value) && ToDouble(value) == ToDouble(number);
    };
    const auto hasNumber = [&](const auto& range) { return IsBetweenBounds(range, number, '.'); };
    return std::any_of(field.values.begin(), field.values.end(), isNumber) ||
           std::ranges::any_of(catalogue.Get<FieldValues>(field).Find(0)->ranges, hasNumber);
}

std::optional<WrongPlace> FindIllegalCharacter(std::string_view value, const Model::Class& messageClass,
                                               std::uint32_t mask, char kind, char marker, char otherMarker) {
    const CLASS_CHARACTERS_T& characters = messageClass.characters;
    const bool isFreeText = kind == 'F' || kind == 'B';
    if (mask == 0) mask = ~0u;
    bool hasNoLimit = false;
    WrongPlace place;
    while (!value.empty()) {
        const auto [text, code] = FirstCharacter(value);
        value.remove_prefix(text.size());
        const std::uint32_t classes =
            code == 0 ? 0 : characters.masks[code] & (value.empty() ? ~0u : ~characters.last_only);
        const auto is = [&](char allowed) { return allowed != 0 && text.front() == allowed; };
        if (!(classes & mask) && !is(messageClass.wildCard) && !(isFreeText && (is('\n') || is('\t'))) &&
            !((isFreeText || kind == 'f') && (is(marker) || is(otherMarker))) &&
            !(is(messageClass.decimalPoint) && Model::StandardOf(messageClass) == kScodaf)) {
            hasNoLimit = hasNoLimit || IsOnlyZeros(characters.masks);
            if (!hasNoLimit || code < ' ' || is(marker)) return place;
        }
        if (isFreeText && text == "\n" && !(classes & mask)) {
            ++place.line;
            place.column = 0;
        } else {
            place.column += static_cast<int>(text.size());
        }
    }
    return std::nullopt;
}

}  // namespace Legacy
