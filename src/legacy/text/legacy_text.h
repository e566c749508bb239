#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/plain_types.h>

namespace Legacy {

// Small rules of legacy message processing that differ from what one would expect of them.

/// As the value that a field must or may have: the identifier of its message.
inline constexpr std::string_view kMessageIdWord = "MTF_ID";

/// Without white space at the end. Of a text of white space alone only a first character stays that is no
/// blank.
std::string_view StripTrailingBlanks(std::string_view text);

/// True for the sets that end a message of their class, whatever its definition says: "DECL" and "ENDAT".
bool EndsMessage(int classType, std::string_view setId);

/// The column headings of a line such as "/FROM/TO", as parts of it.
std::vector<std::string_view> SplitColumnHeads(std::string_view line, char separator);

/// A character for each class in the mask.
std::string CharsOfMask(const CLASS_CHARACTERS_T& characters, std::uint32_t mask);

/// By the kind of a field.
constexpr bool IsFreeTextField(char kind) {
    return kind == 'F' || kind == 'f' || kind == 'B';
}

/// By the type of a set: such sets hold lines of any form.
constexpr bool IsFreeTextSet(char type) {
    return type == 'F' || type == 'f' || type == 'O';
}

/// It may fill its member, which has no NUL behind it then.
std::string_view EndOfSetMarkerOf(const CLASS_DEFINITION_T& messageClass);

/// What stands between a descriptor and its value: a colon in classes that name no marker for it.
constexpr char BehindDescriptors(char descriptorMarker) {
    return descriptorMarker ? descriptorMarker : ':';
}

/// The text is nothing but this character; 0 stands for none.
constexpr bool IsOnly(char marker, std::string_view text) {
    return marker != 0 && text.size() == 1 && text.front() == marker;
}

}  // namespace Legacy
