#pragma once

#include <string_view>

#include "legacy/catalogue/language/ranges.h"

namespace Legacy {

enum class RangeFinding {
    Legal,
    IllegalValue,
    DifferentLength,
    OmittedCharacter,
    CharacterOutOfRange,
    OutOfRange,
    NotANumber,
    NumberOutOfRange,
    IllegalDecimalPlaces,
    SyntaxError,  ///< of the range, not of the value
};

/// A specification may contradict itself in a way that shows only with a value: `SyntaxError` comes from here
/// too.
RangeFinding CheckRange(const RangeSpecification& range, std::string_view value, char decimalPoint);

/// Whether a text is a number between the bounds of a range, however many digits it has.
bool IsBetweenBounds(const RangeSpecification& range, std::string_view text, char decimalPoint);

}  // namespace Legacy
