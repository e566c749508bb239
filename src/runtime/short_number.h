#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

/// A decimal number as whole millionths, which are compared faster than any other form. None for a text that
/// is not just digits, with a "-" before and a point among them, and for more than 12 digits or 6 behind the
/// point: those are for someone else to read.
constexpr std::optional<std::int64_t> ReadMillionths(std::string_view text) {
    constexpr int kMostDigits = 12, kMostPlaces = 6;
    const bool isNegative = text.starts_with('-');
    if (isNegative) text.remove_prefix(1);

    std::int64_t number = 0;
    int digits = 0, places = 0;
    bool isBehindPoint = false;
    for (const char c : text) {
        if (c == '.' && !isBehindPoint && digits > 0) {
            isBehindPoint = true;
        } else if (c >= '0' && c <= '9') {
            number = 10 * number + (c - '0');
            ++digits;
            if (isBehindPoint) ++places;
            if (digits > kMostDigits || places > kMostPlaces) return std::nullopt;
        } else {
            return std::nullopt;
        }
    }
    if (digits == 0 || (isBehindPoint && places == 0)) return std::nullopt;
    for (; places < kMostPlaces; ++places) number *= 10;
    return isNegative ? -number : number;
}
