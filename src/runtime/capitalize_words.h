#pragma once

#include <string>
#include <string_view>

/// "NORTH-EAST" becomes "North-East", or "North-east" without `everyWord`. Unchanged without `capitalize`.
std::string CapitalizeWords(std::string_view text, bool capitalize, bool everyWord);

/// MSGID becomes Msgid, GEN TEXT becomes Gen Text, 1AIR becomes 1Air. First letters stay as they are.
std::string TitleCase(std::string_view text);

/// MessageIdentifier becomes Message Identifier.
std::string SplitWords(std::string_view name);
