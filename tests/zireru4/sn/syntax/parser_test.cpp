#include "zireru4/sn/syntax/parser.h"

#include <random>
#include <string>

#include <gtest/gtest.h>

#include "zireru4/sn/syntax/tree_text.h"

namespace Zireru4::SN {
namespace {

std::string TreeOf(std::string_view text) {
    const auto rule = ParseRule(text);
    return rule ? TreeText::Of(*rule) : "no rule";
}

const struct {
    std::string text, tree;
} kRules[] = {
    // Statements
    {"[2]F4R", "Required(set 2 field 4)"},
    {"[2]P([3]@)", "Prohibited(set 2) if Required(set 3)"},
    {"[1S],Z R", "Required(segment 1:every)"},
    {"[2]F4RP(([2]F5@)&([3]F1!@))",
     "RequiredIf(set 2 field 4) if And(Required(set 2 field 5), Prohibited(set 3 field 1))"},
    {"[2]F4A/X/", "Assignment(set 2 field 4, /X/)"},
    {"[2]F4A/GRÜN/", "Assignment(set 2 field 4, /GRÜN/)"},
    {"\r\n\t[2]F4 A / X  Y /\n", "Assignment(set 2 field 4, / X  Y /)"},
    {"[2]F4A/!@#$%^&*=_+[]{}\\\"';<>~|.,-()?/([1]@)",
     "Assignment(set 2 field 4, /!@#$%^&*=_+[]{}\\\"';<>~|.,-()?/) if Required(set 1)"},

    // Comparisons
    {"[2]F4R([2]F5=1)", "Required(set 2 field 4) if NumericallyEquals(set 2 field 5, 1)"},
    {"[2]F4=1([3]F1@)", "NumericallyEquals(set 2 field 4, 1) if Required(set 3 field 1)"},
    {"[2]F4=12", "NumericallyEquals(set 2 field 4, 12)"},
    {"[2]F4=1|2|3", "NumericallyEquals(set 2 field 4, 1, 2, 3)"},
    {"[2]F4 = 1 | 2", "NumericallyEquals(set 2 field 4, 1, 2)"},
    {"[2]F4 = 1 2 ", "NumericallyEquals(set 2 field 4, 1 2)"},
    {"[2]F4! =- 1 . 50&[3]F1", "NumericallyDoesNotEqual(set 2 field 4, - 1 . 50, set 3 field 1)"},
    {"[2]F4>-5", "GreaterThan(set 2 field 4, -5)"},
    {"[2]F4<[5]F1", "LessThan(set 2 field 4, set 5 field 1)"},
    {"[2]F4=FF12-3", "UsesAlternative(set 2 field 4, format 12-3)"},
    {"[2]F4=FF1-2|FF 3 - 4", "UsesAlternative(set 2 field 4, format 1-2, format 3-4)"},
    {"[2]F4!=FF1-2&FF3-4", "DoesNotUseAlternative(set 2 field 4, format 1-2, format 3-4)"},
    {"[2]F4!EQ/A/&/B/", "DoesNotEqual(set 2 field 4, /A/, /B/)"},
    {"[2]F4EQ/A/*|*/B/|/A/ * /B/|[3]FS1",
     "Equals(set 2 field 4, /A/*, */B/, /A/ * /B/, set 3 significant field 1)"},
    {"[1S],Z[2]F4@=2", "OccursTimes(segment 1:every set 2 field 4, 2)"},
    {"[2]@ !2([3]@<4)", "DoesNotOccurTimes(set 2, 2) if OccursFewerThan(set 3, 4)"},
    {"[2]@>[3]FG,Z", "OccursMoreThan(set 2, set 3 group:every)"},

    // Numbers that are counts. A subscript that counts takes the place of one before it.
    {"[1]F2=[3],5,Z", "NumericallyEquals(set 1 field 2, set 3:every)"},
    {"[1]F2=[3],T,A", "NumericallyEquals(set 1 field 2, set 3:this A)"},
    {"[1]F2=[3],5FG,T,A", "NumericallyEquals(set 1 field 2, set 3:5 group:this A)"},
    {"[1]F2=[3..4S],Z", "NumericallyEquals(set 1 field 2, segment 3..4:every)"},
    {"[1]F2=[3S],2[5S],A", "NumericallyEquals(set 1 field 2, segment 3:2 segment 5:A)"},
    {"[1]F2=[3S],2[5S],T,A", "NumericallyEquals(set 1 field 2, segment 3:2 segment 5:this A)"},

    // Paths and subscripts
    {"[3..5S],A[4,2S],L[7],NFG,P,BFS2R",
     "Required(segment 3..5:A segment 4 2:last set 7:some group:previous B significant field 2)"},
    {"[ 2 ] , 3 F 4 R", "Required(set 2:3 field 4)"},
    {"[2],0F1R", "Required(set 2:none field 1)"},
    {"[2],P R", "Required(set 2:previous )"},
    {"[2],AP", "Prohibited(set 2:A)"},
    {"[2],RP", "Prohibited(set 2:R)"},
    {"[^]FS 4294967295R", "Required(set ^ significant field 4294967295)"},

    // Conditions: "&" before "|", both from the left; parentheses of its own make a node
    {"[2]F4R(([2]F5@))", "Required(set 2 field 4) if Required(set 2 field 5)"},
    {"[2]F4R((([2]F5@)))", "Required(set 2 field 4) if Single(Required(set 2 field 5))"},
    {"[1]R(([2]@)&([3]@)&([4]@))",
     "Required(set 1) if And(And(Required(set 2), Required(set 3)), Required(set 4))"},
    {"[1]R(([2]@)|([3]@)&([4]@))",
     "Required(set 1) if Or(Required(set 2), And(Required(set 3), Required(set 4)))"},
    {"[1]R( ( ([2]@) | ([3]@) ) & ([4]F1=1|2) )",
     "Required(set 1) if And(Single(Or(Required(set 2), Required(set 3))), NumericallyEquals(set 4 field 1, "
     "1, 2))"},
};

TEST(RuleParser, TurnsRulesIntoTrees) {
    for (const auto& rule : kRules) EXPECT_EQ(TreeOf(rule.text), rule.tree) << rule.text;
}

TEST(RuleParser, RefusesWhatIsNotARuleFromBeginningToEnd) {
    const std::string texts[] = {
        "",
        " ",
        "R",
        "[2]",
        "[2]F4",
        "[2]F4R x",
        "[2]F4r",
        "[2]F4R()",
        "[2]F4R([3]@",
        "[2]F4RP",
        "[2]F4R([3]@)&([4]@)",
        "[2]F4R([3]@&[4]@)",
        "[2]F4EQ */X/*",
        "[2]F4EQ//",
        "[2]F4EQ/ /",
        "[2]F4EQ/A:B/",
        "[2]F4E Q/A/",
        "[2]F4=1|",
        "[2]F4=1&2",
        "[2]F4!=1|2",
        "[2]F4>1|2",
        "[2]F4=+1",
        "[2]F4=1.",
        "[2]F4=FF1",
        "[2]=1",
        "[2]A/X/",
        "[4294967296]R",
        "[2]F4294967296R",
        "[2 2]R",
        "[2]F S4R",
        "[2],T R",
        "[2],T,AF5R",
        "[2],05F1R",
        "[2],P,LF5R",
        "[1S]R",
        "[1..3]R",
        "[1. .3S],Z R",
        "[^S],Z R",
        "[1]F2=[3],Z",
        "[1]F2=[3],2",
        "[1]F2=[3S],2",
        "[1]F2=[3S],Z[4S],2",
        std::string("[2]R\0", 5),
    };
    for (const auto& text : texts) EXPECT_EQ(TreeOf(text), "no rule") << text;
}

TEST(RuleParser, RefusesMoreThanAThousandParentheses) {
    const auto nested = [](std::size_t depth) {
        return "[1]R" + std::string(depth, '(') + "[2]@" + std::string(depth, ')');
    };
    EXPECT_NE(TreeOf(nested(1000)), "no rule");
    EXPECT_EQ(TreeOf(nested(1001)), "no rule");
    EXPECT_EQ(TreeOf(nested(1'000'000)), "no rule");
    EXPECT_EQ(TreeOf("[1]R" + std::string(1000, '(')), "no rule");
}

TEST(RuleParser, SurvivesDamagedRules) {
    static constexpr std::string_view kPieces = "[]()|&,/ FSGPRZTLNA0189=!@*.-<>^EQ\n\x80";
    std::mt19937 random(1);
    const auto below = [&](std::size_t limit) { return random() % limit; };
    for (int round = 0; round < 20000; ++round) {
        std::string text = kRules[below(std::size(kRules))].text;
        for (auto changes = 1 + below(3); changes > 0; --changes) {
            const auto place = below(text.size() + 1);
            switch (below(3)) {
            case 0:
                text.insert(place, 1 + below(3), kPieces[below(kPieces.size())]);
                break;
            case 1:
                text.erase(place, 1 + below(4));
                break;
            default:
                text.insert(place, kRules[below(std::size(kRules))].text, 0, below(20));
            }
        }
        // Blanks at the ends never count.
        EXPECT_EQ(TreeOf(text), TreeOf("\t" + text + " \r\n")) << text;
    }
}

}  // namespace
}  // namespace Zireru4::SN
