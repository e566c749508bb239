#pragma once

#include <string>
#include <string_view>

#include "legacy/catalogue/language/ranges.h"

namespace Legacy {

enum class RangeFinding {
    Legal = 0,
    IllegalValue = 1,
    DifferentLength = 4,
    OmittedCharacter = 6,
    CharacterOutOfRange = 7,
    OutOfRange = 8,
    NotANumber = 10,
    NumberOutOfRange = 11,
    IllegalDecimalPlaces = 12,
    SyntaxError = 13,  ///< of the range, not of the value
};

struct RangeResult {
    RangeFinding finding = RangeFinding::Legal;
    char omitted = 0;  ///< of `OmittedCharacter`
    int position = 0;  ///< of `CharacterOutOfRange`, from 1

    /// The result in words.
    std::string Text() const;
    bool operator==(const RangeResult&) const = default;
};

/// A specification may contradict itself in a way that shows only with a value: `SyntaxError` comes from here
/// too.
RangeResult CheckRange(const RangeSpecification& range, std::string_view value, char decimalPoint);

}  // namespace Legacy
