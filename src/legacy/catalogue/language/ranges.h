#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Range specifications say which values are legal:
///
///     ZZZ                                            this value
///     (001 THROUGH 999)                              numbers
///     (A, C, THROUGH Y)                              every second letter
///     (AA THROUGH ZZ) (OMIT I, O)                    without some letters
///     (0.0 THROUGH 99.9) [1 TO 2 DECIMAL PLACES]
///
/// What stands between "%" and the end of a line is a remark. Leading zeros count: "007" lies within 1 to
/// 250, "42" does not lie within 001 to 999.
namespace Legacy {

/// A range text, read once for any number of values.
struct RangeSpecification {
    enum class Kind { Anything, Value, Range, Wrong };
    struct DecimalPlaces {
        int fewest = 0, most = 0;
    };

    /// Whether both bounds are numbers and nothing is omitted.
    bool IsNumeric() const;

    Kind kind = Kind::Anything;
    std::string start;  ///< the lower bound, or the only value
    std::string next;   ///< the value behind the start, which says the step; perhaps none
    std::string finish;
    std::vector<std::string> omitted;  ///< characters, and whole values
    /// A value fits when it fits one of them. None: as many as the bounds.
    std::vector<DecimalPlaces> decimalPlaces;
    bool isPlain = false;  ///< from one number to another, as most are, without a step
};

RangeSpecification ParseRange(std::string_view text);

/// Digits with at most one '.', which is not the last character, and perhaps a '-' before them.
bool IsNumber(std::string_view text);

}  // namespace Legacy
