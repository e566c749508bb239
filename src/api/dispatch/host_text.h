#pragma once

#include <string_view>

#include <dunex/plain_types.h>

// Message texts as hosts hand them over.

namespace Dunex::Engine {

inline std::string_view TextOf(const RAW_T& text) {
    return text.buffer ? std::string_view(text.buffer, text.length) : std::string_view();
}

/// True for a text that begins as an XML document does.
inline bool IsXmlText(std::string_view text) {
    return text.starts_with(R"(<?xml version="1.0")");
}

/// True for every text that may be XML, whatever its declaration: no set begins with '<'.
inline bool MayBeXml(std::string_view text) {
    const std::size_t start = text.find_first_not_of("\xEF\xBB\xBF \t\r\n");  // a byte-order mark, blanks
    return start != text.npos && text[start] == '<';
}

/// A message without the byte-order mark that editors put in front of a text. XML is left as it is.
inline std::string_view WithoutMark(std::string_view message) {
    constexpr std::string_view kMark = "\xEF\xBB\xBF";
    return message.starts_with(kMark) && !MayBeXml(message) ? message.substr(kMark.size()) : message;
}

}  // namespace Dunex::Engine
