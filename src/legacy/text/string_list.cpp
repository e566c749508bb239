#include "legacy/text/string_list.h"

#include <algorithm>

namespace {

std::optional<std::string_view> CutOff(std::string_view& rest, char separator) {
    if (rest.empty()) return std::nullopt;
    const std::string_view piece = rest.substr(0, rest.find(separator));
    rest.remove_prefix(std::min(piece.size() + 1, rest.size()));
    return piece;
}

}  // namespace

std::optional<std::string_view> Get_Next_Field(std::string_view& rest) {
    return CutOff(rest, '/');
}

std::optional<std::string_view> Mtf_Get_Next_Line_From_String(std::string_view& rest) {
    return CutOff(rest, '\n');
}

std::optional<std::string_view> Mtf_Get_Next_Non_Empty_Line(std::string_view& rest, int& emptyLines) {
    for (; rest.starts_with('\n'); rest.remove_prefix(1)) ++emptyLines;
    return Mtf_Get_Next_Line_From_String(rest);
}

std::vector<std::string> Mtf_Create_String_List_From_String(std::string_view text) {
    std::vector<std::string> lines;
    while (const auto line = Mtf_Get_Next_Line_From_String(text)) lines.emplace_back(*line);
    return lines;
}

std::vector<std::string_view> Extract_Columnar_Header(std::string_view line) {
    std::vector<std::string_view> headings;
    line.remove_prefix(std::min<std::size_t>(1, line.size()));
    while (const auto heading = Get_Next_Field(line)) headings.push_back(*heading);
    return headings;
}
