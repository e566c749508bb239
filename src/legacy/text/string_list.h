#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Texts cut into lines and fields. The functions that take `rest` cut off the next piece with the separator
// behind it; at the end of the text there is none.

/// The text up to the next '/'.
std::optional<std::string_view> Get_Next_Field(std::string_view& rest);

/// The text up to the next line feed.
std::optional<std::string_view> Mtf_Get_Next_Line_From_String(std::string_view& rest);

/// Passes over empty lines, and adds their number to `emptyLines`.
std::optional<std::string_view> Mtf_Get_Next_Non_Empty_Line(std::string_view& rest, int& emptyLines);

/// All lines of a text. A line feed at its end begins no further line.
std::vector<std::string> Mtf_Create_String_List_From_String(std::string_view text);

/// The column headings of a line such as "/FROM/TO", as parts of it.
std::vector<std::string_view> Extract_Columnar_Header(std::string_view line);
