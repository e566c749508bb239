#include "runtime/positional_format.h"

#include <algorithm>
#include <charconv>

#include "runtime/ascii.h"

namespace {

std::string InHexadecimal(std::uint32_t number) {
    char digits[8];
    return std::string(digits, std::to_chars(std::begin(digits), std::end(digits), number, 16).ptr);
}

/// A "%1$s" at the start of a text.
struct Placeholder {
    std::size_t position = 0;  ///< from 1; 0 when there is no placeholder
    char letter = 0;
    std::size_t length = 0;
};

Placeholder ReadPlaceholder(std::string_view text) {
    std::size_t position = 0;
    const char* end = text.data() + text.size();
    const auto [next, error] = std::from_chars(text.data() + 1, end, position);
    if (error != std::errc() || end - next < 2 || *next != '$') return {};
    if (std::string_view("diuxXcs").find(next[1]) == std::string_view::npos) return {};
    return {position, next[1], static_cast<std::size_t>(next + 2 - text.data())};
}

}  // namespace

std::string PositionalArgument::Format(char letter) const {
    if (const auto* text = std::get_if<std::string_view>(&value_)) return std::string(*text);

    const std::int64_t number = std::get<std::int64_t>(value_);
    const auto word = static_cast<std::uint32_t>(number);
    switch (letter) {
    case 'c':
        return std::string(1, static_cast<char>(number));
    case 'u':
        return std::to_string(word);
    case 'x':
        return InHexadecimal(word);
    case 'X':
        return Ascii::ToUpper(InHexadecimal(word));
    default:
        return std::to_string(number);
    }
}

std::string FormatPositionalArguments(std::string_view format,
                                      std::initializer_list<PositionalArgument> arguments) {
    std::string result;
    while (!format.empty()) {
        const std::size_t literal = std::min(format.find('%'), format.size());
        result += format.substr(0, literal);
        format.remove_prefix(literal);
        if (format.empty()) break;

        const Placeholder placeholder = ReadPlaceholder(format);
        if (placeholder.position >= 1 && placeholder.position <= arguments.size()) {
            result += arguments.begin()[placeholder.position - 1].Format(placeholder.letter);
            format.remove_prefix(placeholder.length);
        } else {
            result += '%';
            format.remove_prefix(1);
        }
    }
    return result;
}
