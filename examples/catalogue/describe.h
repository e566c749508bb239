#pragma once

#include <string_view>

#include "legacy/catalogue/mission/records.h"

/// Short forms for what nearly every class of messages needs.
namespace Legacy::Mission {

/// Classes of characters, by which fields say what may stand in them. Those up to kSpecial are in every class
/// of messages, and together they are what free text may hold.
enum Characters : std::uint32_t {
    kLetters = 1,
    kDigits = 2,
    kBlank = 4,
    kSpecial = 8,
    kAny = 15,
    kThousands = 16,  ///< K and M behind a number, in forms
    kPrinted = 32,    ///< what a form may hold where it says nothing else
};

/// The classes up to kSpecial.
std::vector<CharacterClass> CommonCharacters();
/// Each of the characters, which are those of windows-1252, stands for itself.
CharacterClass Members(Characters bit, char letter, std::string_view characters);

/// The codes with these keys.
std::vector<FieldCode> Keys(std::int32_t first, std::int32_t last);

/// A field of one piece. Conditions compare it as 'I' whole number, 'F' decimal number or 'S' text.
Field Elemental(const char* id, const char* name, std::uint32_t shortest, std::uint32_t longest,
                std::uint32_t characters, char acnType, std::vector<FieldCode> codes = {});
/// A field of several pieces without anything between them, which its format names.
Field Composite(const char* id, const char* name, std::uint32_t shortest, std::uint32_t longest);
Field FreeText(const char* id, const char* name);
/// A field that a form describes by a template.
Field Templated(const char* id, const char* name, std::uint32_t shortest, std::uint32_t longest,
                const char* fieldTemplate);

/// Gives the class to all records that name none: most things belong to the class that they are described
/// with.
void SetClass(File& file, const std::string& className);

// Each describes a class of messages with all that belongs to it.
File Harbor();
File Coast();
File Forms();
File Buoys();

}  // namespace Legacy::Mission
