#include "legacy/rules/sn/parser.h"

#include <gmock/gmock.h>

#include "legacy/rules/sn/rule_text.h"
#include "runtime/log_file.h"

namespace Legacy {
namespace {

using testing::HasSubstr;

class SnParser : public testing::Test {
protected:
    LogFile log_;
};

std::string Written(const std::vector<SnRule>& rules) {
    std::string text;
    for (const SnRule& rule : rules) text += WriteSnRule(rule) + '\n';
    return text;
}

TEST_F(SnParser, ReadsAllForms) {
    const struct {
        const char* rule;
        const char* written;
    } cases[] = {
        {"(5)P", "(5) P "},
        {"(5)F2,L P", "(5)F2,L P "},
        {"(5)F2 Q ([4]@)", "(5)F2 Q ([4] @ ) "},
        {"(3 S)(4)F1,T = [6]F1 / \"ABC\"", "(3S)(4)F1,T = [6]F1 / \"ABC\" "},
        {"(3I),P(4S)M ([4]!@)", "(3I),P(4S) Q ([4] !@ ) "},
        {"(7)QP ([2]F3 @= 2)", "(7) QP ([2]F3 @= 2 ) "},
        {"(1)F2 = FF12-3 / R+2 & R-1 / R", "(1)F2 = FF12-3 / R2 & R-1 / R "},
        {"(1)FG,T F2,0 ?< 5", "(1)FG,TF2,0 ?< 5 "},
        {"(2)M (([4]@)&([5]F1 = *\"AB\")/(FG F3,A!=[5],10))",
         "(2) Q (([4] @ ) & ([5]F1 = *\"AB\" ) / (FGF3,A != [5],10 ) ) "},
        {"(2)M ((([4]@)/([5]@))&(\"X\"A F2))", "(2) Q ((([4] @ ) / ([5] @ ) ) & (\"X\" A F2 ) ) "},
        {"(1)F1 = \"A\nB\" ", "(1)F1 = \"A\nB\" "},
        {"(1)F2 < 3000000000", "(1)F2 < 3000000000 "},
    };
    for (const auto& c : cases) {
        const std::vector<SnRule> read = ParseSnRules(std::string(c.rule) + '\n', "M");
        EXPECT_EQ(Written(read), std::string(c.written) + '\n');
        EXPECT_EQ(ParseWrittenRule(c.written), read) << c.written;
    }
    EXPECT_TRUE(log_.Messages().empty());
}

TEST_F(SnParser, CountsARuleWhenAllOfItCanBeRead) {
    const struct {
        const char* text;
        const char* written;
        std::vector<int> faulty;  ///< the numbers that the log names
    } cases[] = {
        {"", "", {}},
        {"\n \n% nothing\n\n", "", {}},
        {"(5)P", "(5) P \n", {}},
        {"(5)P when ([4]@)\n(6)P [4]@\n(7)M ([4]@) & ([3]@)\n(8)P\n", "(8) P \n", {1, 2, 3}},
        {"(5)P;\n(6)P.\n(7)P,\n(8)M, ([4]@))\n(9),F1 P", "(5) P \n(6) P \n(7) P \n(8) Q ([4] @ ) \n", {5}},
        {"(5)P\r\n(6)P\r\n", "(5) P \n(6) P \n", {}},
        {"(5)P % why\n(6)P % (7)P \"\n(8)F1 = \"A\" %", "(5) P \n(6) P \n(8)F1 = \"A\" \n", {}},
        {"(5)M % why\n([3]@)\n(6)M\n(([3]@) % or\n / ([4]@)\n)\n",
         "(5) Q ([3] @ ) \n(6) Q (([3] @ ) / ([4] @ ) ) \n",
         {}},
        {"(3)F2 M % only when it says Y\n(F1 = \"Y\")\n(3)F2 = 1 % or\n / 2\n",
         "(3)F2 Q (F1 = \"Y\" ) \n(3)F2 = 1 / 2 \n",
         {}},
        {"(3)F2 M\n(\nF1 = \"Y\"\n)\n(4)P\n", "(3)F2 Q (F1 = \"Y\" ) \n(4) P \n", {}},
        {"(5)M (\n[4]@)\n(6)M\n(\n(FG F3 @)\n/\n(*\"A\" = F1)\n)\n",
         "(5) Q ([4] @ ) \n(6) Q ((FGF3 @ ) / (*\"A\" = F1 ) ) \n",
         {}},
        {"(2)M\n((3)P\n(FOR SHIPS)\n/\n(4)P\n", "(2) Q \n(4) P \n", {2, 3, 4}},
        {"(5)P\n(only ships)\n// and boats\n(6)P", "(5) P \n(6) P \n", {2, 3}},
        {"(5)P\n(R1) SHIPS\n/ R is room\n(6)P\n(R) SHIPS\n(7)P\n(R = ROOM)",
         "(5) P \n(6) P \n(7) P \n",
         {2, 3, 5, 7}},
        {"(5)F1 ?< 9\n/ R\n/ R-1\nSHIPS\n(6)P", "(5)F1 ?< 9 / R / R-1 \n(6) P \n", {2}},
        {"(3)F2 M\n[4]F2 M\n(4)F1 = \"A\"\n// 2 SHIPS\n(5)P\n//////////\n(6)P\n",
         "(3)F2 Q \n(4)F1 = \"A\" \n(5) P \n(6) P \n",
         {2, 4, 6}},
        {"(3)P\n// 5\" GUNS\n(4)F1 = \"A\"\n", "(3) P \n(4)F1 = \"A\" \n", {2}},
        {"(3)F2 = 1 /\n2\n/ R-1\n(4)F1 = % the same as\n[3]F1\n",
         "(3)F2 = 1 / 2 / R-1 \n(4)F1 = [3]F1 \n",
         {}},
        {"(5\n(6)P ([7]@\n\n% why\n(8)M([3])\n(9)P\n(10)MPQ ([3]@)\n", "(9) P \n", {1, 2, 3, 5}},
        {"(5)F1,05 P\n(6)P\n(7)F1 = \"\t\"\n(8)F1 = 1.5\n", "(6) P \n", {1, 3, 4}},
    };
    for (const auto& c : cases) {
        const std::size_t before = log_.Messages().size();
        EXPECT_EQ(Written(ParseSnRules(c.text, "AIRTASK")), c.written) << c.text;
        const std::vector<std::string> logged = log_.Messages();
        ASSERT_EQ(logged.size() - before, c.faulty.size()) << c.text;
        for (std::size_t i = 0; i < c.faulty.size(); ++i) {
            EXPECT_THAT(logged[before + i], HasSubstr("rule no " + std::to_string(c.faulty[i]) +
                                                      " for message AIRTASK contained syntax error"));
        }
    }
}

TEST_F(SnParser, SurvivesHostileTexts) {
    const std::string many(100'000, '(');
    EXPECT_EQ(ParseSnRules("(1)P\n(2)M " + many + "\n(3)P\n", "M").size(), 2u);
    for (const char* piece : {"\"", "*", "%", "*\"", ",", "(1)Z ", "(%\n"}) {
        std::string text;
        for (int i = 0; i < 100'000; ++i) text += piece;
        EXPECT_EQ(ParseSnRules("(1)P\n" + text, "M").size(), 1u) << piece;
    }
    std::string deep = "[1]@";
    for (int i = 0; i < 999; ++i) deep = '(' + deep + ')';
    const std::vector<SnRule> read = ParseSnRules("(1)P (" + deep + ")\n", "M");
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(ParseWrittenRule(WriteSnRule(read[0])), read);
}

}  // namespace
}  // namespace Legacy
