#include "legacy/catalogue/language/range_check.h"

#include <gtest/gtest.h>

namespace Legacy {
namespace {

using enum RangeFinding;

struct Case {
    const char* range;
    const char* value;
    RangeFinding finding;
};

TEST(Ranges, JudgeValues) {
    for (const auto& [range, value, finding] :
         {Case{"ZZZ", "ZZZ", Legal},
          {"ZZZ", "ZZY", IllegalValue},
          {"", "ANY", Legal},
          {" % all of them\n", "ANY", Legal},
          // letters
          {"(A THROUGH Z)", "Q", Legal},
          {"(A THROUGH Z)", "a", CharacterOutOfRange},
          {"(AA THROUGH ZZ)", "A", DifferentLength},
          {"(A, C, THROUGH Y)", "E", Legal},
          {"(A, C, THROUGH Y)", "D", OutOfRange},
          {"(A, C THROUGH D)", "E", OutOfRange},
          {"(Z, Y THROUGH W)", "X", Legal},
          {"(Z, Y THROUGH W)", "V", OutOfRange},
          {"(AA, BC THROUGH ZZ)", "AA", SyntaxError},
          {"(AA THROUGH ZZ) (OMIT I, O)", "AI", OmittedCharacter},
          {"(AA THROUGH ZZ) (OMIT AO)", "OA", Legal},
          {"(AA THROUGH ZZ) (OMIT AO)", "AO", OmittedCharacter},
          {"(A, AB, THROUGH AZ)", "AQ", Legal},
          {"(A, AB, THROUGH AZ)", "A", Legal},
          {"(A, AB, THROUGH AZ)", "AA", CharacterOutOfRange},
          {"(A, AB, THROUGH AZ)", "BQ", CharacterOutOfRange},
          {"(A THROUGH ABC)", "AXYZ", DifferentLength},
          {"(B THROUGH ABC)", "B", SyntaxError},
          // numbers: leading zeros count
          {"(001 THROUGH 999)", "042", Legal},
          {"(001 THROUGH 999)", "42", NumberOutOfRange},
          {"(001 THROUGH 999)", "1000", NumberOutOfRange},
          {"(001 THROUGH 999)", "4X2", DifferentLength},
          {"(1 THROUGH 250)", "007", Legal},
          {"(1 THROUGH 250)", "0007", NumberOutOfRange},
          {"(1 THROUGH 9)", "X", NotANumber},
          {"(1 THROUGH 9)", "", DifferentLength},
          {"(1 THROUGH 9) (OMIT 5)", "5", OmittedCharacter},
          {"(-90 THROUGH 90) [0 TO 4 DECIMAL PLACES]", "-4.25", Legal},
          {"(-90 THROUGH 90)", "-91", NumberOutOfRange},
          {"(0.0 THROUGH 9.9) (1 DECIMAL PLACES)", "5.25", IllegalDecimalPlaces},
          {"(0.0 THROUGH 9.9)", "5.25", IllegalDecimalPlaces},
          {"(0 THROUGH 9) (1 OR 3 DECIMAL\nPLACE)", "5.123", Legal},
          {"(0 THROUGH 9) (1 OR 3 DECIMALPLACES)", "5.12", IllegalDecimalPlaces},
          // letters and numbers
          {"(A1 THROUGH C9)", "B5", Legal},
          {"(A1 THROUGH C9)", "D5", DifferentLength},
          {"(A1 THROUGH C9)", "BX", DifferentLength},
          {"(A1 THROUGH C9)", "B", DifferentLength},
          {"(A, A1, THROUGH A9)", "A", Legal},
          {"(A, A1, THROUGH A9)", "A7", Legal},
          {"(A, A3, THROUGH A9)", "A2", NumberOutOfRange},
          {"(A1 THROUGH 1A)", "A1", SyntaxError},
          {"(A THROUGH A9)", "A", SyntaxError},
          // texts that nobody can read
          {"A, B", "A", SyntaxError},
          {"abc", "abc", SyntaxError},
          {"(1 THROUGH 9) (1 XX 3 DECIMAL PLACES)", "1", SyntaxError},
          {"(1 THROUGH 9) (1.5 DECIMAL PLACES)", "1", SyntaxError},
          {"(1 THROUGH 9", "1", SyntaxError},
          {"(1, THROUGH 9)", "1", SyntaxError},
          {"(A..Z THROUGH B..Z)", "A", SyntaxError},
          {"(1 THROUGH 9) (", "1", SyntaxError},
          {"LITERAL AB", "AB", SyntaxError}}) {
        EXPECT_EQ(CheckRange(ParseRange(range), value, '.'), finding) << range << " against " << value;
    }
}

TEST(Ranges, HoldNumbersWithTheDecimalPointOfTheirClass) {
    const RangeSpecification range = ParseRange("(0.5 THROUGH 15.0) (1 DECIMAL PLACE)");
    EXPECT_EQ(CheckRange(range, "4,5", ','), RangeFinding::Legal);
    EXPECT_EQ(CheckRange(range, "15,5", ','), RangeFinding::NumberOutOfRange);
    EXPECT_NE(CheckRange(range, "4.5", ','), RangeFinding::Legal);
}

TEST(Ranges, AreNumericWhenBothBoundsAreNumbersAndNothingIsOmitted) {
    EXPECT_TRUE(ParseRange("(1 THROUGH 99)").IsNumeric());
    EXPECT_TRUE(ParseRange("(-1.5 THROUGH 99) (1 DECIMAL PLACE)").IsNumeric());
    for (const char* text : {"(1 THROUGH 99) (OMIT 5)", "(A1 THROUGH A9)", "7", ""})
        EXPECT_FALSE(ParseRange(text).IsNumeric()) << text;
}

}  // namespace
}  // namespace Legacy
