#pragma once

#include <vector>

#include "legacy/message/fields/content.h"
#include "legacy/message/text/parsed_message.h"

struct Finding;

namespace Legacy {

/// Cuts the sets of a message into fields, finds the entry of each field, and appends what is wrong with
/// them. When only the first set with errors matters, the others stay without fields.
void ParseSets(const ValueRules& rules, const MessageGrammar& message, bool stopAtFirst,
               ParsedMessage& parsed, std::vector<Finding>& found);

}  // namespace Legacy
