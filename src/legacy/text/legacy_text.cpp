/*
 * Holds small text rules for blanks, closing sets, column headings, class letters and set markers.
 * The views returned point into the caller's data and must not outlive it.
 */
#include "legacy/text/legacy_text.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "api/plain/class_type.h"
#include "runtime/ascii.h"

namespace Legacy {

// The loop spares the last character: "\t " ends as "\t", while two blanks end as " " and then as
// an empty text.
std::string_view StripTrailingBlanks(std::string_view text) {
    while (text.size() > 1 && Ascii::IsSpace(text.back())) text.remove_suffix(1);
    return text == " " ? std::string_view() : text;
}

bool EndsMessage(int classType, std::string_view setId) {
    return (setId == "DECL" && (classType == kUsmtf || classType == kOthGold)) ||
           (setId == "ENDAT" && classType == kOthGold);
}

std::vector<std::string_view> SplitColumnHeads(std::string_view line, char separator) {
    std::vector<std::string_view> headings;
    if (line.starts_with(separator)) line.remove_prefix(1);
    while (!line.empty()) {
        headings.push_back(line.substr(0, line.find(separator)));
        // The bound matters for the last heading, which has no separator behind it. "A//B" gives
        // an empty heading in the middle, "A/" none at the end.
        line.remove_prefix(std::min(headings.back().size() + 1, line.size()));
    }
    return headings;
}

std::string CharsOfMask(const CLASS_CHARACTERS_T& characters, std::uint32_t mask) {
    std::string letters;
    for (const char letter : characters.letters) {
        if ((mask & 1) && letter) letters += letter;
        mask >>= 1;
    }
    return letters;
}

std::string_view EndOfSetMarkerOf(const CLASS_DEFINITION_T& messageClass) {
    const char(&marker)[3] = messageClass.end_of_set_marker;
    return {marker, strnlen(marker, std::size(marker))};
}

}  // namespace Legacy
