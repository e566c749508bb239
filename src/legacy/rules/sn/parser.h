#pragma once

#include <string_view>
#include <vector>

#include "legacy/rules/sn/rule.h"

namespace Legacy {

/// Reads the rules of a text; TakeSnRule says where one ends. What cannot be read whole is left out, and the
/// log names its number in the text.
std::vector<SnRule> ParseSnRules(std::string_view text, std::string_view messageId);

/// Reads a rule that an error record quotes. There "R2" stands for "R+2".
std::vector<SnRule> ParseWrittenRule(std::string_view text);

}  // namespace Legacy
