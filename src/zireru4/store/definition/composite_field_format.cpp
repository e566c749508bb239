#include <algorithm>
#include <limits>

#include <boost/container/small_vector.hpp>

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

/// Cuts a value so that every part is valid for its element. The first elements take the shortest parts that
/// leave a way for the others.
class StrictSplit {
public:
    StrictSplit(const CompositeFieldFormat& format, std::string_view value)
        : elements_(format.elements), value_(value), ends_(format.elements.size()),
          isFound_(!elements_.empty() && Place(0, 0, Lengths(format))) {}

    bool IsFound() const { return isFound_; }

    /// One for each element. An empty text for the last one is no part.
    std::size_t CountParts() const {
        return Part(elements_.size() - 1).empty() ? elements_.size() - 1 : elements_.size();
    }

    std::string_view Part(std::size_t index) const {
        const std::size_t begin = index == 0 ? 0 : ends_[index - 1];
        return value_.substr(begin, ends_[index] - begin);
    }

private:
    /// Finds parts for the elements from `index` on in the value from `begin` on.
    bool Place(std::size_t index, std::size_t begin, Lengths others) {
        const ElementalFieldFormat& element = *elements_[index];
        const std::string_view rest = value_.substr(begin);
        if (index + 1 == elements_.size()) {
            ends_[index] = value_.size();
            return element.IsValid(rest);
        }

        others.Remove(element);
        const std::uint64_t surplus = rest.size() > others.maximum ? rest.size() - others.maximum : 0;
        const std::size_t longest = LongestPart(element, rest.size(), others);
        for (std::size_t length = std::max<std::uint64_t>(element.minimumLength, surplus); length <= longest;
             ++length) {
            ends_[index] = begin + length;
            if (!HasFailed(index + 1, ends_[index]) && element.IsValid(rest.substr(0, length)) &&
                Place(index + 1, ends_[index], others)) {
                return true;
            }
        }
        if (index > 0) RememberFailure(index, begin);
        return false;
    }

    // Without this memory the time would multiply with every element of variable length.
    bool HasFailed(std::size_t index, std::size_t begin) const {
        return !failures_.empty() && failures_[index * (value_.size() + 1) + begin];
    }
    void RememberFailure(std::size_t index, std::size_t begin) {
        failures_.resize(elements_.size() * (value_.size() + 1));
        failures_[index * (value_.size() + 1) + begin] = true;
    }

    const List<Ref<ElementalFieldFormat>>& elements_;
    std::string_view value_;
    boost::container::small_vector<std::size_t, 16> ends_;
    std::vector<bool> failures_;
    bool isFound_;  ///< last, because finding fills the others
};

/// Each element takes as much as it can hold, the last one whatever is left.
void SplitByLength(const CompositeFieldFormat& format, std::string_view value,
                   std::vector<std::string>& parts) {
    Lengths others(format);
    for (std::size_t i = 0; i + 1 < format.elements.size(); ++i) {
        const ElementalFieldFormat& element = *format.elements[i];
        others.Remove(element);
        const std::string_view part = value.substr(0, LongestPart(element, value.size(), others));
        parts.emplace_back(part);
        value.remove_prefix(part.size());
        if (value.empty()) return;
    }
    if (!value.empty()) parts.emplace_back(value);
}

ValueResult CheckLength(const CompositeFieldFormat& format, std::string_view value) {
    const Lengths lengths(format);
    if (value.size() > lengths.maximum) return ValueResult::CompositeTooLong;
    if (value.size() < lengths.minimum) return ValueResult::CompositeTooShort;
    return ValueResult::Valid;
}

std::uint32_t ToUint32(std::uint64_t length) {
    constexpr std::uint64_t kMaximum = std::numeric_limits<std::uint32_t>::max();
    return static_cast<std::uint32_t>(std::min(length, kMaximum));
}

}  // namespace

CompositeFieldFormat::CompositeFieldFormat(Heap* heap)
    : format(heap, nullptr, this), elementNames(heap), elements(heap) {}

ValueResult CompositeFieldFormat::Validate(std::string_view value) const {
    if (value == Standard::kNoDataMarker) return ValueResult::Valid;
    const ValueResult result = CheckLength(*this, value);
    if (result != ValueResult::Valid) return result;
    const StrictSplit split(*this, value);
    if (!split.IsFound()) return ValueResult::NoMatch;
    return split.CountParts() == elements.size() ? ValueResult::Valid : ValueResult::NoFormat;
}

ValueResult CompositeFieldFormat::CheckAndSplit(std::string_view value,
                                                std::vector<std::string>& parts) const {
    const ValueResult result = CheckLength(*this, value);
    return result == ValueResult::Valid ? Split(value, parts, true) : result;
}

ValueResult CompositeFieldFormat::Split(std::string_view value, std::vector<std::string>& parts,
                                        bool strict) const {
    if (elements.empty()) return ValueResult::NoFormat;
    if (!strict) {
        SplitByLength(*this, value, parts);
        return ValueResult::Valid;
    }
    const StrictSplit split(*this, value);
    if (!split.IsFound()) return ValueResult::NoMatch;
    for (std::size_t i = 0; i < split.CountParts(); ++i) parts.emplace_back(split.Part(i));
    return ValueResult::Valid;
}

std::vector<std::string> CompositeFieldFormat::SplitAnyValue(std::string_view value) const {
    std::vector<std::string> parts;
    if (Split(value, parts, true) != ValueResult::Valid) Split(value, parts, false);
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
