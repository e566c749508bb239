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

Character FirstCharacterOfSeveralBytes(std::string_view text);

/// The first character of a text that is not empty.
inline Character FirstCharacter(std::string_view text) {
    const auto byte = static_cast<unsigned char>(text.front());
    return byte < 0x80 ? Character{text.substr(0, 1), byte} : FirstCharacterOfSeveralBytes(text);
}

/// The characters from code 32 on that a field with this mask may hold, in the order of their codes.
std::string LegalCharacters(const CLASS_DEFINITION_T& messageClass, std::uint32_t mask, bool withMarkers);

}  // namespace Legacy
