#include <algorithm>
#include <limits>

#include "runtime/characters.h"
#include "shared/splitting/strict_split.h"
#include "zireru4/store/definition/field_format.h"
#include "zireru4/store/definition/standard.h"

// Nothing in the value of a composite field shows where one element ends and the next begins. It is cut where
// every part is valid for its element, and so a value is right when there is such a way to cut it.

namespace Zireru4::Definition {

namespace {

/// What some elements of a composite hold together.
struct Lengths {
    explicit Lengths(const CompositeFieldFormat& format) {
        for (const auto& element : format.elements) {
            minimum += element->minimumLength;
            maximum += element->maximumLength;
        }
    }

    void Remove(const ElementalFieldFormat& element) {
        minimum -= element.minimumLength;
        maximum -= element.maximumLength;
    }

    std::uint64_t minimum = 0, maximum = 0;
};

/// The most that an element can take of `length` characters when the others behind it shall get their share.
std::size_t LongestPart(const ElementalFieldFormat& element, std::size_t length, const Lengths& others) {
    const std::uint64_t share = length > others.minimum ? length - others.minimum : length;
    return std::min<std::uint64_t>(element.maximumLength, share);
}

/// The elements of a composite for Shared::StrictSplit.
struct ElementsOfValue {
    static constexpr std::size_t kStates = 1;

    std::size_t Count() const { return elements.size(); }
    const ElementalFieldFormat& At(std::size_t index) const { return *elements[index]; }
    bool Fits(const ElementalFieldFormat& element, std::size_t begin, std::size_t length,
              std::size_t&) const {
        return element.IsValid(value.Part(begin, begin + length));
    }

    const List<Ref<ElementalFieldFormat>>& elements;
    const CharacterText& value;
};

/// Cuts a value so that every part is valid for its element.
class StrictSplit {
public:
    StrictSplit(const CompositeFieldFormat& format, std::string_view value)
        : value_(value), count_(format.elements.size()), split_({format.elements, value_}, value_.Length()) {}

    bool IsFound() const { return split_.IsFound(); }

    /// One for each element. An empty text for the last one is no part.
    std::size_t CountParts() const { return Part(count_ - 1).empty() ? count_ - 1 : count_; }

    std::string_view Part(std::size_t index) const {
        return value_.Part(split_.Begin(index), split_.End(index));
    }

private:
    CharacterText value_;
    std::size_t count_;
    Shared::StrictSplit<ElementsOfValue> split_;
};

/// Each element takes as much as it can hold, the last one whatever is left.
void SplitByLength(const CompositeFieldFormat& format, std::string_view value,
                   std::vector<std::string>& parts) {
    Lengths others(format);
    for (std::size_t i = 0; i + 1 < format.elements.size(); ++i) {
        const ElementalFieldFormat& element = *format.elements[i];
        others.Remove(element);
        const std::size_t longest = LongestPart(element, CountCharacters(value), others);
        const std::string_view part = SubCharacters(value, 0, longest);
        parts.emplace_back(part);
        value.remove_prefix(part.size());
        if (value.empty()) return;
    }
    if (!value.empty()) parts.emplace_back(value);
}

ErrorCode CheckLength(const CompositeFieldFormat& format, std::string_view value) {
    const Lengths lengths(format);
    const std::size_t length = CountCharacters(value);
    if (length > lengths.maximum) return ErrorCode::FieldTooLong;
    if (length < lengths.minimum) return ErrorCode::FieldTooShort;
    return ErrorCode::None;
}

std::uint32_t ToUint32(std::uint64_t length) {
    constexpr std::uint64_t kMaximum = std::numeric_limits<std::uint32_t>::max();
    return static_cast<std::uint32_t>(std::min(length, kMaximum));
}

}  // namespace

CompositeFieldFormat::CompositeFieldFormat(Heap* heap)
    : format(heap, nullptr, this), elementNames(heap), elements(heap) {}

ErrorCode CompositeFieldFormat::Validate(std::string_view value) const {
    if (value == Standard::kNoDataMarker) return ErrorCode::None;
    const ErrorCode result = CheckLength(*this, value);
    if (result != ErrorCode::None) return result;
    return StrictSplit(*this, value).IsFound() ? ErrorCode::None : ErrorCode::NoMatch;
}

ErrorCode CompositeFieldFormat::CheckAndSplit(std::string_view value, std::vector<std::string>& parts) const {
    const ErrorCode result = CheckLength(*this, value);
    return result == ErrorCode::None ? Split(value, parts, true) : result;
}

ErrorCode CompositeFieldFormat::Split(std::string_view value, std::vector<std::string>& parts,
                                      bool strict) const {
    if (elements.empty()) return ErrorCode::NoFormat;
    if (!strict) {
        SplitByLength(*this, value, parts);
        return ErrorCode::None;
    }
    const StrictSplit split(*this, value);
    if (!split.IsFound()) return ErrorCode::NoMatch;
    for (std::size_t i = 0; i < split.CountParts(); ++i) parts.emplace_back(split.Part(i));
    return ErrorCode::None;
}

std::vector<std::string> CompositeFieldFormat::SplitAnyValue(std::string_view value) const {
    std::vector<std::string> parts;
    if (Split(value, parts, true) != ErrorCode::None) Split(value, parts, false);
    parts.resize(elements.size());
    return parts;
}

const ElementalFieldFormat* CompositeFieldFormat::FindElement(int number) const {
    const std::size_t index = static_cast<std::size_t>(number) - 1;
    return index < elements.size() ? elements[index].get() : nullptr;
}

std::uint32_t CompositeFieldFormat::GetMinimumLength() const {
    return ToUint32(Lengths(*this).minimum);
}

std::uint32_t CompositeFieldFormat::GetMaximumLength() const {
    return ToUint32(Lengths(*this).maximum);
}

}  // namespace Zireru4::Definition
