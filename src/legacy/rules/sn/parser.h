#pragma once

#include <string_view>
#include <vector>

#include "legacy/rules/sn/rule.h"

namespace Legacy {

struct SnParseResult {
    std::vector<SnRule> rules = {};
    int counter = 0;  ///< lines with a rule, and one for each step over a syntax error
    /// 1: the text ended within a rule or right behind one. 2: conditions are nested too deep.
    int result = 0;
};

/// Reads a text with one rule in each line. A faulty line is logged and skipped; all other rules hold.
SnParseResult ParseSnRules(std::string_view text, std::string_view messageId);

/// Reads a rule that an error record quotes. There "R2" stands for "R+2".
SnParseResult ParseWrittenRule(std::string_view text);

}  // namespace Legacy
