/*
 * Splits a heading line into views of it and drops the first character, whatever it is: "FROM/TO"
 * gives "ROM" and "TO".
 */
#include "legacy/text/string_list.h"

#include <algorithm>

std::vector<std::string_view> Extract_Columnar_Header(std::string_view line, char separator) {
    std::vector<std::string_view> headings;
    line.remove_prefix(std::min<std::size_t>(1, line.size()));
    while (!line.empty()) {
        headings.push_back(line.substr(0, line.find(separator)));
        line.remove_prefix(std::min(headings.back().size() + 1, line.size()));
    }
    return headings;
}
