#pragma once

#include <compare>
#include <cstdint>
#include <vector>

namespace Zireru4::SN {

/// Which occurrence of something a rule means.
enum class QuantorKind {
    Existential,     ///< some: loops
    Universal,       ///< every: loops
    Fixed,           ///< always the same
    LastOccurrence,  ///< the last one in the message
};

struct Quantor {
    QuantorKind kind;
    int index;  ///< the occurrence meant now, from 0; none when it is negative
};

enum class ElementKind : std::uint8_t { Segment, Set, FieldGroup, Field };

/// What a step of a path looks for.
struct Target {
    ElementKind kind;
    bool onlyWithValue = false;  ///< fields without a value do not count
    std::uint32_t first = 0;     ///< the numbers that fit; a field group has none
    std::uint32_t last = 0;
    std::vector<std::uint32_t> numbers;  ///< when it is not empty, only these

    bool operator==(const Target&) const = default;
    auto operator<=>(const Target&) const = default;
};

/// A step from an element of the message to one inside it.
struct PathStep {
    const Target* target;
    std::uint32_t place;    ///< the number of the target among those looked for from the same element
    std::uint16_t quantor;  ///< says which of the elements found is meant
    bool previous = false;  ///< the one before it

    bool operator==(const PathStep&) const = default;
};

/// A place in a message, the outermost step first.
using PathInstance = std::vector<PathStep>;

}  // namespace Zireru4::SN
