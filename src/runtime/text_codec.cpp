#include "runtime/text_codec.h"

#include <charconv>
#include <cstdint>
#include <limits>
#include <stdexcept>

#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include "runtime/characters.h"

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wconversion"  // U8_NEXT narrows

std::string ValidUtf8(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    std::size_t copied = 0;
    for (std::size_t position = 0; position < text.size();) {
        const std::size_t start = position;
        UChar32 character;
        U8_NEXT(text.data(), position, text.size(), character);
        if (character >= 0) continue;
        result += text.substr(copied, start - copied);
        result += "\uFFFD";
        copied = position;
    }
    return result += text.substr(copied);
}

#pragma GCC diagnostic pop

std::string DecodeText(std::string text) {
    if (IsAscii(text)) return text;  // most are
    std::string valid = ValidUtf8(text);
    if (valid == text || text.size() > std::numeric_limits<std::int32_t>::max()) return valid;
    const icu::UnicodeString decoded(text.data(), static_cast<std::int32_t>(text.size()), "windows-1252");
    valid.clear();
    return decoded.toUTF8String(valid);
}

std::string_view WithoutByteOrderMark(std::string_view text) {
    constexpr std::string_view kMark = "\xEF\xBB\xBF";
    return text.starts_with(kMark) ? text.substr(kMark.size()) : text;
}

std::string_view WithPlainBlanks(std::string_view text, std::string& copy) {
    constexpr std::string_view kNoBreakSpace = "\xC2\xA0";
    std::size_t space = text.find(kNoBreakSpace);
    if (space == text.npos) return text;

    copy.clear();
    copy.reserve(text.size());
    for (; space != text.npos; space = text.find(kNoBreakSpace)) {
        copy.append(text, 0, space).push_back(' ');
        text.remove_prefix(space + kNoBreakSpace.size());
    }
    return copy += text;
}

std::string UriUnescape(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    while (true) {
        const std::size_t escape = text.find('%');
        result += text.substr(0, escape);
        if (escape == text.npos) return result;

        const std::string_view digits = text.substr(escape + 1, 2);
        unsigned byte = 0;
        const char* const end = digits.data() + digits.size();
        if (digits.size() != 2 || std::from_chars(digits.data(), end, byte, 16).ptr != end) {
            throw std::runtime_error("Malformed URI.");
        }
        result += static_cast<char>(byte);
        text.remove_prefix(escape + 3);
    }
}

std::string UriEscape(std::string_view text) {
    constexpr std::string_view kDigits = "0123456789abcdef";
    std::string result;
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte > 127 || std::string_view(" !#%*?+").find(c) != std::string_view::npos) {
            result += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
        } else {
            result += c;
        }
    }
    return result;
}

std::string_view CutUtf8(std::string_view text, std::size_t length) {
    if (length >= text.size()) return text;
    std::size_t end = length;
    while (end > 0 && length - end < 3 && U8_IS_TRAIL(text[end])) --end;
    return text.substr(0, end);
}
