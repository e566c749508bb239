#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// The number that a text begins with, whatever the locale of the host: behind leading white space and a sign,
// up to the first character that does not belong to it. 0 when there is none.

/// Stops at the bounds of the type: "4294967297" is 2147483647.
std::int32_t ToInt32(std::string_view text);

/// With fraction and exponent. No word is a number, neither "INF" nor "NAN".
double ToDouble(std::string_view text);

/// The number that the whole text is, as a reader takes it: "+4", "7." and "007" are some, too.
std::optional<double> AsNumber(std::string_view text);
