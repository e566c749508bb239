#pragma once

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

#include <boost/container/small_vector.hpp>

namespace Shared {

/// Cuts a value in which nothing shows where one part ends, so that every part fits its element. The first
/// elements take the shortest parts that leave a way for the others.
///
/// `Elements` has
/// - Count(), and At(index) for one element with its minimumLength and maximumLength,
/// - Fits(element, begin, length, state), which also judges the length, and may change the state: a number
///   below kStates, 0 for the first element, that earlier parts leave to later ones.
template <class Elements> class StrictSplit {
public:
    StrictSplit(Elements elements, std::size_t length)
        : elements_(std::move(elements)), length_(length), ends_(elements_.Count()),
          isFound_(elements_.Count() > 0 && Place(0, 0, 0, LengthsOfAll())) {}

    bool IsFound() const { return isFound_; }

    std::size_t Begin(std::size_t index) const { return index == 0 ? 0 : ends_[index - 1]; }
    std::size_t End(std::size_t index) const { return ends_[index]; }

private:
    /// What some elements hold together.
    struct Lengths {
        std::size_t minimum = 0, maximum = 0;
    };

    Lengths LengthsOfAll() const {
        Lengths all;
        for (std::size_t i = 0; i < elements_.Count(); ++i) {
            all.minimum += static_cast<std::size_t>(elements_.At(i).minimumLength);
            all.maximum += static_cast<std::size_t>(elements_.At(i).maximumLength);
        }
        return all;
    }

    /// Finds parts for the elements from `index` on in the value from `begin` on.
    bool Place(std::size_t index, std::size_t begin, std::size_t state, Lengths others) {
        const auto& element = elements_.At(index);
        const std::size_t rest = length_ - begin;
        if (index + 1 == elements_.Count()) {
            ends_[index] = length_;
            return elements_.Fits(element, begin, rest, state);
        }

        const auto minimum = static_cast<std::size_t>(element.minimumLength);
        const auto maximum = static_cast<std::size_t>(element.maximumLength);
        others.minimum -= minimum;
        others.maximum -= maximum;
        const std::size_t surplus = rest > others.maximum ? rest - others.maximum : 0;
        const std::size_t share = rest > others.minimum ? rest - others.minimum : rest;
        for (std::size_t length = std::max(minimum, surplus); length <= std::min(maximum, share); ++length) {
            ends_[index] = begin + length;
            std::size_t stateBehind = state;
            // The memory knows only one state before the part is looked at.
            if (Elements::kStates == 1 && HasFailed(index + 1, ends_[index], state)) continue;
            if (!elements_.Fits(element, begin, length, stateBehind)) continue;
            if (Elements::kStates > 1 && HasFailed(index + 1, ends_[index], stateBehind)) continue;
            if (Place(index + 1, ends_[index], stateBehind, others)) return true;
        }
        if (index > 0) RememberFailure(index, begin, state);
        return false;
    }

    // Without this memory the time would multiply with every element of variable length.
    bool HasFailed(std::size_t index, std::size_t begin, std::size_t state) const {
        return !failures_.empty() && failures_[Number(index, begin, state)];
    }
    void RememberFailure(std::size_t index, std::size_t begin, std::size_t state) {
        failures_.resize(elements_.Count() * (length_ + 1) * Elements::kStates);
        failures_[Number(index, begin, state)] = true;
    }
    std::size_t Number(std::size_t index, std::size_t begin, std::size_t state) const {
        return (index * (length_ + 1) + begin) * Elements::kStates + state;
    }

    Elements elements_;
    std::size_t length_;
    boost::container::small_vector<std::size_t, 16> ends_;
    std::vector<bool> failures_;
    bool isFound_;  ///< last, because finding fills the others
};

}  // namespace Shared
