#pragma once

#include <optional>
#include <string_view>

#include "zireru4/sn/syntax/syntax_tree.h"

namespace Zireru4::SN {

/// Reads relational rules.
///
///     [4]F2R                      field 2 of set 4 is required
///     [4]F2R([1]F3EQ/RED/)        ... if field 3 of set 1 is RED
///     [4]F2A/RED/                 it is given the value RED
///     [4]F2=1|2|3                 it is one of these numbers
///     [6..8S],Z[7]@>2             in segments that begin with set 6, 7 or 8, set 7 occurs more than twice
///     [4]RP(([1]@)&([2],LF5!@))   set 4 is there exactly when set 1 is and the last set 2 lacks field 5
///
/// Nothing unless all of the text is a rule. Blanks and line ends may stand around it and between its parts.
std::optional<Rule> ParseRule(std::string_view text);

}  // namespace Zireru4::SN
