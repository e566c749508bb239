#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "shared/message_view/message_view.h"
#include "shared/templates/edition.h"

namespace Shared {

/// The message inside a template of a former edition, as the present one says it. `elements` are the numbers
/// of its elements, see XmlWriteOptions. What the message no longer has is left out, and the log says so.
/// Nothing when the numbers do not belong to the document.
std::optional<std::string> Translate(std::string_view document, const std::string& elements,
                                     const EditionChange& change, const MessageView& message);

}  // namespace Shared
