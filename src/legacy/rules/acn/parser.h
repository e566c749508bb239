#pragma once

#include <string_view>
#include <vector>

#include "legacy/rules/acn/expressions.h"

namespace Legacy {

struct AcnParseResult {
    std::vector<ACNRule> rules = {};
    /// 0; 3 when the text has a wrong rule; 1 when it ends inside of a rule, 2 when a rule is nested too
    /// deeply: what follows is lost then.
    int status = 0;
};

/// Reads a text of conditions, each ended by a semicolon. A wrong one leaves a line in the log, which names
/// the message, and an empty rule, so that the numbers of the others stay true.
AcnParseResult BuildACNRuleTree(std::string_view text, std::string_view mtfId);

}  // namespace Legacy
