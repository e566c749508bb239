#include "legacy/message/fields/composite_value.h"

#include <algorithm>
#include <limits>

#include <boost/container/small_vector.hpp>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/model/catalogue.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_numbers.h"
#include "shared/splitting/strict_split.h"

namespace Legacy {

namespace {

struct Element {
    int minimumLength, maximumLength;
    const Model::Component* component;
    const Model::Class* characters;
};

using Elements = boost::container::small_vector<Element, 8>;

/// The components of a composite field; none when the catalogue lacks one of them.
Elements ElementsOf(const ValueRules& rules, const Model::Field& field) {
    Elements elements;
    if (!field.format) return elements;
    for (const Model::Component& component : field.format->components) {
        if (!component.field) {
            elements.clear();
            break;
        }
        const auto length = [](std::uint32_t stored) {
            return static_cast<int>(std::min<std::uint32_t>(stored, std::numeric_limits<int>::max()));
        };
        elements.push_back({length(component.field->minimumLength), length(component.field->maximumLength),
                            &component, &ClassOfField(rules, component.className)});
    }
    return elements;
}

bool HasLegalLength(const Element& element, std::size_t length) {
    return static_cast<std::size_t>(element.minimumLength) <= length &&
           length <= static_cast<std::size_t>(element.maximumLength);
}

bool IsLegal(const ValueRules& rules, const Element& element, std::string_view value) {
    const Model::Field& field = *element.component->field;
    return !FindWrongCharacter(rules, *element.characters, value, field.characterMask, 'E') &&
           CheckLegalValue(rules.catalogue, field, *element.characters, value).code == ErrorCode::None;
}

/// What StrictSplit asks. The state is the check sum of the parts before, when it is looked at.
template <std::size_t states> struct CompositeElements {
    static constexpr std::size_t kStates = states;

    const ValueRules* rules;
    const Elements* elements;
    const CharacterText* text;

    std::size_t Count() const { return elements->size(); }
    const Element& At(std::size_t index) const { return (*elements)[index]; }
    bool Fits(const Element& element, std::size_t begin, std::size_t length, std::size_t& state) const {
        if (!HasLegalLength(element, length)) return false;
        const std::string_view value = text->Part(begin, begin + length);
        if (!IsLegal(*rules, element, value)) return false;
        if constexpr (states == 1) return true;
        Checksum sum(static_cast<int>(state));
        const bool agrees = sum.Add(element.component->checksum, value);
        state = static_cast<std::size_t>(sum.Sum());
        return agrees;
    }
};

template <std::size_t states>
bool Cut(const ValueRules& rules, const Elements& elements, const CharacterText& text,
         std::vector<std::string_view>& parts) {
    const Shared::StrictSplit<CompositeElements<states>> split({&rules, &elements, &text}, text.Length());
    if (!split.IsFound()) return false;
    parts.reserve(elements.size());
    for (std::size_t i = 0; i < elements.size(); ++i)
        parts.push_back(text.Part(split.Begin(i), split.End(i)));
    return true;
}

/// Each component takes as much as it can hold.
std::vector<std::string_view> CutByLengths(const Elements& elements, const CharacterText& text) {
    std::vector<std::string_view> parts;
    std::size_t begin = 0;
    for (const Element& element : elements) {
        if (begin == text.Length()) return parts;
        const std::size_t end =
            std::min(text.Length(), begin + static_cast<std::size_t>(element.maximumLength));
        parts.push_back(text.Part(begin, end));
        begin = end;
    }
    if (begin < text.Length()) parts.push_back(text.Part(begin, text.Length()));
    return parts;
}

/// Works out, from the last component to the first, how many parts must be wrong when a component begins at a
/// place. Their lengths are always legal.
std::vector<std::string_view> CutWithFewestErrors(const ValueRules& rules, const Elements& elements,
                                                  const CharacterText& text) {
    constexpr int kImpossible = std::numeric_limits<int>::max();
    struct Way {
        int errors = kImpossible;
        std::size_t end = 0;
    };
    const std::size_t length = text.Length();
    std::vector<std::vector<Way>> ways(elements.size() + 1, std::vector<Way>(length + 1));
    ways.back()[length].errors = 0;
    for (std::size_t i = elements.size(); i-- > 0;) {
        const Element& element = elements[i];
        for (std::size_t begin = 0; begin <= length; ++begin) {
            Way& way = ways[i][begin];
            const std::size_t longest =
                std::min(length, begin + static_cast<std::size_t>(element.maximumLength));
            for (std::size_t end = begin + static_cast<std::size_t>(element.minimumLength); end <= longest;
                 ++end) {
                const int behind = ways[i + 1][end].errors;
                if (behind >= way.errors) continue;
                const int errors = behind + !IsLegal(rules, element, text.Part(begin, end));
                if (errors < way.errors) way = {errors, end};
            }
        }
    }
    std::vector<std::string_view> parts;
    for (std::size_t i = 0, begin = 0; i < elements.size(); ++i) {
        const std::size_t end = ways[i][begin].end;
        parts.push_back(text.Part(begin, end));
        begin = end;
    }
    return parts;
}

}  // namespace

bool Checksum::Add(char kind, std::string_view value) {
    if (kind == 'O') {
        for (const char c : value) {
            if (Ascii::IsDigit(c)) sum_ = (sum_ + c - '0') % 10;
        }
    } else if (kind == 'R') {
        const bool agrees = ToInt32(value) == sum_;
        sum_ = 0;
        return agrees;
    }
    return true;
}

CompositeParts CutComposite(const ValueRules& rules, const Model::Field& field, std::string_view value,
                            bool withChecksum) {
    const Elements elements = ElementsOf(rules, field);
    const CharacterText text(value);
    const bool hasChecksum = std::ranges::any_of(
        elements, [](const Element& element) { return element.component->checksum == 'R'; });
    CompositeParts result;
    if (withChecksum && hasChecksum) {
        if (Cut<10>(rules, elements, text, result.parts)) return result;
        const bool fitsElse = Cut<1>(rules, elements, text, result.parts);
        result.code = fitsElse ? ErrorCode::WrongChecksum : ErrorCode::IllegalCompositeValue;
        return result;
    }
    if (!Cut<1>(rules, elements, text, result.parts)) result.code = ErrorCode::IllegalCompositeValue;
    return result;
}

std::vector<std::string_view> DivideComposite(const ValueRules& rules, const Model::Field& field,
                                              std::string_view value) {
    for (const bool withChecksum : {true, false}) {
        CompositeParts legal = CutComposite(rules, field, value, withChecksum);
        if (legal.code == ErrorCode::None) return std::move(legal.parts);
    }
    const Elements elements = ElementsOf(rules, field);
    const CharacterText text(value);
    std::size_t shortest = 0, longest = 0;
    for (const Element& element : elements) {
        shortest += static_cast<std::size_t>(element.minimumLength);
        longest += static_cast<std::size_t>(element.maximumLength);
    }
    if (shortest <= text.Length() && text.Length() <= longest)
        return CutWithFewestErrors(rules, elements, text);
    return CutByLengths(elements, text);
}

}  // namespace Legacy
