#pragma once

#include <algorithm>
#include <string>
#include <string_view>

/// Characters of message texts: ASCII, whatever the locale of the host. Bytes above 127 belong to no class.
namespace Ascii {

constexpr bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}
constexpr bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}
constexpr bool IsUpper(char c) {
    return c >= 'A' && c <= 'Z';
}
constexpr bool IsLower(char c) {
    return c >= 'a' && c <= 'z';
}
constexpr bool IsLetter(char c) {
    return IsUpper(c) || IsLower(c);
}
constexpr char ToUpper(char c) {
    return IsLower(c) ? static_cast<char>(c - 'a' + 'A') : c;
}
constexpr char ToLower(char c) {
    return IsUpper(c) ? static_cast<char>(c - 'A' + 'a') : c;
}

inline std::string ToUpper(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), [](char c) { return ToUpper(c); });
    return result;
}

inline std::string ToLower(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), [](char c) { return ToLower(c); });
    return result;
}

inline bool EqualIgnoringCase(std::string_view left, std::string_view right) {
    return std::equal(left.begin(), left.end(), right.begin(), right.end(),
                      [](char a, char b) { return ToUpper(a) == ToUpper(b); });
}

/// Without white space at the beginning.
constexpr std::string_view TrimLeft(std::string_view text) {
    while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
    return text;
}
/// Without white space at the end.
constexpr std::string_view TrimRight(std::string_view text) {
    while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
    return text;
}
constexpr std::string_view Trim(std::string_view text) {
    return TrimLeft(TrimRight(text));
}
/// Without white space and zeros at the end. Zeros may fill the buffer behind a message.
constexpr std::string_view TrimBufferEnd(std::string_view text) {
    while (!text.empty() && (IsSpace(text.back()) || text.back() == '\0')) text.remove_suffix(1);
    return text;
}

}  // namespace Ascii
