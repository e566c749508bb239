#include "zireru4/sn/syntax/syntax_tree.h"

#include <string>

#include <gtest/gtest.h>

#include "zireru4/sn/syntax/parser.h"
#include "zireru4/sn/syntax/tree_text.h"

namespace Zireru4::SN {
namespace {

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

}  // namespace
}  // namespace Zireru4::SN
