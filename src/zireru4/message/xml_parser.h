#pragma once

#include <string_view>

#include "api/tree/owned_tree.h"
#include "zireru4/message/validation_error.h"
#include "zireru4/store/definition/message_format.h"

namespace Zireru4 {

/// Reads the XML form of a message, as FormatXml writes it, into a tree. An empty tree comes with one
/// finding: the element for which the message has no place, or the line with which a broken document ends.
/// What is no XML at all has none.
Dunex::Engine::OwnedTree ParseXml(const Definition::MessageFormat& messageFormat, std::string_view text,
                                  ValidationErrors* findings = nullptr);

}  // namespace Zireru4
