#pragma once

#include <string>
#include <string_view>

// Texts filled up to a width; longer ones stay as they are.

std::string PadLeftWithZeros(std::size_t width, std::string_view text);  ///< a '-' stays in front
std::string PadLeftWithBlanks(std::size_t width, std::string_view text);
std::string PadRightWithBlanks(std::size_t width, std::string_view text);
