#include "legacy/rules/conditions/conditions.h"

// Neither rule language can be read yet, so no message breaks a rule.

namespace Legacy {

MessageRules::MessageRules(const Catalogue&, const Model::Message&) {}

SN_MESSAGE_T Build_Sn_Message(const Shared::DefinitionIndex&, const MessageRules&,
                              const Dunex::Engine::MtfNode*) {
    static const std::vector<SN_SET_DEF_T> noRows;
    return SN_MESSAGE_T(noRows);
}

Verdict sn_validate(const Shared::DefinitionIndex&, const MessageRules&, const SN_MESSAGE_T&,
                    std::vector<Finding>&) {
    return {};
}

Verdict ACNValidate(const Shared::DefinitionIndex&, const MessageRules&, const Dunex::Engine::MtfNode*,
                    const ACNRange&, std::vector<Finding>&) {
    return {};
}

}  // namespace Legacy
