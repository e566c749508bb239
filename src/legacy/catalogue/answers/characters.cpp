#include "legacy/catalogue/answers/characters.h"

#include <algorithm>
#include <iterator>

#include <unicode/utf8.h>

#include "legacy/text/legacy_text.h"

namespace Legacy {
namespace {

/// What the codes from 128 to 159 stand for; all others are those of Unicode.
constexpr char32_t kSpecial[] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                 0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                 0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

unsigned char CodeOf(char32_t character) {
    if (character < 0x80 || (character >= 0xA0 && character <= 0xFF))
        return static_cast<unsigned char>(character);
    const auto found = std::find(std::begin(kSpecial), std::end(kSpecial), character);
    return found == std::end(kSpecial) ? 0
                                       : static_cast<unsigned char>(0x80 + (found - std::begin(kSpecial)));
}

void AppendUtf8(std::string& text, char32_t character) {
    char bytes[U8_MAX_LENGTH];
    std::size_t length = 0;
    U8_APPEND_UNSAFE(bytes, length, character);
    text.append(bytes, length);
}

/// True for a character that separates or continues the parts of a message.
bool IsMarker(const CLASS_DEFINITION_T& messageClass, char c) {
    const auto isIn = [c](std::string_view marker) { return marker.find(c) != marker.npos; };
    return c == messageClass.descriptor_marker || c == messageClass.field_marker ||
           isIn(EndOfSetMarkerOf(messageClass)) || isIn(messageClass.set_continuation) ||
           isIn(messageClass.free_text_continuation);
}

}  // namespace

Character FirstCharacterOfSeveralBytes(std::string_view text) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    std::size_t length = 0;
    UChar32 character = 0;
    U8_NEXT(bytes, length, text.size(), character);
    if (character < 0) return {text.substr(0, 1)};
    return {text.substr(0, length), CodeOf(static_cast<char32_t>(character))};
}

std::string LegalCharacters(const CLASS_DEFINITION_T& messageClass, std::uint32_t mask, bool withMarkers) {
    std::string characters;
    for (unsigned code = 32; code < 256; ++code) {
        const char byte = static_cast<char>(code);
        const bool isLegal = (messageClass.characters.masks[code] & mask) ||
                             byte == messageClass.no_data_marker ||
                             (withMarkers && IsMarker(messageClass, byte));
        if (!isLegal) continue;
        AppendUtf8(characters, code >= 0x80 && code < 0xA0 ? kSpecial[code - 0x80] : char32_t{code});
    }
    return characters;
}

}  // namespace Legacy
