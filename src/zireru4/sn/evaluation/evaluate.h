#pragma once

#include <optional>
#include <string>

#include <dunex/mtf_node.h>

#include "zireru4/sn/evaluation/message.h"
#include "zireru4/sn/evaluation/prepared_rule.h"
#include "zireru4/sn/evaluation/rule_text.h"

namespace Zireru4::SN {

struct Violation {
    struct Place {
        const Dunex::Engine::MtfNode* node = nullptr;  ///< null for the whole message
        const Dunex::Engine::MtfNode* set = nullptr;   ///< in which the node stands, or which it is
    };

    std::string text;  ///< the rule in English; empty when its phrases do not fit
    Place place;       ///< the most specific one that the rule concerns
};

/// Nothing when the message keeps the rule or the rule cannot be decided; nothing and a line in the log when
/// the text is no rule or takes too long.
std::optional<Violation> Evaluate(const PreparedRule& rule, Message& message, const TextSettings& text);

}  // namespace Zireru4::SN
