#pragma once

#include <string>

#include "api/plain/ownership.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {

// Definitions of message standards as the records in which the engine answers.

Owned<MESSAGE_DEFINITION_T> CreateMessageDefinition(const Definition::MessageFormat& format);

/// With a position also the values that the message's rules fix there.
Owned<SET_DEFINITION_T> CreateSetDefinition(const Definition::SetFormat& set,
                                            const Definition::SetFormatPosition* position,
                                            std::string_view className);

/// The sets of a message, one for each place, then those that may stand anywhere.
Owned<SET_DEFINITION_LIST_T> CreateSetDefinitionList(const Definition::MessageFormat& format);

Owned<CMP_FLD_LIST_T> CreateCmpFldList(const Definition::CompositeFieldFormat& format,
                                       std::string_view className);

}  // namespace Zireru4
