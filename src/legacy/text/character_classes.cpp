/*
 * Works with the character classes of a message class, in which each bit of a mask stands for one
 * class: it lists the letters of a mask and tests a text against it.
 */
#include "legacy/text/character_classes.h"

#include <algorithm>

namespace {

/// True for a character that separates or continues the parts of a message.
bool IsMarker(const CLASS_DEFINITION_T& definition, char c) {
    return c == definition.descriptor_marker || c == definition.field_marker ||
           std::string_view(definition.end_of_set_marker).find(c) != std::string_view::npos ||
           std::string_view(definition.set_continuation).find(c) != std::string_view::npos ||
           std::string_view(definition.free_text_continuation).find(c) != std::string_view::npos;
}

}  // namespace

std::string CharsOfMask(const CLASS_CHARACTERS_T& characters, std::uint32_t mask) {
    std::string letters;
    for (const char letter : characters.letters) {
        // The first letter belongs to the lowest bit, so mask 5 picks the first and the third. A
        // class whose letter is 0 is left out.
        if ((mask & 1) && letter) letters += letter;
        mask >>= 1;
    }
    return letters;
}

bool TextFitsMask(const CLASS_DEFINITION_T& definition, std::uint32_t mask, std::string_view text,
                  bool allowEquivalents, bool allowMarkers) {
    const CLASS_CHARACTERS_T& characters = definition.characters;
    const auto fits = [&](char c) {
        // Unsigned, so that bytes above 127 do not become negative indexes.
        const auto code = static_cast<unsigned char>(c);
        return (characters.masks[code] & mask) || c == definition.no_data_marker || code < ' ' ||
               (allowMarkers && IsMarker(definition, c)) ||
               (allowEquivalents && (characters.masks[characters.equivalents[code]] & mask));
    };
    // Only the part before a NUL is tested, so a marker that is 0 matches nothing. An empty text
    // fits.
    text = text.substr(0, text.find('\0'));
    return std::all_of(text.begin(), text.end(), fits);
}
