#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include <dunex/plain_types.h>

/// A character for each class in the mask.
std::string CharsOfMask(const CLASS_CHARACTERS_T& characters, std::uint32_t mask);

/// True when a field with this mask may hold the text. Control characters always pass.
bool TextFitsMask(const CLASS_DEFINITION_T& definition, std::uint32_t mask, std::string_view text,
                  bool allowEquivalents, bool allowMarkers);
