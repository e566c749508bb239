#pragma once

#include <string>

#include <dunex/mtf_node.h>
#include <dunex/plain_types.h>

#include "zireru4/store/definition/message_format.h"

namespace Zireru4 {

/// Writes a message tree as XML, the form that the schemas of the standard describe: an element for each
/// node, in the order of the tree but for one thing. Amplifications and narratives, which follow their set in
/// tree and text, stand inside its element here, before the fields. One that follows no set has an element of
/// its own.
///
/// With ghosts the document also shows what could be inserted, each item as an empty element at its place.
/// `ghosts` are those that ListGhosts answers for the tree. They stay the caller's.
std::string FormatXml(const Definition::MessageFormat& messageFormat, const Dunex::Engine::MtfNode* tree,
                      bool withGhosts = false, const GHOST_ITEM_T* ghosts = nullptr);

}  // namespace Zireru4
