#pragma once

#include <string_view>
#include <vector>

#include "legacy/rules/acn/expressions.h"

namespace Legacy {

/// Reads a text of conditions, each ended by a semicolon. A wrong one leaves a line in the log, which names
/// the message, and an empty rule, so that the numbers of the others stay true. What follows is lost behind
/// one that is nested too deeply.
std::vector<AcnRule> ParseAcnRules(std::string_view text, std::string_view messageId);

}  // namespace Legacy
