#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>
#include <vector>

// Texts are UTF-8: a character has up to four bytes. These count characters.

/// True when each character is a byte.
inline bool IsAscii(std::string_view text) {
    return std::none_of(text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) > 127; });
}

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

/// A text whose characters can be counted and cut out many times.
class CharacterText {
public:
    explicit CharacterText(std::string_view text) : text_(text) {
        if (CountCharacters(text) == text.size()) return;
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (i == 0 || BeginsCharacter(text[i])) begins_.push_back(i);
        }
        begins_.push_back(text.size());
    }

    std::size_t Length() const { return begins_.empty() ? text_.size() : begins_.size() - 1; }
    std::string_view Part(std::size_t begin, std::size_t end) const {
        if (!begins_.empty()) {
            begin = begins_[begin];
            end = begins_[end];
        }
        return text_.substr(begin, end - begin);
    }

private:
    std::string_view text_;
    std::vector<std::size_t> begins_;  ///< empty when each character is a byte
};
