#include "zireru4/store/definition/regular_expression.h"

#include <random>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "runtime/characters.h"
#include "runtime/log_file.h"
#include "runtime/regex.h"

using namespace Zireru4;

namespace {

bool Matches(std::string_view value, std::string_view pattern) {
    const LogFile log;
    const bool matches = RegularExpression::Match(value, pattern);
    EXPECT_THAT(log.Reports(), testing::IsEmpty()) << pattern;
    return matches;
}

TEST(RegularExpression, ThePatternCoversTheWholeValue) {
    const struct {
        std::string pattern, value;
        bool matches;
    } cases[] = {
        {"[A-Z]+", "AB", true},
        {"[A-Z]+", "AB1", false},
        {"[A-Z]+", "1AB", false},
        {"A|BC", "A", true},
        {"A|BC", "BC", true},
        {"A|BC", "AX", false},
        {"A|BC", "XBC", false},
        {"-?[0-9]{1,2}\\.[0-9]", "-12.5", true},
        {"-?[0-9]{1,2}\\.[0-9]", "125", false},
        {"([A-Z0-9]{1,8} ?){1,10}", "THE PILOT BOARDS NORTH OF THE OLD PIER AT NOON", true},
        {"([A-Z]+ ?)+ TO ([A-Z]+ ?)+", "HIGH BOARDS TO NORTH WHEN EVENING", true},
        {"", "", true},
        {"", "A", false},
        // A letter is a character, whatever its bytes.
        {"[A-ZÄÖÜ][A-Z .\\-]{1,4}", "ÄNNE", true},
        {"[A-ZÄÖÜ]{2,4}", "ÄÖÜ", true},
        {"[A-ZÄÖÜ]{2,4}", "Ä", false},
        {"[A-ZÄÖÜ]{2,4}", "NÖ", true},
        {"[A-ZÄÖÜ]{2,4}", "Né", false},
        {"Ö?[A-Z]{2,9}", "AB", true},
        {"Ö?[A-Z]{2,9}", "ÖAB", true},
        {"Ö{2}|[À-Þ]X", "ÖÖ", true},
        {"Ö{2}|[À-Þ]X", "ØX", true},
        {"[^A-C]", "Ä", true},
        {"\\w.", "é€", true},
        {"([A-ZÖ]+ ?)+ TO ([A-ZÖ]+ ?)+", "HÖHE BOARDS TO NORTH WHEN EVENING", true},
        {"[ŁŽ]+", "ŁŽ", true},
        {"[ŁŽ]*", "", true},
        {"[A-Z🦊]{3}", "A🦊B", true},
        {"[^/]{2}", "🦊", false},
        {"[^/]", "\xC4", true},  // not UTF-8: one unknown character
    };
    for (const auto& c : cases)
        EXPECT_EQ(Matches(c.value, c.pattern), c.matches) << c.pattern << " " << c.value;
}

// Most patterns need no regular expression. Their own way has to be a shorter one, not another one.
TEST(RegularExpression, RunsOfCharactersAnswerLikeTheRegularExpression) {
    const std::string brackets[] = {
        "[A]",          "[A-C]",        "[^A-C]",      "[-AB]",   "[AB-]",  "[A\\-C]", "[\\]A]",
        "[\\\\A]",      "[]A]",         "[^]A]",       "[\\[A]",  "[A\\^]", "[\\d ]",  "[\\s\\w]",
        "[\\n\\t]",     "[[:alpha:]1]", "[\\x41]",     "[\\cAB]", "[\\c]]", "[A{2}]",  "[ A.*]",
        "[\xC3\x84 A]", "[A][B]",       "[A-C]|[0-9]", "[]",      "[B-A]",  "[AÄ]",    "Ä"};
    const std::string counts[] = {"",      "?",    "*",     "+",     "{2}",  "{0}",  "{1,3}",  "{2,}",
                                  "{0,1}", "{,2}", "{3,1}", "{ 2 }", "{2",   "+?",   "{1,2}+", "*B",
                                  "*A",    "?B?A", "{2}A",  "+\\.A", "\\-?", "+-?B", "B+B*A",  "\\<A"};
    std::vector<std::string> values = {"", "ABAB", "A{2}", "{ 2 }", "]]]", "\xC3\x84"};
    for (int code = 0; code < 256; ++code) {
        const char character = static_cast<char>(code);
        values.emplace_back(1, character);
        values.emplace_back(2, character);
        values.push_back({'A', character, 'A'});
        values.push_back({character, 'B'});
        values.push_back({'A', character, 'B', 'A'});
    }

    const LogFile log;
    std::size_t faultyPatterns = 0;
    for (const std::string& bracket : brackets) {
        for (const std::string& count : counts) {
            const std::string pattern = bracket + count;
            Regex expression;
            try {
                expression.assign(pattern);
            } catch (const boost::regex_error&) {
                EXPECT_TRUE(RegularExpression::Match("anything", pattern)) << pattern;
                ++faultyPatterns;
                continue;
            }
            const boost::u32regex ofCharacters = boost::make_u32regex(pattern);
            for (const std::string& value : values) {
                const bool isMatch =
                    IsAscii(pattern + value)
                        ? boost::regex_match(value, expression)
                        : boost::u32regex_match(icu::UnicodeString::fromUTF8(value), ofCharacters);
                ASSERT_EQ(RegularExpression::Match(value, pattern), isMatch)
                    << pattern << " \"" << value << '"';
            }
        }
    }
    EXPECT_EQ(log.Reports().size(), faultyPatterns);
}

TEST(RegularExpression, AFaultyPatternAcceptsEverythingAndIsReportedAtEveryUse) {
    const LogFile log;
    EXPECT_TRUE(RegularExpression::Match("A", "[A-Z"));
    EXPECT_TRUE(RegularExpression::Match("", "[A-Z"));
    EXPECT_TRUE(RegularExpression::Match("1", "[A-Z"));
    EXPECT_EQ(log.Reports(),
              std::vector<std::string>(3, "Invalid regular expression: [A-Z, All characters allowed"));
}

TEST(RegularExpression, AValueThatIsTooMuchForAPatternIsRefusedAndReportedWithTheReason) {
    for (const std::size_t length : {300, 3000}) {
        const LogFile log;
        const std::string value(length, 'A');
        EXPECT_FALSE(RegularExpression::Match(value, "((A|AA)+)+B"));
        const std::string begin = "Unable to match regular expression: '((A|AA)+)+B' with input string: '" +
                                  value.substr(0, 200) + "'. Reason: 'The complexity of matching";
        EXPECT_THAT(log.Reports(), testing::ElementsAre(
                                       testing::AllOf(testing::StartsWith(begin), testing::EndsWith("'."))));
    }
}

TEST(RegularExpression, FreeTextMayHoldOneLineAfterTheOtherButNoFieldMarkers) {
    const std::string pattern = R"((://)?([A-Z .\n\t:]+(/|://)?)*[A-Z .\n\t])";
    const struct {
        std::string value;
        bool isFreeText;
    } cases[] = {
        {"ONE.\nTWO", true}, {"SEE HTTP://HOST", true},
        {"A/B", true},       {"", true},
        {"A//B", false},     {"/A", false},
        {"A/", false},       {"AT:", false},
        {"AT: B", true},     {"a", false},
        {"A1", false},       {"://A", true},
    };
    for (const auto& c : cases) EXPECT_EQ(Matches(c.value, pattern), c.isFreeText) << c.value;

    std::string longText;
    for (int line = 0; line < 5000; ++line) longText += "A LINE OF TEXT WITH A SLASH/AND A COLON: HERE.\n";
    EXPECT_TRUE(Matches(longText, pattern));

    // With other characters at its end the pattern is an ordinary one: a colon may end the value.
    EXPECT_TRUE(Matches("AT:", R"((://)?([A-Z .\n\t:]+(/|://)?)*[A-Z :\n\t])"));
}

TEST(FreeText, MarkersOfFieldsAndSetsAreInvalid) {
    for (const std::string value : {"", "A", "A://B", "://B", "A:B", "A/B"})
        EXPECT_FALSE(IsInvalidFreeText(value)) << value;
    for (const std::string value : {"A//", "A//B", "/A", "A/", "/", ":///B", "A:// //B"})
        EXPECT_TRUE(IsInvalidFreeText(value)) << value;
}

}  // namespace
