/*
 * Builds the SN view of a message tree and judges it by the SN rules, one after another. The
 * verdict gathers what went wrong over all rules, while broken rules go to the list of findings.
 */
#include "legacy/rules/conditions/conditions.h"
#include "legacy/rules/sn/evaluation.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

SN_MESSAGE_T Build_Sn_Message(const Shared::DefinitionIndex& index, const MessageRules& rules,
                              const Dunex::Engine::MtfNode* tree) {
    return SnMessageOfTree(index, rules.rows, tree);
}

Verdict sn_validate(const Shared::DefinitionIndex& index, const MessageRules& rules,
                    const SN_MESSAGE_T& message, WorkLimit& work, std::vector<Finding>& found) {
    Verdict verdict;
    if (index.binary) return verdict;
    int number = 0;
    for (const SN_RULE_T& rule : rules.sn.rules) {
        ++number;
        try {
            work.BeginRule();
            if (sn_evaluate_rule(index, rule, message, work, found) == 0) continue;
            Log_WriteAt(Here(), "Failed to validate condition number %d in message %s", number,
                        std::string(index.messageId).c_str());
            // A later success does not reset the status. A rule that takes too long leaves it
            // alone and sets gaveUp instead, so callers need to look at both.
            verdict.status = -3;
        } catch (const TakesTooLong&) {
            LogLeftOut(index, number);
            verdict.gaveUp = true;
        }
    }
    return verdict;
}

}  // namespace Legacy
