#pragma once

#include <cstdint>
#include <string>

#include <dunex/plain_types.h>

// Message texts as hosts hand them over.

namespace Dunex::Engine {

/// The engine's own copy, which ends with NUL wherever the host's buffer ends.
inline std::string TextOf(RAW_T text) {
    return text.buffer ? std::string(text.buffer, text.length) : std::string();
}

inline RAW_T AsRaw(std::string& text) {
    return {static_cast<std::uint32_t>(text.size()), text.data()};
}

/// True for a text that begins as an XML document does.
inline bool IsXmlText(const std::string& text) {
    return text.starts_with(R"(<?xml version="1.0")");
}

}  // namespace Dunex::Engine
