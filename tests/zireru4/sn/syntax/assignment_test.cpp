#include "zireru4/sn/syntax/assignment.h"

#include <string>

#include <gtest/gtest.h>

#include "zireru4/sn/syntax/parser.h"

namespace Zireru4::SN {
namespace {

TEST(ExtractAssignment, FindsValuesThatHoldInEveryCase) {
    const struct {
        std::string rule, assignment;  ///< set, field and value; empty: none
    } cases[] = {
        {"[5]F2A/ABC/", "5 2 ABC"},
        {"\n [5]F2 A/ A B /\n", "5 2  A B "},
        {"[^]F2A/X/", "-1 2 X"},
        {"[3S],Z[5],ZFG,ZF2A/X/", "5 2 X"},
        {"[5]F2A/X/([1]@)", ""},
        {"[5],1F2A/X/", ""},
        {"[5],P,AF2A/X/", ""},
        {"[5]FG,LF2A/X/", ""},
        {"[2S],Z[3S],N[5]F2A/X/", ""},
        {"[5]F2EQ/X/", ""},
        {"[5]F2R", ""},
    };
    for (const auto& c : cases) {
        const auto found = ExtractAssignment(*ParseRule(c.rule));
        EXPECT_EQ(found ? std::to_string(found->setNumber) + " " + std::to_string(found->fieldNumber) + " " +
                              found->value
                        : "",
                  c.assignment)
            << c.rule;
    }
}

}  // namespace
}  // namespace Zireru4::SN
