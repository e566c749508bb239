#include "legacy/catalogue/language/field_templates.h"

#include <gmock/gmock.h>

namespace Legacy {
namespace {

using Items = std::vector<TemplateItem>;

TEST(FieldTemplates, DescribeTheirItems) {
    const std::pair<const char*, Items> cases[] = {
        {"F(A3),V(ALL):", {{"A", 0, 0, 3, 3}}},
        {"F ( N2-5.1-3 ) , V(1-9):remark", {{"N", 0, 0, 2, 5, 1, 3, {{"1", "9"}}}}},
        {"F(NK2.,T),V(ALL),V(ALL):", {{"NK", 0, 0, 2, 2, 1, 0}, {"T"}}},
        {"F(A3,[N2,[A B4]]),V(ALL),V(ALL),V(ALL):",
         {{"A", 0, 0, 3, 3}, {"N", 1, 0, 2, 2}, {"AB", 1, 2, 4, 4}}},
        {"F(X1,ANBSD),P(1234,ALL,P-1),V(5K,-1.5M,.5--2,\"A-B (1)\"-\"C\"):",
         {{"X", 0, 0, 1, 1, 0, 0, {}, {"1234", "ALL", "P-1"}},
          {"T", 0, 0, 0, 0, 0, 0, {{"5K"}, {"-1.5M"}, {".5", "-2"}, {"\"A-B (1)\"", "\"C\""}}}}},
        // qualifiers for some items only
        {"F(A3,N2),V(ALL):", {}},
    };
    for (const auto& [text, items] : cases) EXPECT_EQ(ParseFieldTemplate(text), items) << text;
}

TEST(FieldTemplates, AreRefusedWhenTheyAreWrong) {
    for (const char* text : {"",
                             "F",
                             "F(A3)",
                             "F(A3):",
                             "F(A3),V(ALL)",
                             "F(A3),V(ALL),:",
                             "F(A3),V(ALL):\n",
                             "F(a3),V(ALL):",
                             "F(),V(ALL):",
                             "F(A3,),V(ALL):",
                             "F(A),V(ALL):",
                             "F(K3),V(ALL):",
                             "F(A99999999999),V(ALL):",
                             "F([A3]),V(ALL):",
                             "F([[A3],A2],N1),V(ALL),V(ALL),V(ALL):x\ny",
                             "F([[A3]],N1),V(ALL),V(ALL):",
                             "F([A3,N1),V(ALL),V(ALL):",
                             "F(A3],N1),V(ALL),V(ALL):",
                             "F(T,A3),V(ALL),V(ALL):",
                             "F(A3),V(ALL),V(ALL):",
                             "F(A3),P(ABCDEFGHIJK):",
                             "F(A3),P():",
                             "F(A3),V():",
                             "F(A3),V(-.5):",
                             "F(A3),V(1.):",
                             "F(A3),V(\"a\"):",
                             "F(A3),V(\"A):",
                             "F(A3),V(\"A\"-5):",
                             "F(A3),W(ALL):"})
        EXPECT_EQ(ParseFieldTemplate(text), std::nullopt) << text;
}

}  // namespace
}  // namespace Legacy
