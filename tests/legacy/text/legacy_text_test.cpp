#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "legacy/text/legacy_text.h"
#include "legacy/text/string_list.h"
#include "runtime/log.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(StringList, FieldsAndLinesEndAtTheirSeparatorOrAtTheEnd) {
    const struct {
        std::string text, pieces;
    } cases[] = {{"", ""}, {"A//B", "(A)()(B)"}, {"A/B/", "(A)(B)"}, {"/", "()"}};
    for (const auto& c : cases) {
        std::string_view rest = c.text;
        std::string pieces;
        while (const auto field = Get_Next_Field(rest)) pieces += '(' + std::string(*field) + ')';
        EXPECT_EQ(pieces, c.pieces) << c.text;
    }
    EXPECT_THAT(Mtf_Create_String_List_From_String("A\n\nB/C\n"), ElementsAre("A", "", "B/C"));
    EXPECT_THAT(Mtf_Create_String_List_From_String(""), IsEmpty());
}

TEST(StringList, CountsTheEmptyLinesThatItPassesOver) {
    std::string_view rest = "\n\nA\nB\n\n";
    int emptyLines = 1;
    EXPECT_EQ(Mtf_Get_Next_Non_Empty_Line(rest, emptyLines), "A");
    EXPECT_EQ(emptyLines, 3);
    EXPECT_EQ(Mtf_Get_Next_Non_Empty_Line(rest, emptyLines), "B");
    EXPECT_EQ(Mtf_Get_Next_Non_Empty_Line(rest, emptyLines), std::nullopt);
    EXPECT_EQ(emptyLines, 4);
}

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
