#pragma once

#include <string_view>

#include <dunex/plain_types.h>

#include "runtime/ascii.h"
#include "runtime/text_codec.h"
#include "runtime/xml_extent.h"

// Message texts as hosts hand them over.

namespace Dunex::Engine {

inline std::string_view TextOf(const RAW_T& text) {
    return text.buffer ? std::string_view(text.buffer, text.length) : std::string_view();
}

/// The message in a host's buffer, without the byte-order mark that editors put in front of a text. XML loses
/// the blanks before it and the zeros behind it, too: its readers refuse them. Only the bits of a binary
/// message must stay as they are.
inline std::string_view MessageIn(std::string_view buffer) {
    const std::string_view text = WithoutByteOrderMark(buffer);
    if (!MayBeXml(text)) return text;
    const std::string_view document = Ascii::TrimLeft(Ascii::TrimBufferEnd(text));
    const bool isUtf16 = document.find('\0') != document.npos;
    return isUtf16 || !document.ends_with('>') ? text : document;
}

}  // namespace Dunex::Engine
