#include "legacy/text/character_classes.h"

#include <gtest/gtest.h>

#include "runtime/text_codec.h"

namespace {

/// Class 0 has the digits, class 1 the capitals, which stand for the small letters; '-' means no data.
CLASS_DEFINITION_T SampleClass() {
    CLASS_DEFINITION_T definition{};
    definition.field_marker = '/';
    definition.no_data_marker = '-';
    definition.descriptor_marker = ':';
    CopyText(definition.end_of_set_marker, "#");
    CopyText(definition.set_continuation, "+");
    CopyText(definition.free_text_continuation, "*");
    CLASS_CHARACTERS_T& characters = definition.characters;
    for (int c = '0'; c <= '9'; ++c) characters.masks[c] = 1;
    for (int c = 'A'; c <= 'Z'; ++c) {
        characters.masks[c] = 2;
        characters.equivalents[c - 'A' + 'a'] = static_cast<unsigned char>(c);
    }
    characters.letters[0] = 'N';
    characters.letters[1] = 'A';
    characters.letters[31] = 'X';
    return definition;
}

TEST(CharacterClasses, AMaskNamesItsClasses) {
    const CLASS_DEFINITION_T definition = SampleClass();
    EXPECT_EQ(CharsOfMask(definition.characters, 0), "");
    EXPECT_EQ(CharsOfMask(definition.characters, 2), "A");
    EXPECT_EQ(CharsOfMask(definition.characters, 0xFFFFFFFF), "NAX");
}

TEST(CharacterClasses, ATextFitsWhenEachCharacterDoes) {
    const CLASS_DEFINITION_T definition = SampleClass();
    const struct {
        std::string text;
        std::uint32_t mask;
        bool fits, withEquivalents, withMarkers;
    } cases[] = {
        {"", 0, true, true, true},
        {"12", 1, true, true, true},
        {"1A", 1, false, false, false},
        {"1A", 3, true, true, true},
        {"a", 2, false, true, false},
        {"-\n", 1, true, true, true},
        {":/#+*", 1, false, false, true},
        {"\xFF", 3, false, false, false},
        {std::string("1\0a", 3), 1, true, true, true},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(TextFitsMask(definition, c.mask, c.text, false, false), c.fits) << c.text;
        EXPECT_EQ(TextFitsMask(definition, c.mask, c.text, true, false), c.withEquivalents) << c.text;
        EXPECT_EQ(TextFitsMask(definition, c.mask, c.text, false, true), c.withMarkers) << c.text;
    }
}

}  // namespace
