#pragma once

#include "api/plain/ownership.h"
#include "zireru4/message/validation_error.h"
#include "zireru4/store/definition/message_format.h"

// Findings of messages as hosts get them.

namespace Zireru4 {

/// The findings in their order, or just the first one; null without findings. Hosts that ask about a text get
/// no numbers of missing sets.
Owned<MSG_ERRORCODE_LIST_T> CreateMsgErrorcodeList(const Definition::MessageFormat& format,
                                                   const ValidationErrors& errors, bool allErrors,
                                                   bool withoutMissingSets);

}  // namespace Zireru4
