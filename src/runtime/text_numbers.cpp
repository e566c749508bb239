#include "runtime/text_numbers.h"

#include <charconv>
#include <limits>

#include "runtime/ascii.h"

namespace {

/// What std::from_chars takes for a number, without white space and '+'.
std::string_view FindNumber(std::string_view text) {
    text = Ascii::TrimLeft(text);
    const bool hasSign = text.starts_with('+') || text.starts_with('-');
    const std::string_view digits = text.substr(hasSign ? 1 : 0);
    if (digits.empty() || !(Ascii::IsDigit(digits[0]) || digits[0] == '.')) return {};
    return text[0] == '+' ? digits : text;
}

/// A number whose size no double has: is it too large, or too close to 0?
bool IsTooLarge(std::string_view number) {
    const std::size_t exponent = number.find_first_of("eE");
    return exponent == std::string_view::npos ? number.find_first_of("123456789") < number.find('.')
                                              : !number.substr(exponent + 1).starts_with('-');
}

}  // namespace

std::int32_t ToInt32(std::string_view text) {
    const std::string_view number = FindNumber(text);
    std::int32_t value = 0;
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    using Limits = std::numeric_limits<std::int32_t>;
    if (error == std::errc::result_out_of_range) return number[0] == '-' ? Limits::min() : Limits::max();
    return value;
}

double ToDouble(std::string_view text) {
    const std::string_view number = FindNumber(text);
    double value = 0;
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    if (error != std::errc::result_out_of_range) return value;
    const double size = IsTooLarge(number.substr(0, static_cast<std::size_t>(end - number.data())))
                            ? std::numeric_limits<double>::infinity()
                            : 0;
    return number[0] == '-' ? -size : size;
}

std::optional<double> AsNumber(std::string_view text) {
    if (text.empty() || Ascii::IsSpace(text.front())) return std::nullopt;
    const std::string_view number = FindNumber(text);
    double value = 0;
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    const bool isWhole = error == std::errc() && end == text.data() + text.size();
    return isWhole ? std::optional(value) : std::nullopt;
}
