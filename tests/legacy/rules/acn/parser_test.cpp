/*
 * Parses rule texts with ParseAcnRules and compares what Text() prints with the expected form.
 * Printing is the window into the parsed tree: where parentheses appear or vanish shows how the
 * operands were grouped. The first test takes well-formed rules, the others wrong or very deep
 * ones. What the parser logs is checked through a LogFile, or silenced by Log_Suspend where a test
 * does not look at it.
 */
#include "legacy/rules/acn/parser.h"

#include <gmock/gmock.h>

#include "runtime/log_file.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace Legacy {
namespace {

// Needs no separator, because the text of a rule ends in its own semicolon. A rule given up for a
// syntax error prints as a lone semicolon, so a wrong one between two good ones gives
// "true;;false;".
std::string Printed(const std::vector<AcnRule>& rules) {
    std::string text;
    for (const AcnRule& rule : rules) text += rule.Text();
    return text;
}

TEST(AcnParser, WritesRulesBackWithTheParenthesesThatTheyNeed) {
    const struct {
        // Both go without the final semicolon, which the loop adds. Operators of equal rank group
        // from the left: "true or false and true" becomes (true or false) and true, and the
        // parentheses are printed because the two operators differ.
        std::string_view rule, printed;
    } cases[] = {
        // Precedence: "and", "or" and "xor" are equal, "matches" is the tightest.
        {"true or false and true", "(true or false) and true"},
        {"true or (false and true)", "true or (false and true)"},
        {"true and false and true", "true and false and true"},
        {"true xor (false xor true)", "true xor (false xor true)"},
        {"not 1 = 2 and true", "not 1 = 2 and true"},
        {"(not 1) = 2", "(not 1) = 2"},
        {"not (true and false)", "not (true and false)"},
        {"1 + 2 * 3 - -4", "1 + 2 * 3 - -4"},
        {"(1 + 2) * 3", "(1 + 2) * 3"},
        {"-(1 + 2) * 3 remainder 4/5", "-(1 + 2) * 3 remainder 4 / 5"},
        {"+1 + + 2", "1 + 2"},
        {"1 - (2 - 3)", "1 - (2 - 3)"},
        {"1 - 2 - 3", "1 - 2 - 3"},
        {"8 / (4 * 2)", "8 / (4 * 2)"},
        {"size of A ++ B matches P(1)", "size of A ++ B matches P(1)"},
        {"(A ++ B) matches P", "(A ++ B) matches P"},
        {"size of (A ++ B) /= 4", "size of (A ++ B) /= 4"},
        {"true and when A = 1 : B = 2 or C = 3", "true and (when A = 1 : B = 2 or C = 3)"},
        // Numbers, texts, and blanks in keywords
        {"12 K + 2M", "12000 + 2000000"},
        {"5. + 1.5\nK", "5.000000 + 1500.000000"},
        {"A = \"a;b\nc\" ++ \"\"", "A = \"a;b\nc\" ++ \"\""},
        {"Aispresent", "A is present"},
        {"FALSE=TRUE", "false = true"},
        // Every construct
        {"if A is\n absent then #US4 SHIP is present else #US4 SHIP.#SF3 PORT[1+A] is unknown",
         "if A is absent then SHIP is present else SHIP.PORT[(1 + A)] is unknown"},
        {"repetitions of #US4 ^.#SF2 X_1 field group > 2", "repetitions of ^.X_1 field group > 2"},
        {"#US4 SHIP field group is absent", "SHIP field group is absent"},
        {"A.#SF3 PORT is #UA5 FEET xor A is symbol", "A.PORT is FEET xor A is symbol"},
        {"convert A + 1 to float", "convert (A + 1) to float"},
        {"extract(A, 1+1, 3) >= \"B\"", "extract (A,(1 + 1),3) >= \"B\""},
        {"for none #US4 SHIP field group indexed by I : I <= 3",
         "for none SHIP field group indexed by I : I <= 3"},
        {"with value of 1 + 2 named N : with N named M : M < N",
         "with value of 1 + 2 named N : with N named M : M < N"},
        {"select A from case #UA1 AA, #UA2 BB as W : W = 1 case nodata : true caseabsent : false others : B",
         "select A from case AA, BB as W : W = 1 case nodata : true case absent : false others : B"},
        {"select A from case #UA1 AA : true end and false", "(select A from case AA : true end) and false"},
    };
    LogFile log;
    for (const auto& c : cases)
        EXPECT_EQ(Printed(ParseAcnRules(std::string(c.rule) + ';', "M")), std::string(c.printed) + ';');
    EXPECT_THAT(log.Messages(), IsEmpty());
}

TEST(AcnParser, KeepsTheNumbersOfRulesBehindAWrongOne) {
    const struct {
        // A semicolon in quotes ends no rule, not even behind a mistake: 1 ! ";" ; A; holds two
        // rules. An unclosed quote swallows the rest of the text, and what follows the last
        // semicolon is no rule, so neither adds to the result.
        std::string_view text, result;
    } cases[] = {
        {"A is present;;", "A is present;;"},
        {"true; 1 ! 2 ; false;", "true;;false;"},
        {"A = ; \"x;\" = A;", ";\"x;\" = A;"},
        {"1 ! \";\" ; A;", ";A;"},
        {"true; false", "true;"},
        {"true; A = \"x; false;", "true;"},
        {"", ""},
        {" \n", ""},
        {"A;\r\nB;", "A;B;"},
        {"elsewhere;", ";"},
        {"#XF12 NAME = 1; #SX12 NAME = 1; #F12 NAME = 1;", ";;;"},
        {"#US4 LABEL_WITH_FAR_TOO_MANY_LETTERS is present;", ";"},
        {"A field group = 1;", ";"},
        {"select A from others : true;", ";"},
        {"A matches[B];", ";"},
        {"A.B is present;", ";"},
        {"((true);", ";"},
    };
    Log_Suspend();
    for (const auto& c : cases) EXPECT_EQ(Printed(ParseAcnRules(c.text, "M")), c.result) << c.text;
}

TEST(AcnParser, NamesMessageAndRuleInTheLog) {
    LogFile log;
    // Rules count from 1, wrong ones included. The second and third log their special reason and
    // then the general syntax error, while "1 = 2" is false but well formed and logs nothing.
    ParseAcnRules("true; SHIP is present; #US4 SHIP is #SF5 FEET; 1 = 2; 1 =; \" 2 = 2;", "ARRIVAL");
    std::vector<std::string> texts;
    // Drops what the log puts before "In ". Without these letters find returns npos and substr
    // throws, which fails the test.
    for (const std::string& line : log.Messages()) texts.push_back(line.substr(line.find("In ")));
    EXPECT_THAT(
        texts,
        ElementsAre("In ARRIVAL rule 2: Message References and not labels shall be used on in ZOLT/MFS",
                    "In ARRIVAL rule 2: Syntax error",
                    "In ARRIVAL rule 3: The alternative reference  does not reference an alternative",
                    "In ARRIVAL rule 3: Syntax error", "In ARRIVAL rule 5: Syntax error",
                    "In ARRIVAL rule 6: Syntax error"));
}

TEST(AcnParser, GivesUpARuleThatIsNestedTooDeeply) {
    const auto repeat = [](std::string_view text, int count) {
        std::string result;
        while (count-- > 0) result += text;
        return result;
    };
    Log_Suspend();
    // Repeating a piece nests deeper even without parentheses: in "1 and 1 and 1" the first "and"
    // is the left operand of the second.
    for (const std::string_view piece :
         {"(", "not ", "-", "1 and ", "when 1 : ", "1 ++ ", "A[", "select A from case nodata : "}) {
        // The rule in front survives. The deep one leaves no lone semicolon, unlike a rule with a
        // syntax error.
        const std::vector<AcnRule> result = ParseAcnRules("true;" + repeat(piece, 100'000) + "1;", "M");
        EXPECT_EQ(Printed(result), "true;") << piece;
    }
    // 900 links stay within the depth allowed, and the number of rules does not count towards it.
    EXPECT_EQ(ParseAcnRules(repeat("1 and ", 900) + "1;", "M").size(), 1u);
    EXPECT_EQ(ParseAcnRules(repeat("1;", 100'000), "M").size(), 100'000u);
}

}  // namespace
}  // namespace Legacy
