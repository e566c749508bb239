#pragma once

#include <string_view>
#include <vector>

/// The column headings of a line such as "/FROM/TO", as parts of it.
std::vector<std::string_view> Extract_Columnar_Header(std::string_view line, char separator = '/');
