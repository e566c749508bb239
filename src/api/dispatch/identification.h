#pragma once

#include <string>

namespace Dunex::Engine {

/// True for a text that begins as an XML document does.
inline bool IsXmlText(const std::string& text) {
    return text.starts_with(R"(<?xml version="1.0")");
}

}  // namespace Dunex::Engine
