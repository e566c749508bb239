#pragma once

#include <string_view>

#include "api/tree/owned_tree.h"
#include "shared/message_view/message_view.h"
#include "shared/message_xml/names.h"

namespace Shared {

struct XmlReadOptions {
    /// Composite fields become nodes with components. The view then needs its function that cuts values.
    bool buildComponents = false;
    /// For templates: sets may stand in any order and have the numbers of another edition in their names, a
    /// composite field may have its value in one piece, and a field without value is absent.
    bool isDraft = false;
    /// For drafts of another edition: what the definition does not have is left out, and the log says so.
    bool leaveOutUnknown = false;
};

/// Reads a document whose root element holds what WriteXmlBody writes. Answers 0 with the tree, 27 for a
/// document that is not well formed, and kDoesNotFit for an element that the definition does not have there;
/// the log says which.
///
/// The view has an index and names.
int ReadXmlMessage(const MessageView& message, std::string_view document, const XmlReadOptions& options,
                   Dunex::Engine::OwnedTree& tree);

}  // namespace Shared
