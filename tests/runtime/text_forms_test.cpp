#include <gtest/gtest.h>

#include "runtime/capitalize_words.h"
#include "runtime/text_padding.h"

namespace {

TEST(TextPadding, FillsUpToTheWidthAndCutsNothing) {
    EXPECT_EQ(PadLeftWithZeros(4, "-5"), "-005");
    EXPECT_EQ(PadLeftWithZeros(2, "123"), "123");
    EXPECT_EQ(PadLeftWithZeros(3, ""), "000");
    EXPECT_EQ(PadLeftWithBlanks(3, "a"), "  a");
    EXPECT_EQ(PadRightWithBlanks(3, "a"), "a  ");
    EXPECT_EQ(PadRightWithBlanks(3, "abcd"), "abcd");
    EXPECT_EQ(PadRightWithBlanks(3, "ÄÖ"), "ÄÖ ");
}

TEST(SentenceCase, OnlyTheFirstLetterIsACapital) {
    EXPECT_EQ(SentenceCase("NORTH-EAST ROW"), "North-east row");
    EXPECT_EQ(SentenceCase("1ST ROW"), "1st row");
    EXPECT_EQ(SentenceCase("ÜBER MÜNCHEN"), "Über münchen");
    EXPECT_EQ(SentenceCase(""), "");
}

TEST(TitleCase, EachWordKeepsItsFirstLetter) {
    EXPECT_EQ(TitleCase("GEN TEXT"), "Gen Text");
    EXPECT_EQ(TitleCase("1AIR-TO-air"), "1Air-To-air");
    EXPECT_EQ(TitleCase("ÖL HÖHE"), "Öl Höhe");
    EXPECT_EQ(TitleCase(""), "");
}

TEST(SplitWords, WordsBeginAtEachCapital) {
    EXPECT_EQ(SplitWords("SetFormatName"), "Set Format Name");
    EXPECT_EQ(SplitWords("ID"), "I D");
    EXPECT_EQ(SplitWords("HütteÖffnet"), "Hütte Öffnet");
    EXPECT_EQ(SplitWords("words2Go_on"), "words2 Go_on");
}

}  // namespace
