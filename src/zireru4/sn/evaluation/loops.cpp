#include "zireru4/sn/evaluation/loops.h"

#include <algorithm>

namespace Zireru4::SN {
namespace {

using Uses = std::set<std::size_t>;

bool HasParts(const RuleNode& node) {
    return node.kind != RuleNode::Kind::Occurrence && node.kind != RuleNode::Kind::Comparison;
}

bool IsUsedIn(const std::vector<RuleNode>& nodes, std::size_t node, const Uses& uses) {
    const auto use = uses.lower_bound(node);
    return use != uses.end() && *use < nodes[node].end;
}

std::size_t LowestCoveringNode(const std::vector<RuleNode>& nodes, const Uses& uses) {
    std::size_t node = 0;
    while (HasParts(nodes[node])) {
        const std::size_t first = node + 1;
        const std::size_t second = nodes[first].end;
        if (second == nodes[node].end || !IsUsedIn(nodes, second, uses)) {
            node = first;
        } else if (!IsUsedIn(nodes, first, uses)) {
            node = second;
        } else {
            return node;
        }
    }
    return node;
}

bool HaveCommonUse(const Uses& left, const Uses& right) {
    return std::any_of(left.begin(), left.end(), [&](std::size_t node) { return right.count(node) != 0; });
}

}  // namespace

void PlaceLoops(std::vector<RuleNode>& nodes, const std::vector<PreparedQuantor>& quantors,
                QuantorUses uses) {
    std::vector<std::size_t> nodeOf(quantors.size());
    for (std::size_t place = uses.order.size(); place-- > 0;) {
        const std::size_t quantor = uses.order[place];
        nodeOf[quantor] = LowestCoveringNode(nodes, uses.nodes[quantor]);
        if (place == 0) break;
        // The one before, when both belong together, shall not loop inside this one. Quantors are numbered as
        // they first appear.
        const std::size_t previous = uses.order[place - 1];
        if (previous < quantor && HaveCommonUse(uses.nodes[previous], uses.nodes[quantor]))
            uses.nodes[previous].insert(nodeOf[quantor]);
    }
    for (std::size_t quantor = 0; quantor < quantors.size(); ++quantor) {
        const bool loops = quantors[quantor].start.kind != QuantorKind::Fixed;
        if (loops && !uses.nodes[quantor].empty()) nodes[nodeOf[quantor]].loops.push_back(quantor);
    }
}

}  // namespace Zireru4::SN
