#pragma once

#include <string_view>

#include "api/tree/owned_tree.h"
#include "zireru4/store/definition/message_format.h"

namespace Zireru4 {

/// Reads the XML form of a message, as FormatXml writes it, into a tree. Empty when the text is no XML, or
/// has an element for which the message has no place. Why so is not told.
Dunex::Engine::OwnedTree ParseXml(const Definition::MessageFormat& messageFormat, std::string_view text);

}  // namespace Zireru4
