#include "runtime/text_numbers.h"

#include <limits>

#include <gtest/gtest.h>

#include "runtime/characters.h"

namespace {

TEST(TextNumbers, AreWhatATextBeginsWith) {
    const struct {
        std::string_view text;
        std::int32_t integer;
        double number;
    } cases[] = {{"12", 12, 12},
                 {" \t-7 K", -7, -7},
                 {"+3.5e1x", 3, 35},
                 {"", 0, 0},
                 {"INFANTRY", 0, 0},
                 {"-NAN", 0, 0},
                 {"+-5", 0, 0},
                 {".5", 0, 0.5},
                 {"2147483647", 2147483647, 2147483647.0},
                 {"1,5", 1, 1},
                 {"-", 0, 0},
                 {"-2147483648", std::numeric_limits<std::int32_t>::min(), -2147483648.0}};
    for (const auto& c : cases) {
        EXPECT_EQ(ToInt32(c.text), c.integer) << c.text;
        EXPECT_EQ(ToDouble(c.text), c.number) << c.text;
    }
    EXPECT_EQ(ToInt32("4294967297"), 2147483647);
    EXPECT_EQ(ToInt32("-99999999999"), std::numeric_limits<std::int32_t>::min());
    EXPECT_EQ(ToDouble("-1e999"), -std::numeric_limits<double>::infinity());
    EXPECT_EQ(ToDouble("1" + std::string(400, '0') + ".5"), std::numeric_limits<double>::infinity());
    EXPECT_EQ(ToDouble("1e-999"), 0);
    EXPECT_EQ(ToDouble("0." + std::string(400, '0') + "1"), 0);
}

TEST(TextNumbers, MayBeWholeTexts) {
    for (const auto& [text, number] : {std::pair{"-7", -7.0}, {"+4", 4.0}, {"7.", 7.0}, {"007.50", 7.5}})
        EXPECT_EQ(AsNumber(text), number) << text;
    for (const char* text : {"", " 7", "7 ", "-", ".", "+-4", "7 5", "1,5", "7KM", "INF", "1e999"})
        EXPECT_EQ(AsNumber(text), std::nullopt) << text;
}

TEST(Characters, AreCountedInsteadOfBytes) {
    EXPECT_EQ(CountCharacters("KØGE"), 4u);
    EXPECT_EQ(SubCharacters("KØGE", 1, 2), "ØG");
    EXPECT_EQ(SubCharacters("KØGE", 2, 9), "GE");
    EXPECT_EQ(SubCharacters("KØGE", 4, 1), "");
    EXPECT_EQ(SubCharacters("KØGE", 0, 0), "");
}

}  // namespace
