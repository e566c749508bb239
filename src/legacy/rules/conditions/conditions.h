#pragma once

#include <vector>

#include <dunex/mtf_node.h>

#include "legacy/rules/acn/parser.h"
#include "legacy/rules/sn/message.h"
#include "legacy/rules/sn/parser.h"
#include "runtime/work_limit.h"
#include "shared/message_view/definition_index.h"

struct Finding;

// All that the processing of messages uses of the two rule languages.

namespace Legacy {

class Catalogue;
namespace Model {
struct Message;
}

/// The rules of a message and its class, read once: catalogue.Get<MessageRules>(message).
struct MessageRules {
    MessageRules() = default;  ///< none
    MessageRules(const Catalogue& catalogue, const Model::Message& message);

    bool hasSn = false, hasAcn = false;  ///< there are rules of that language
    SnParseResult sn;
    std::vector<SN_SET_DEF_T> rows;  ///< of the message, as SN rules see them
    AcnParseResult acn;
    FieldFactsOf factsOf;  ///< out of the catalogue
};

/// What the rules of one language say of a message.
struct Verdict {
    int status = 0;       ///< negative when they could not be judged
    bool gaveUp = false;  ///< a rule was left out, since judging takes too long
};

/// What SN rules see of a tree. Lasts as long as tree and rules.
SN_MESSAGE_T Build_Sn_Message(const Shared::DefinitionIndex& index, const MessageRules& rules,
                              const Dunex::Engine::MtfNode* tree);

/// Appends a finding for each place where the message breaks a rule.
Verdict sn_validate(const Shared::DefinitionIndex& index, const MessageRules& rules,
                    const SN_MESSAGE_T& message, WorkLimit& work, std::vector<Finding>& found);
Verdict ACNValidate(const Shared::DefinitionIndex& index, const MessageRules& rules,
                    const Dunex::Engine::MtfNode* tree, const ACNRange& range, WorkLimit& work,
                    std::vector<Finding>& found);

void LogLeftOut(const Shared::DefinitionIndex& index, int rule);

}  // namespace Legacy
