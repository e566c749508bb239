#pragma once

#include <string>

#include "shared/error_texts/error_texts.h"

namespace Legacy {

/// A rule that an error record quotes, in English: "field 2 in section Exer is required if section Msgid
/// occurs". Empty for a text that is no rule. A rule for which there are no words stays as it is written.
std::string DescribeSnRule(const std::string& rule, const Shared::RuleWording& wording);

}  // namespace Legacy
