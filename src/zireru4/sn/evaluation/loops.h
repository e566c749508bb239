#pragma once

#include <cstddef>
#include <set>
#include <vector>

#include "zireru4/sn/evaluation/prepared_rule.h"

namespace Zireru4::SN {

/// Where the quantors of a rule are used.
struct QuantorUses {
    std::vector<std::size_t> order;            ///< the quantors as the rule names them; a letter each time
    std::vector<std::set<std::size_t>> nodes;  ///< by quantor: the nodes that name it
};

/// Lets each quantor loop at the lowest node that covers all its uses. Quantors that the same expression
/// names loop together, in the order of the rule.
void PlaceLoops(std::vector<RuleNode>& nodes, const std::vector<PreparedQuantor>& quantors, QuantorUses uses);

}  // namespace Zireru4::SN
