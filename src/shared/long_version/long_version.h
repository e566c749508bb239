#pragma once

#include <string>

#include <dunex/mtf_node.h>

#include "shared/message_view/definition_index.h"

namespace Shared {

/// The message for readers:
///
///     MSGID = MESSAGE IDENTIFICATION
///         MESSAGE NAME...........................................SOME NAME
///     CLOSE = CLOSING REMARKS
///         FREE TEXT
///             THE FIRST LINE
///             AND THE SECOND
std::string LongVersion(const DefinitionIndex& index, const Dunex::Engine::MtfNode* tree);

}  // namespace Shared
