#include "legacy/message/check/rules.h"

namespace Legacy {

namespace {

/// What both languages say together. An SN rule that cannot be judged is logged; it is no reason to fail.
Verdict Join(const Verdict& sn, const Verdict& acn) {
    return {acn.status, sn.gaveUp || acn.gaveUp};
}

}  // namespace

Verdict RuleCheck::CheckText(const SN_MESSAGE_T& message, std::vector<Finding>& found) {
    return Join(sn_validate(index_, rules_, message, work_, found), {});
}

Verdict RuleCheck::CheckTree(const Dunex::Engine::MtfNode* tree, const ACNRange& range, bool withSnRules,
                             std::vector<Finding>& found) {
    const bool asksSn = rules_.hasSn && withSnRules && !range.partial;
    const Verdict sn = asksSn
                           ? sn_validate(index_, rules_, Build_Sn_Message(index_, rules_, tree), work_, found)
                           : Verdict();
    return Join(sn, rules_.hasAcn ? ACNValidate(index_, rules_, tree, range, work_, found) : Verdict());
}

}  // namespace Legacy
