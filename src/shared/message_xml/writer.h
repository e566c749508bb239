#pragma once

#include <string>

#include <dunex/mtf_node.h>
#include <dunex/plain_types.h>

#include "shared/message_view/message_view.h"
#include "shared/message_xml/names.h"

namespace Shared {

struct XmlWriteOptions {
    bool lineBreaks = false;
    bool identifiers = false;  ///< the attribute `zoltid` with the place of each node in the tree
    bool allFields = false;    ///< also empty optional ones

    /// For templates: composite values stay whole, an empty field still says which alternative it is, and all
    /// fields are in the order of their set, wherever a host has appended them.
    bool isDraft = false;
    /// Gets a number for each element: that of the set or segment, of the field, of a group below 0, or 0.
    std::string* elements = nullptr;
};

/// Appends the elements of a tree, without declaration and root element. `ghosts` are what could be inserted,
/// or null. Answers 0, or kUnwritable for a tree with nodes that have no place in a document; what was
/// written is void then.
///
/// The view has an index and names.
int WriteXmlBody(const MessageView& message, const Dunex::Engine::MtfNode* tree, const GHOST_ITEM_T* ghosts,
                 const XmlWriteOptions& options, std::string& xml);

}  // namespace Shared
