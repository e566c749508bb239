#pragma once

#include <string_view>

#include <dunex/plain_types.h>

#include "runtime/text_codec.h"
#include "runtime/xml_reader.h"

// Message texts as hosts hand them over.

namespace Dunex::Engine {

inline std::string_view TextOf(const RAW_T& text) {
    return text.buffer ? std::string_view(text.buffer, text.length) : std::string_view();
}

/// True for a text that begins as an XML document does.
inline bool IsXmlText(std::string_view text) {
    return text.starts_with(R"(<?xml version="1.0")");
}

/// A message without the byte-order mark that editors put in front of a text. XML is left as it is.
inline std::string_view WithoutMark(std::string_view message) {
    return MayBeXml(message) ? message : WithoutByteOrderMark(message);
}

}  // namespace Dunex::Engine
