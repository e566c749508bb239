#pragma once

#include <string>
#include <string_view>

/// A text that line ends have cut. Of the blanks around one a single blank stays; where there is none,
/// `lineEnd` stands in its place.
std::string JoinLines(std::string_view text, std::string_view lineEnd = {});
