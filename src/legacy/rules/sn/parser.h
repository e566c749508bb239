#pragma once

#include <string_view>
#include <vector>

#include "legacy/rules/sn/rule.h"

namespace Legacy {

/// Reads a text with one rule in each line. A faulty line is logged and skipped; all other rules hold, up to
/// one whose conditions are nested too deep.
std::vector<SnRule> ParseSnRules(std::string_view text, std::string_view messageId);

/// Reads a rule that an error record quotes. There "R2" stands for "R+2".
std::vector<SnRule> ParseWrittenRule(std::string_view text);

}  // namespace Legacy
