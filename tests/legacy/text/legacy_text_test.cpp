#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "legacy/text/legacy_text.h"

using namespace Legacy;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(StringList, ColumnHeadingsStandBehindTheFirstCharacter) {
    EXPECT_THAT(SplitColumnHeads("/FROM/TO  /", '/'), ElementsAre("FROM", "TO  "));
    EXPECT_THAT(SplitColumnHeads("", '/'), IsEmpty());
}

TEST(LegacyText, TrimmingKeepsTheFirstCharacterOfSomeBlankTexts) {
    for (const auto& [text, stripped] :
         {std::pair("", ""), {" A B \t", " A B"}, {"   ", ""}, {"\t  ", "\t"}}) {
        EXPECT_EQ(StripTrailingBlanks(text), stripped) << text;
    }
}

TEST(LegacyText, DeclAndEndatEndTheMessagesOfTheirClasses) {
    std::string accepted;
    for (const std::string setId : {"DECL", "ENDAT", "EXER"}) {
        for (const int classType : {1, 2, 4, 8, 16, 32, 64}) {
            if (EndsMessage(classType, setId)) accepted += setId + std::to_string(classType) + ' ';
        }
    }
    EXPECT_EQ(accepted, "DECL4 DECL32 ENDAT32 ");
}

TEST(CharacterClasses, AMaskNamesItsClasses) {
    CLASS_CHARACTERS_T characters{};
    characters.letters[0] = 'N';
    characters.letters[1] = 'A';
    characters.letters[31] = 'X';
    EXPECT_EQ(CharsOfMask(characters, 0), "");
    EXPECT_EQ(CharsOfMask(characters, 2), "A");
    EXPECT_EQ(CharsOfMask(characters, 0xFFFFFFFF), "NAX");
}

}  // namespace
