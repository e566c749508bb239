#include "legacy/rules/sn/parser.h"

#include <gtest/gtest.h>

#include "legacy/rules/sn/rule_text.h"
#include "runtime/log_file.h"

namespace Legacy {
namespace {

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
    };
    for (const auto& c : cases) {
        const std::vector<SnRule> read = ParseSnRules(std::string(c.rule) + '\n', "M");
        EXPECT_EQ(Written(read), std::string(c.written) + '\n');
        EXPECT_EQ(ParseWrittenRule(c.written), read) << c.written;
    }
    EXPECT_TRUE(log_.Messages().empty());
}

TEST_F(SnParser, CountsEachStepOverAnError) {
    const struct {
        const char* text;
        const char* written;
        int lastWrong;  ///< number of the last rule that the log calls wrong; 0 for none
    } cases[] = {
        {"", "", 1},
        {"\n \n% nothing\n\n", "", 0},
        {"(5)P", "(5) P \n", 2},
        {"(5)P\r\n(6)P\r\n", "(5) P \n(6) P \n", 6},
        {"(5)P % joins\n(6)P\n(7)P\n", "(7) P \n", 3},
        {"(5)P %", "(5) P \n", 3},
        {"(5)F1,05 P\n(6)P\n", "(6) P \n", 3},
        {"(5)F1 = \"\t\"\n(6)P\n", "(6) P \n", 3},
        {"(5\n(6)P ([7]@\n(8)M([3])\n(9)P\n", "(9) P \n", 4},
        {"(5)MPQ\n(6)PM\n[7]P\n(3S)F1 P\n", "(6) P \n", 14},
        {"(5)M ([4]@) & ([3]@)\n", "(5) Q ([4] @ ) \n", 9},
    };
    for (const auto& c : cases) {
        const std::size_t before = log_.Messages().size();
        EXPECT_EQ(Written(ParseSnRules(c.text, "M")), c.written) << c.text;
        const std::vector<std::string> logged = log_.Messages();
        const int lastWrong =
            logged.size() > before ? std::stoi(logged.back().substr(logged.back().find("rule no ") + 8)) : 0;
        EXPECT_EQ(lastWrong, c.lastWrong) << c.text;
    }
}

TEST_F(SnParser, NamesTheFaultyRule) {
    ParseSnRules("(1)P\n\n(2)Z\n", "AIRTASK");
    ASSERT_EQ(log_.Messages().size(), 2u);
    EXPECT_NE(log_.Messages()[0].find("rule no 2 for message AIRTASK contained syntax error"),
              std::string::npos);
    ParseSnRules("(1)Z", "");
    EXPECT_NE(log_.Messages()[2].find("rule no 1 for message <unavailable> contained"), std::string::npos);
}

TEST_F(SnParser, SurvivesHostileTexts) {
    const std::string many(100'000, '(');
    EXPECT_EQ(ParseSnRules("(1)P\n(2)M " + many + "\n(3)P\n", "M").size(), 1u);
    for (const char* piece : {"\"", "*", "%", "*\"", ",", "(1)Z "}) {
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
