/*
 * Prepares the rules of a message and judges its SN rules. The constructor joins the texts of
 * class and message before parsing, so rules are numbered through both, the class first.
 * JudgeSnRules starts the work limit anew for each rule, and a rule that fails or takes too long
 * does not stop the next.
 */
#include "legacy/rules/conditions/conditions.h"

#include "legacy/catalogue/files/catalogue.h"
#include "legacy/rules/sn/evaluation.h"
#include "runtime/ascii.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

/// The rules of a class, then those of the message. The last one of the class may lack the sign that ends it.
std::string JoinRules(std::string_view ofClass, std::string_view ofMessage, char end) {
    std::string text(ofClass);
    // A line end must not be trimmed where it is the sign looked for. With ';', "a; " needs no
    // sign added, while "a" and "b" become "a;b".
    const std::string_view written = end == '\n' ? ofClass : Ascii::TrimRight(ofClass);
    if (!written.empty() && !written.ends_with(end) && !ofMessage.empty()) text += end;
    return text.append(ofMessage);
}

}  // namespace

MessageRules::MessageRules(const Catalogue& catalogue, const Model::Message& message) {
    const Model::Class* messageClass = catalogue.Root().classes.Find(message.className);
    const auto ofClass = [&](Model::Text Model::Class::*rules) {
        // A message whose class is not found has only its own rules.
        return messageClass ? (messageClass->*rules).View() : std::string_view();
    };
    const std::string snRules = JoinRules(ofClass(&Model::Class::rules), message.rules, '\n');
    if (!Ascii::Trim(snRules).empty()) sn = ParseSnRules(snRules, message.id);
    acn = ParseAcnRules(JoinRules(ofClass(&Model::Class::acnConditions), message.acnConditions, ';'),
                        message.id);
}

void RuleCheck::JudgeSnRules(const SnMessage& message, std::vector<Finding>& found) {
    // SN rules are not applied to binary messages.
    if (index_.binary) return;
    int number = 0;
    for (const SnRule& rule : rules_.sn) {
        ++number;
        try {
            work_.BeginRule();
            if (EvaluateSnRule(rule, message, work_, found)) continue;
            Log_WriteAt(Here(), "Failed to validate condition number %d in message %s", number,
                        std::string(index_.messageId).c_str());
        } catch (const TakesTooLong&) {
            LeaveOut(number);
        }
    }
}

void RuleCheck::LeaveOut(int rule) {
    // Stays set for the rest of the check, even if later rules are judged in time.
    hasGivenUp_ = true;
    Log_WriteAt(Here(), "Judging %s takes too long: rule %d is left out",
                std::string(index_.messageId).c_str(), rule);
}

}  // namespace Legacy
