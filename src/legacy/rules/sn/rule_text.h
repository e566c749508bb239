#pragma once

#include <string>

#include "legacy/rules/sn/rule.h"

namespace Legacy {

/// The rule as error records quote it: "(1) Q (([2] @ ) & ([3]F1 = "X" ) ) ", with a blank behind each piece.
/// ParseWrittenRule reads it again.
std::string WriteSnRule(const SnRule& rule);

}  // namespace Legacy
