#pragma once

#include <vector>

#include <dunex/mtf_node.h>

#include "legacy/rules/conditions/conditions.h"

struct Finding;

namespace Legacy {

/// The one place where processing asks the rules of a message. Findings are those of SN rules, then those of
/// ACN conditions.
class RuleCheck {
public:
    /// Both last as long as the check. Without rules every message is right.
    RuleCheck(const Shared::DefinitionIndex& index, const MessageRules& rules)
        : index_(index), rules_(rules) {}

    /// Whether it is worth making what rules look at.
    bool HasRules() const { return rules_.hasSn || rules_.hasAcn; }

    /// Judges a text by the placement of its sets. ACN conditions need the tree.
    Verdict CheckText(const SN_MESSAGE_T& message, std::vector<Finding>& found);

    /// Judges a tree. SN rules take no part unless they are asked for, nor when the tree is only part of a
    /// message.
    Verdict CheckTree(const Dunex::Engine::MtfNode* tree, const ACNRange& range, bool withSnRules,
                      std::vector<Finding>& found);

private:
    const Shared::DefinitionIndex& index_;
    const MessageRules& rules_;
    WorkLimit work_;  ///< for all that is asked about one message
};

}  // namespace Legacy
