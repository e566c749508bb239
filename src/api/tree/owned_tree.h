#pragma once

#include <memory>

#include <dunex/mtf_node.h>

namespace Dunex::Engine {

struct TreeDeleter {
    void operator()(MtfNode* tree) const { MtfNode::DeleteMtfNode(tree); }
};

/// A message tree: its first node, with all that hangs on it.
using OwnedTree = std::unique_ptr<MtfNode, TreeDeleter>;

}  // namespace Dunex::Engine
