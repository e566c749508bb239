#include <gtest/gtest.h>

#include "runtime/capitalize_words.h"
#include "runtime/text_padding.h"

namespace {

TEST(TextPadding, FillsUpToTheWidthAndCutsNothing) {
    EXPECT_EQ(PadLeftWithZeros(4, "-5"), "-005");
    EXPECT_EQ(PadLeftWithZeros(2, "123"), "123");
    EXPECT_EQ(PadLeftWithZeros(3, ""), "000");
    EXPECT_EQ(PadLeft(3, "a", '*'), "**a");
    EXPECT_EQ(PadLeftWithBlanks(3, "a"), "  a");
    EXPECT_EQ(PadRightWithBlanks(3, "a"), "a  ");
    EXPECT_EQ(PadRightWithBlanks(3, "abcd"), "abcd");
}

TEST(CapitalizeWords, WordsBeginWithACapital) {
    const struct {
        std::string text;
        bool capitalize, everyWord;
        std::string result;
    } cases[] = {
        {"NORTH-EAST", true, true, "North-East"},  {"NORTH-EAST", true, false, "North-east"},
        {"NORTH-EAST", false, true, "NORTH-EAST"}, {"1ST ROW", true, false, "1st row"},
        {"1ST ROW", true, true, "1St Row"},        {"M\u00DCNCHEN", true, true, "M\u00DCnchen"},
    };
    for (const auto& c : cases) EXPECT_EQ(CapitalizeWords(c.text, c.capitalize, c.everyWord), c.result);
}

TEST(SplitWords, WordsBeginAtEachCapital) {
    EXPECT_EQ(SplitWords("SetFormatName"), "Set Format Name");
    EXPECT_EQ(SplitWords("ID"), "I D");
    EXPECT_EQ(SplitWords("words2Go_on"), "words2 Go_on");
}

}  // namespace
