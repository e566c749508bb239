/*
 * Judges messages of the sample catalogue by their SN rules and lists the findings as short texts.
 * Judge looks up the definition and rules of a message, turns the parsed tree into the form that
 * JudgeSnRules takes, and returns the findings in the order reported. Two tests change the
 * catalogue before opening it, to bring in wrong rules or another decimal sign.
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

/// Judges a message of the sample catalogue. Findings as set, field and rule.
std::vector<std::string> Judge(const OpenedCatalogue& catalogue, const char* id, const char* text) {
    // The result of Find is used unchecked, so the id must be one that the catalogue has under
    // "HARBOR".
    const Model::Message& message = *catalogue->Root().messages.Find(id, "HARBOR");
    const Shared::DefinitionIndex& index = catalogue->Get<LegacyMessageView>(message).Index();
    const auto& rules = catalogue->Get<MessageRules>(message);
    const TestMessage tree(index, text);
    std::vector<Finding> found;
    RuleCheck(index, rules).JudgeSnRules(SnMessageOfTree(index, tree.Tree()), found);
    std::vector<std::string> texts;
    for (const Finding& finding : found) {
        texts.push_back(finding.set_name + std::to_string(finding.set_ordinal) + '/' +
                        std::to_string(finding.field_number) + ' ' + finding.condition);
    }
    return texts;
}

TEST(SnRules, JudgesByTheRulesOfClassAndMessage) {
    const LogFile log;
    const OpenedCatalogue catalogue(SampleCatalogue());
    const char* right = "MSGID/ARRIVAL/SEA CAT/001//SHIP/SEA CAT/OYAB2/SKAGEN//TIME/ARRIVAL/1200/A//"
                        "{HOLD/1//{CARGO/A/GRAIN/5//}{CARGO/B/BOXES/2//BOX/X//}}";
    EXPECT_THAT(Judge(catalogue, "ARRIVAL", right), ElementsAre());
    // Among other changes, MSGID has lost its third field, which breaks the rule on (2)F3.
    const char* wrong =
        "MSGID/ARRIVAL/SEA CAT//SHIP/SEA CAT/OYAB2/KØGE//TIME/ARRIVAL/1200/A//"
        "{HOLD/1//{CARGO/A/GRAIN/5/BOXES/1//}{CARGO/B/GRAIN/2//BOX/X//}}WATER/5//FUEL/OIL/5//";
    // Findings follow the order of the rules, and one rule can be broken more than once, as (8) is
    // here.
    EXPECT_THAT(Judge(catalogue, "ARRIVAL", wrong),
                ElementsAre(HasSubstr("MSGID1/0 (2)F3 Q ([1] !@ ) "), HasSubstr("/0 (8) QP "),
                            HasSubstr("BOX7/0 (8) QP "), HasSubstr("/0 (9) Q "), HasSubstr("/0 (12) Q ")));
    // The number in a rule is not the place in the message: set (4) of the rule is BERTH, the
    // third set sent.
    EXPECT_THAT(Judge(catalogue, "BERTH ORDER",
                      "MSGID/BERTH ORDER/OFFICE/002//SHIP/SEA CAT/OYAB2//"
                      "BERTH/N3//TIME/ARRIVAL/1200/A//"),
                ElementsAre(HasSubstr("BERTH3/0 (4)F2 Q ")));
    EXPECT_THAT(log.Messages(), ElementsAre());
}

TEST(SnRules, PassesOverARuleThatIsWrong) {
    const LogFile log;
    Mission::File file = SampleCatalogue();
    for (Mission::Message& message : file.messages) {
        // One rule stands on each line. The first three cannot be judged and give no finding; the
        // last is sound and is reported, with its M written as Q.
        if (message.id == "ARRIVAL") message.rules = "(3)M ([2]\n(4),L @= 2\n(997)M\n(9)M\n";
    }
    const OpenedCatalogue catalogue(file);
    // Judging twice tells messages about the text, logged once, from those that each judging
    // repeats.
    for (int time = 1; time <= 2; ++time) {
        EXPECT_THAT(Judge(catalogue, "ARRIVAL", "DRILL/X//MSGID/ARRIVAL/SEA CAT//"),
                    ElementsAre("0/0 (9) Q "));
    }
    // What is wrong with a text is said once, and why a rule cannot be judged each time.
    ASSERT_EQ(log.Messages().size(), 9u);
    EXPECT_THAT(log.Messages()[0], HasSubstr("rule no 2 for message ARRIVAL contained syntax error"));
    EXPECT_THAT(log.Messages()[2], HasSubstr("Failed to validate condition number 2 in message ARRIVAL"));
    EXPECT_THAT(log.Messages()[3], HasSubstr("the message has no set 997"));
}

TEST(SnRules, ReadsNumbersAsTheClassWritesThem) {
    Mission::File file = SampleCatalogue();
    // Has to happen before the catalogue is opened from the file.
    for (Mission::Class& messageClass : file.classes) messageClass.decimalPoint = ',';
    for (Mission::Message& message : file.messages) {
        if (message.id == "ARRIVAL") message.rules = "(4)F1 < 12\n";
    }
    const OpenedCatalogue catalogue(file);
    EXPECT_THAT(Judge(catalogue, "ARRIVAL", "SHIP/11,9//"), ElementsAre());
    // With the comma as decimal sign this is 12.1 and not below 12, whereas 11,9 above passes.
    // SHIP is set (4) in the rule but the first set of this message, hence SHIP1.
    EXPECT_THAT(Judge(catalogue, "ARRIVAL", "SHIP/12,1//"), ElementsAre(HasSubstr("SHIP1/1")));
    EXPECT_THAT(Judge(catalogue, "ARRIVAL", "SHIP/11.9//"), ElementsAre());
}

}  // namespace
}  // namespace Legacy
