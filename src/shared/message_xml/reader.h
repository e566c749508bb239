#pragma once

#include "api/tree/owned_tree.h"
#include "shared/message_view/message_view.h"
#include "shared/message_xml/element.h"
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

/// Reads an element that holds what WriteXmlBody writes. Throws ReadingFailed with kMalformed for texts
/// between sets, and with kDoesNotFit for an element that the definition does not have there. Both are
/// logged.
///
/// The view has an index and names.
Dunex::Engine::OwnedTree ReadXmlMessage(const MessageView& message, const XmlElement& document,
                                        const XmlReadOptions& options);

}  // namespace Shared
