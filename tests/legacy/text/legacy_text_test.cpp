#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "legacy/text/legacy_text.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(StringList, ColumnHeadingsStandBehindTheFirstCharacter) {
    EXPECT_THAT(Extract_Columnar_Header("/FROM/TO  /"), ElementsAre("FROM", "TO  "));
    EXPECT_THAT(Extract_Columnar_Header(""), IsEmpty());
}

TEST(LegacyText, TrimmingKeepsTheFirstCharacterOfSomeBlankTexts) {
    const struct {
        std::string text, backStriped, withoutBlanks;
    } cases[] = {{"", "", ""}, {" A B \t", " A B", " A B"}, {"   ", " ", ""}, {"\t  ", "\t", "\t"}};
    for (const auto& c : cases) {
        EXPECT_EQ(Mtf_Get_Back_Striped_String(c.text), c.backStriped) << c.text;
        EXPECT_EQ(Mtf_Strip_Trailing_Blanks(c.text), c.withoutBlanks) << c.text;
    }
}

TEST(LegacyText, DeclAndEndatEndTheMessagesOfTheirClasses) {
    std::string accepted;
    for (const std::string setId : {"DECL", "ENDAT", "EXER"}) {
        for (const int classType : {1, 2, 4, 8, 16, 32, 64}) {
            if (Mtf_Is_Decl_Or_Endat_Set(classType, setId))
                accepted += setId + std::to_string(classType) + ' ';
        }
    }
    EXPECT_EQ(accepted, "DECL4 DECL32 ENDAT32 ");
}

}  // namespace
