#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include <dunex/plain_types.h>

/// Tables of characters in legacy catalogues go by the codes of windows-1252, texts are UTF-8.
namespace Legacy {

/// A character of a text.
struct Character {
    std::string_view text;  ///< its bytes
    /// In windows-1252; 0 when that lacks the character, as for a byte that is no UTF-8.
    unsigned char code = 0;
};

/// The first character of a text that is not empty.
Character FirstCharacter(std::string_view text);

/// The characters from code 32 on that a field with this mask may hold, in the order of their codes.
std::string LegalCharacters(const CLASS_DEFINITION_T& messageClass, std::uint32_t mask, bool withMarkers);

}  // namespace Legacy
