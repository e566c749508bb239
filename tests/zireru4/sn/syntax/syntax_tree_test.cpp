#include "zireru4/sn/syntax/syntax_tree.h"

#include <string>

#include <gtest/gtest.h>

#include "zireru4/sn/syntax/parser.h"
#include "zireru4/sn/syntax/tree_text.h"

namespace Zireru4::SN {
namespace {

/// Notes the subscripts, fields and right operands in the order of the walk; those of the condition after
/// "if".
class Walk final : public IterationVisitor {
public:
    void Visit(Subscript& subscript) override {
        Note(subscript.letter ? std::string(1, subscript.letter) : std::to_string(subscript.number));
    }
    void Visit(Field& field) override { Note("F" + std::to_string(field.number)); }
    void Visit(RightOperand& operand) override {
        Note("operand");
        IterationVisitor::Visit(operand);
    }
    using IterationVisitor::Visit;

    std::string seen;

private:
    void Note(const std::string& text) { seen += (inStatement ? " " : " if ") + text; }
};

TEST(IterationVisitor, WalksTheTreeInTheOrderOfTheText) {
    const auto rule =
        RuleParser::Parse("[1S],A[2S],B[3],CFG,2F4=1|[5],DF6(([7],E@)&((([8]F9@)|([10S],K@))))");
    ASSERT_TRUE(rule);
    Walk walk;
    rule->Accept(walk);
    EXPECT_EQ(walk.seen, " A B C 2 F4 operand operand D F6 if E if F9 if K");
}

TEST(Path, KnowsTheSubscriptOfItsInnermostElement) {
    const struct {
        std::string rule;
        char letter;  ///< 0: none
        std::string afterReset;
    } cases[] = {
        {"[1S],A[2],BFG,CF1R", 'C', "Required(segment 1:A set 2:B group:every field 1)"},
        {"[1S],A[2],BR", 'B', "Required(segment 1:A set 2:every)"},
        {"[1S],A[2]R", 0, "Required(segment 1:A set 2:every)"},
        {"[1S],A[2S],BR", 'B', "Required(segment 1:A segment 2:every)"},
    };
    for (const auto& c : cases) {
        const auto rule = RuleParser::Parse(c.rule);
        ASSERT_TRUE(rule) << c.rule;
        Path& path = *rule->statement->path;
        const Subscript* subscript = GetInnermostSubscript(path);
        EXPECT_EQ(subscript ? subscript->letter : 0, c.letter) << c.rule;
        ResetInnermostSubscript(path);
        EXPECT_EQ(TreeText::Of(*rule), c.afterReset);
    }
    Path nothing;
    ResetInnermostSubscript(nothing);
    EXPECT_EQ(GetInnermostSubscript(nothing), nullptr);
}

TEST(Segment, ContainsTheNumbersOfItsRangeOrList) {
    const auto contains = [](const std::string& segment, std::uint32_t number) {
        return RuleParser::Parse(segment + ",ZR")->statement->path->segments[0]->Contains(number);
    };
    EXPECT_TRUE(contains("[3..4294967295S]", 3));
    EXPECT_TRUE(contains("[3..4294967295S]", 4294967295));
    EXPECT_FALSE(contains("[3..4294967295S]", 2));
    EXPECT_FALSE(contains("[7..3S]", 5));
    EXPECT_TRUE(contains("[7,3S]", 3));
    EXPECT_FALSE(contains("[7,3S]", 5));
    EXPECT_FALSE(contains("[7,3S]", 0));
}

}  // namespace
}  // namespace Zireru4::SN
