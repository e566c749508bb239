#pragma once

#include <optional>
#include <string>

#include "shared/message_view/message_view.h"
#include "shared/message_xml/element.h"
#include "shared/templates/edition.h"

namespace Shared {

/// The message inside a template of a former edition, as the present one says it. `numbers` are those of its
/// elements, see XmlWriteOptions. What the message no longer has is left out, and the log says so. Nothing
/// when the numbers do not belong to the message.
std::optional<XmlElement> Translate(XmlElement message, const std::string& numbers,
                                    const EditionChange& change, const MessageView& view);

}  // namespace Shared
