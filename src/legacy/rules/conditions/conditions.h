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

    std::vector<SnRule> sn;
    std::vector<AcnRule> acn;
};

/// Judges one message by its rules. Both languages share what judging may cost, also when the sets of a text
/// are placed anew.
class RuleCheck {
public:
    /// Both last as long as the check.
    RuleCheck(const Shared::DefinitionIndex& index, const MessageRules& rules)
        : index_(index), rules_(rules) {}

    /// Appends a finding for each place where the message breaks an SN rule. One that cannot be judged is
    /// logged; it is no reason to fail.
    void JudgeSnRules(const SnMessage& message, std::vector<Finding>& found);
    /// The same for ACN conditions. Negative when the message does not fit its definition, so that they
    /// cannot be judged.
    int JudgeConditions(const Dunex::Engine::MtfNode* tree, const AcnRange& range,
                        std::vector<Finding>& found);

    /// A rule was left out, since judging takes too long.
    bool HasGivenUp() const { return hasGivenUp_; }

private:
    void LeaveOut(int rule);

    const Shared::DefinitionIndex& index_;
    const MessageRules& rules_;
    WorkLimit work_;
    bool hasGivenUp_ = false;
};

}  // namespace Legacy
