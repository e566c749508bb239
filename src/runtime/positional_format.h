#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

/// What a placeholder stands for: a text or a number of up to 32 bits.
class PositionalArgument {
public:
    PositionalArgument(std::string_view text) : value_(text) {}
    PositionalArgument(const std::string& text) : value_(std::string_view(text)) {}
    PositionalArgument(const char* text) : value_(text ? std::string_view(text) : std::string_view()) {}
    template <std::integral Number>
    PositionalArgument(Number number) : value_(static_cast<std::int64_t>(number)) {}

    /// As a placeholder with this letter shows it. A text is a text under every letter.
    std::string Format(char letter) const;

private:
    std::variant<std::string_view, std::int64_t> value_;
};

std::string FormatPositionalArguments(std::string_view format,
                                      std::initializer_list<PositionalArgument> arguments);

/// Replaces the placeholders of a text: FormatPositional("%2$s of %1$d", 3, "A") is "A of 3".
///
/// The letter is d, i, u, x, X, c or s, as for printf. Whatever is no such placeholder, or stands for an
/// argument that is not there, remains as text: formats may come from outside.
template <class... Arguments>
std::string FormatPositional(std::string_view format, const Arguments&... arguments) {
    return FormatPositionalArguments(format, {PositionalArgument(arguments)...});
}
