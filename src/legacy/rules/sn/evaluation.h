#pragma once

#include <vector>

#include "api/plain/error_codes.h"
#include "legacy/rules/sn/message.h"
#include "legacy/rules/sn/rule.h"
#include "runtime/work_limit.h"

namespace Legacy {

/// Judges a message by one rule and appends a finding for each place that breaks it.
///
/// Not 0: the rule could not be judged. What is wrong with it is logged, and nothing is appended. Throws
/// TakesTooLong.
int sn_evaluate_rule(const Shared::DefinitionIndex& index, const SN_RULE_T& rule, const SN_MESSAGE_T& message,
                     WorkLimit& work, std::vector<Finding>& found);

}  // namespace Legacy
