#include <gmock/gmock.h>

#include "api/plain/error_codes.h"
#include "legacy/rules/conditions/conditions.h"
#include "legacy/rules/fixture.h"
#include "runtime/log_file.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace Legacy {
namespace {

/// The findings as segment or set, number, field and rule, behind the status.
std::string Judge(const MessageRules& rules, const TestMessage& message, const TestDefinition& definition) {
    std::vector<Finding> found;
    const Verdict verdict = ACNValidate(definition.index, rules, message.Tree(), {}, found);
    std::string text = std::to_string(verdict.status) + (verdict.gaveUp ? "!" : "");
    for (const Finding& finding : found) {
        EXPECT_EQ(finding.code, ErrorCode::BrokenAcnRule);
        text += " | " + finding.segment_name + std::to_string(finding.segment) + ' ' + finding.set_name +
                std::to_string(finding.set_ordinal) + '/' + std::to_string(finding.field_number) + ' ' +
                finding.condition;
    }
    return text;
}

TEST(AcnValidate, ReportsEachBrokenConditionWhereTheMessageBreaksIt) {
    const TestDefinition definition("MSGID/M {UNIT/M CREW+/O/O}+ RMKS/O");
    const TestMessage message(definition, "MSGID/A//{UNIT/1//CREW/A//}{UNIT/2//CREW/B//CREW/C/X//}");
    MessageRules rules;
    rules.factsOf = [](const Shared::FieldAlternative&) { return FieldFacts{'S', '-'}; };
    const auto judge = [&](std::string_view text) {
        rules.acn = BuildACNRuleTree(text, "SAMPLE");
        return Judge(rules, message, definition);
    };
    LogFile log;
    EXPECT_EQ(judge("#US1 MSGID is present; #US5 CREW.#SF1 NO = \"A\";"), "2");
    EXPECT_EQ(judge("#UI2 UNITS[2].#US4 CREW[2].#SF2 F2 = \"Y\"; #US1 MSGID.#SF1 F1 is absent;"),
              "4 | 0 CREW6/2 UNITS[2].CREW[2].F2 = \"Y\"; | 0 MSGID1/1 MSGID.F1 is absent;");
    EXPECT_EQ(judge("#UI2 UNITS[2] is absent;"), "4 | UNIT4 0/0 UNITS[2] is absent;");
    EXPECT_EQ(judge("#US6 RMKS is present;"), "4 | 0 0/0 RMKS is present;");
    EXPECT_THAT(log.Messages(), ElementsAre());

    EXPECT_EQ(judge("1 !; #US1 MSGID; 1; false;"), "5 | 0 0/0 false;");
    EXPECT_THAT(log.Messages(),
                ElementsAre(HasSubstr("In SAMPLE rule 1: Syntax error"),
                            HasSubstr("In SAMPLE rule 3: Top expression is not of type boolean")));
    const std::string text = '"' + std::string(6'000'000, 'A') + '"';
    EXPECT_EQ(judge(text + " ++ " + text + " = \"A\"; false;"), "4! | 0 0/0 false;");
    EXPECT_EQ(judge("#BF1 F1 is absent; #US1 MSGID.#BF1 F1 = 1; false;"), "-1");
}

}  // namespace
}  // namespace Legacy
