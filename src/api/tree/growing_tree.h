#pragma once

#include <string_view>

#include "api/tree/node_memory.h"
#include "api/tree/owned_tree.h"

namespace Dunex::Engine {

/// A message tree that is made from its beginning to its end. Appending takes the same time behind a million
/// sets.
///
///     GrowingTree tree;
///     GrowingTree::Level sets;  // the top of the tree
///     GrowingTree::Level fields{tree.Append(sets, MtfNodeKind::Set, 3)};
///     tree.AppendValue(fields, MtfNodeKind::ElementalField, 3, 1, "OSLO");
///     return tree.Take();
class GrowingTree {
public:
    /// The children of a node, or the top of the tree.
    struct Level {
        MtfNode* parent = nullptr;
        MtfNode* last = nullptr;
    };

    /// The numbers are those of MtfNode::CreateMtfNode.
    MtfNode* Append(Level& level, MtfNodeKind kind, int production, int position = 0, int component = 0);

    /// The kind is one that holds a value.
    MtfNode* AppendValue(Level& level, MtfNodeKind kind, int production, int position, std::string_view value,
                         int component = 0);

    /// A node that has been made before, with all that is below it.
    void Append(Level& level, OwnedTree node);

    /// A copy of one node with its value, without its children and line.
    MtfNode* AppendCopy(Level& level, const MtfNode& node);

    /// What has been made so far.
    MtfNode* First() const { return first_.get(); }

    OwnedTree Take() { return std::move(first_); }

private:
    MtfNode* Append(Level& level, std::uint32_t id, const std::string_view* value);
    void Link(Level& level, MtfNode* node);

    OwnedTree first_;
    NodeMemory memory_;
};

}  // namespace Dunex::Engine
