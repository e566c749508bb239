#include "legacy/catalogue/language/range_check.h"

#include <gtest/gtest.h>

namespace Legacy {
namespace {

struct Case {
    const char* range;
    const char* value;
    int finding;
};

TEST(Ranges, JudgeValues) {
    for (const auto& [range, value, finding] : {Case{"ZZZ", "ZZZ", 0},
                                                {"ZZZ", "ZZY", 1},
                                                {"", "ANY", 0},
                                                {" % all of them\n", "ANY", 0},
                                                // letters
                                                {"(A THROUGH Z)", "Q", 0},
                                                {"(A THROUGH Z)", "a", 7},
                                                {"(AA THROUGH ZZ)", "A", 4},
                                                {"(A, C, THROUGH Y)", "E", 0},
                                                {"(A, C, THROUGH Y)", "D", 8},
                                                {"(A, C THROUGH D)", "E", 8},
                                                {"(Z, Y THROUGH W)", "X", 0},
                                                {"(Z, Y THROUGH W)", "V", 8},
                                                {"(AA, BC THROUGH ZZ)", "AA", 13},
                                                {"(AA THROUGH ZZ) (OMIT I, O)", "AI", 6},
                                                {"(AA THROUGH ZZ) (OMIT AO)", "OA", 0},
                                                {"(AA THROUGH ZZ) (OMIT AO)", "AO", 6},
                                                {"(A, AB, THROUGH AZ)", "AQ", 0},
                                                {"(A, AB, THROUGH AZ)", "A", 0},
                                                {"(A, AB, THROUGH AZ)", "AA", 7},
                                                {"(A, AB, THROUGH AZ)", "BQ", 7},
                                                {"(A THROUGH ABC)", "AXYZ", 4},
                                                {"(B THROUGH ABC)", "B", 13},
                                                // numbers: leading zeros count
                                                {"(001 THROUGH 999)", "042", 0},
                                                {"(001 THROUGH 999)", "42", 11},
                                                {"(001 THROUGH 999)", "1000", 11},
                                                {"(001 THROUGH 999)", "4X2", 4},
                                                {"(1 THROUGH 250)", "007", 0},
                                                {"(1 THROUGH 250)", "0007", 11},
                                                {"(1 THROUGH 9)", "X", 10},
                                                {"(1 THROUGH 9)", "", 4},
                                                {"(1 THROUGH 9) (OMIT 5)", "5", 6},
                                                {"(-90 THROUGH 90) [0 TO 4 DECIMAL PLACES]", "-4.25", 0},
                                                {"(-90 THROUGH 90)", "-91", 11},
                                                {"(0.0 THROUGH 9.9) (1 DECIMAL PLACES)", "5.25", 12},
                                                {"(0.0 THROUGH 9.9)", "5.25", 12},
                                                {"(0 THROUGH 9) (1 OR 3 DECIMAL\nPLACE)", "5.123", 0},
                                                {"(0 THROUGH 9) (1 OR 3 DECIMALPLACES)", "5.12", 12},
                                                // letters and numbers
                                                {"(A1 THROUGH C9)", "B5", 0},
                                                {"(A1 THROUGH C9)", "D5", 4},
                                                {"(A1 THROUGH C9)", "BX", 4},
                                                {"(A1 THROUGH C9)", "B", 4},
                                                {"(A, A1, THROUGH A9)", "A", 0},
                                                {"(A, A1, THROUGH A9)", "A7", 0},
                                                {"(A, A3, THROUGH A9)", "A2", 11},
                                                {"(A1 THROUGH 1A)", "A1", 13},
                                                {"(A THROUGH A9)", "A", 13},
                                                // texts that nobody can read
                                                {"A, B", "A", 13},
                                                {"abc", "abc", 13},
                                                {"(1 THROUGH 9) (1 XX 3 DECIMAL PLACES)", "1", 13},
                                                {"(1 THROUGH 9) (1.5 DECIMAL PLACES)", "1", 13},
                                                {"(1 THROUGH 9", "1", 13},
                                                {"(1, THROUGH 9)", "1", 13},
                                                {"(A..Z THROUGH B..Z)", "A", 13},
                                                {"(1 THROUGH 9) (", "1", 13},
                                                {"LITERAL AB", "AB", 13}}) {
        EXPECT_EQ(static_cast<int>(CheckRange(ParseRange(range), value, '.').finding), finding)
            << range << " against " << value;
    }
}

TEST(Ranges, SayWhatIsWrongWithAValue) {
    EXPECT_EQ(CheckRange(ParseRange("(A1A THROUGH Z9Z)"), "B5b", '.').Text(),
              "Character at position 3 out of range");
    EXPECT_EQ(CheckRange(ParseRange("(AA THROUGH ZZ) (OMIT I)"), "AI", '.').Text(),
              "Omitted character <I> used");
}

TEST(Ranges, AreNumericWhenBothBoundsAreNumbersAndNothingIsOmitted) {
    EXPECT_TRUE(ParseRange("(1 THROUGH 99)").IsNumeric());
    EXPECT_TRUE(ParseRange("(-1.5 THROUGH 99) (1 DECIMAL PLACE)").IsNumeric());
    for (const char* text : {"(1 THROUGH 99) (OMIT 5)", "(A1 THROUGH A9)", "7", ""})
        EXPECT_FALSE(ParseRange(text).IsNumeric()) << text;
}

}  // namespace
}  // namespace Legacy
