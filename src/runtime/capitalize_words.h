#pragma once

#include <string>
#include <string_view>

/// "NORTH-EAST" becomes "North-East", or "North-east" without `everyWord`. Unchanged without `capitalize`.
std::string CapitalizeWords(std::string_view text, bool capitalize, bool everyWord);
