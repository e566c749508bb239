/*
 * Judges messages by ACN conditions and compares the findings, flattened into one string by Judge.
 * The first test parses its own rules against a small definition and also covers rules that cannot
 * be judged or cost too much. The second takes definitions and rules from the opened sample
 * catalogue, where conditions of the class join those of the message. Both watch the log, since a
 * rule left out shows there and not among the findings.
 */
#include <gmock/gmock.h>

#include "api/plain/error_codes.h"
#include "examples/catalogue/sample_catalogue.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/rules/conditions/conditions.h"
#include "legacy/rules/fixture.h"
#include "runtime/log_file.h"
#include "support/opened_catalogue.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace Legacy {
namespace {

/// The findings as segment or set, number, field and rule, behind the status.
std::string Judge(const MessageRules& rules, const TestMessage& message,
                  const Shared::DefinitionIndex& index) {
    std::vector<Finding> found;
    RuleCheck check(index, rules);
    std::string text = std::to_string(check.JudgeConditions(message.Tree(), {}, found));
    // Asked after the judging, which is what uses up the limits.
    if (check.HasGivenUp()) text += '!';
    for (const Finding& finding : found) {
        EXPECT_EQ(finding.code, ErrorCode::BrokenAcnRule);
        text += " | " + finding.segment_name + std::to_string(finding.segment) + ' ' + finding.set_name +
                std::to_string(finding.set_ordinal) + '/' + std::to_string(finding.field_number) + ' ' +
                finding.condition;
    }
    return text;
}

TEST(AcnConditions, ReportsEachBrokenConditionWhereTheMessageBreaksIt) {
    const TestDefinition definition("MSGID/M {UNIT/M CREW+/O/O}+ RMKS/O");
    // Sets are numbered through the whole message: MSGID is 1, the UNITs are 2 and 4, the CREWs 3,
    // 5 and 6. So CREW[2] of UNITS[2] is reported as CREW6, and UNITS[2] itself as UNIT4, after
    // its first set.
    const TestMessage message(definition, "MSGID/A//{UNIT/1//CREW/A//}{UNIT/2//CREW/B//CREW/C/X//}");
    MessageRules rules;
    const auto judge = [&](std::string_view text) {
        rules.acn = ParseAcnRules(text, "SAMPLE");
        return Judge(rules, message, definition.index);
    };
    LogFile log;
    EXPECT_EQ(judge("#US1 MSGID is present; #US5 CREW.#SF1 NO = \"A\";"), "0");
    EXPECT_EQ(judge("#UI2 UNITS[2].#US4 CREW[2].#SF2 F2 = \"Y\"; #US1 MSGID.#SF1 F1 is absent;"),
              "0 | 0 CREW6/2 UNITS[2].CREW[2].F2 = \"Y\"; | 0 MSGID1/1 MSGID.F1 is absent;");
    EXPECT_EQ(judge("#UI2 UNITS[2] is absent;"), "0 | UNIT4 0/0 UNITS[2] is absent;");
    // The missing set has no place in the message, so the finding points to 0.
    EXPECT_EQ(judge("#US6 RMKS is present;"), "0 | 0 0/0 RMKS is present;");
    EXPECT_THAT(log.Messages(), ElementsAre());

    // The first three rules yield no finding and do not keep the fourth from being judged. The
    // third keeps its number in the log although the first failed to parse.
    EXPECT_EQ(judge("1 !; #US1 MSGID; 1; false;"), "0 | 0 0/0 false;");
    EXPECT_THAT(log.Messages(),
                ElementsAre(HasSubstr("In SAMPLE rule 1: Syntax error"),
                            HasSubstr("In SAMPLE rule 3: Top expression is not of type boolean")));
    const std::string text = '"' + std::string(6'000'000, 'A') + '"';
    // Joining the texts would give 12,000,000 letters, which is over the limit of a rule. The
    // check is marked with "!", but the next rule is still judged.
    EXPECT_EQ(judge(text + " ++ " + text + " = \"A\"; false;"), "0! | 0 0/0 false;");
    // Rules that just stay within their own limit use up that of the message. One that costs little is judged
    // all the same.
    const std::string half = text.substr(0, 4'800'000) + '"',
                      costly = half + " ++ " + half + " = \"A\" or true;";
    const std::size_t logged = log.Messages().size();
    // Each costly rule joins twice 4,799,999 letters and holds because of "or true", so it adds no
    // finding. Five fit into the limit of the message, the sixth is left out, and the cheap
    // seventh is judged.
    EXPECT_EQ(judge(costly + costly + costly + costly + costly + costly + "\"A\" = \"B\";"),
              "0! | 0 0/0 \"A\" = \"B\";");
    ASSERT_EQ(log.Messages().size(), logged + 1);
    EXPECT_THAT(log.Messages().back(), HasSubstr("Judging SAMPLE takes too long: rule 6 is left out"));
    EXPECT_EQ(judge("#BF1 F1 is absent; #US1 MSGID.#BF1 F1 = 1; false;"), "0 | 0 0/0 false;");
    const TestMessage withUnknownField(definition, "MSGID/A~9//");
    // The rules are still those of the call above, "false;" among them. A bare "-1" shows that not
    // even this one was reported.
    EXPECT_EQ(Judge(rules, withUnknownField, definition.index), "-1");
}

TEST(AcnConditions, JudgesByTheConditionsOfClassAndMessage) {
    Mission::File file = SampleCatalogue();
    for (Mission::Class& messageClass : file.classes) {
        // The text lacks the final semicolon that ParseAcnRules asks for, and is judged all the
        // same.
        if (messageClass.name == "FORMS") messageClass.acnConditions = "#US8 ANSWER.#SF1 F1 is absent ";
    }
    const LogFile log;
    const OpenedCatalogue catalogue(file);
    const auto judge = [&](const char* id, const char* text) {
        const Model::Message& message = *catalogue->Root().messages.Find(id, {});
        const Shared::DefinitionIndex& index = catalogue->Get<LegacyMessageView>(message).Index();
        return Judge(catalogue->Get<MessageRules>(message), TestMessage(index, text), index);
    };
    EXPECT_EQ(judge("ARRIVAL", "MSGID/ARRIVAL/SEA CAT/001//SHIP/SEA CAT/OYAB2/SKAGEN/8~2//"), "0");
    // 8 is over 7.5, so the rule holds just when the draft is FEET, as "~2" made it above.
    EXPECT_EQ(judge("ARRIVAL", "MSGID/ARRIVAL/SEA CAT/001//SHIP/SEA CAT/OYAB2/SKAGEN/8//"),
              "0 | 0 SHIP2/4 SHIP.DRAFT is absent or SHIP.DRAFT is FEET or SHIP.DRAFT <= 7.500000;");
    EXPECT_EQ(judge("PILOT FORM", "MSGID/PILOT FORM//SHIP/A/121//{TUG/B/20//}{TUG/C/30//}PAY/CASH//"), "0");
    // The condition of the class comes first, though ANSWER is the last set. The length of 121
    // calls for a tug, and "0123" has the four characters needed but begins with "0".
    EXPECT_EQ(judge("PILOT FORM", "MSGID/PILOT FORM//SHIP/A/121//PAY/0123~2//ANSWER/NO//"),
              "0 | 0 ANSWER4/1 ANSWER.F1 is absent; | 0 SHIP2/2 when SHIP.LENGTH > 120 : TUGS is present; "
              "| 0 PAY3/1 select PAY.HOW from case WORD as W : W = \"CASH\" or W = \"BILL\" case CARD as C : "
              "size of C >= 4 and not extract (C,1,1) = \"0\" others : true;");
    // A pull of 3 is below 20, 2000 remainder 1000 is 0 and so forbids PAY, and LATER is neither
    // CASH nor BILL. Field 0 stands for the set as a whole.
    EXPECT_EQ(judge("PILOT FORM", "MSGID/PILOT FORM//SHIP/A/2000//{TUG/B/20//}{TUG/C/3//}PAY/LATER//"),
              "0 | 0 TUG4/2 for all TUGS indexed by I : TUGS[I].TUG.PULL >= 20; | 0 PAY5/0 if SHIP.LENGTH "
              "remainder 1000 = 0 then PAY is absent else true; "
              "| 0 PAY5/1 select PAY.HOW from case WORD as W : W = \"CASH\" or W = \"BILL\" case CARD as C : "
              "size of C >= 4 and not extract (C,1,1) = \"0\" others : true;");
    EXPECT_THAT(log.Messages(), ElementsAre());
}

}  // namespace
}  // namespace Legacy
