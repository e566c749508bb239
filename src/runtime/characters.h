#pragma once

#include <algorithm>
#include <string_view>

// Texts are UTF-8: a character has up to four bytes. These count characters.

constexpr bool BeginsCharacter(char byte) {
    return (static_cast<unsigned char>(byte) & 0xC0) != 0x80;
}

inline std::size_t CountCharacters(std::string_view text) {
    return static_cast<std::size_t>(std::count_if(text.begin(), text.end(), BeginsCharacter));
}

/// `count` characters behind the first `start` ones, or as many as there are.
inline std::string_view SubCharacters(std::string_view text, std::size_t start, std::size_t count) {
    const auto offsetOf = [](std::string_view in, std::size_t number) {
        std::size_t offset = 0;
        while (offset < in.size() && (!BeginsCharacter(in[offset]) || number-- > 0)) ++offset;
        return offset;
    };
    text.remove_prefix(offsetOf(text, start));
    return text.substr(0, offsetOf(text, count));
}
