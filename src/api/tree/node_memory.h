#pragma once

#include <cstddef>

#include <dunex/mtf_node.h>

// Where nodes lie in memory. Half of the work of reading a message would be to allocate and free its nodes
// and values one by one, so they come from shared blocks:
//
//     block   number of its nodes | node | node | ...
//     node    its block | MtfNode | its value, unless that is long
//
// A block goes with the last of its nodes. So hosts may release, move and change single nodes of a tree.

namespace Dunex::Engine {

struct NodeBlock;

/// Makes the nodes of one tree.
class NodeMemory {
public:
    NodeMemory() = default;
    NodeMemory(const NodeMemory&) = delete;
    NodeMemory& operator=(const NodeMemory&) = delete;
    ~NodeMemory();

    /// Values that are longer get memory of their own.
    static constexpr std::size_t kLongestValue = 500;

    /// A node with all members zero, and room for a value behind it, see PlaceForValue.
    MtfNode* NewNode(std::size_t valueSize = 0);

private:
    void OpenBlock(std::size_t size);

    NodeBlock* block_ = nullptr;
    std::size_t used_ = 0;  ///< of the block
    std::size_t size_ = 0;
};

/// A node with all members zero that shares its memory with no other.
MtfNode* NewLoneNode();

/// Where the value of a node stands that has no memory of its own.
inline char* PlaceForValue(const MtfNode& node) {
    return reinterpret_cast<char*>(const_cast<MtfNode*>(&node) + 1);
}

/// Releases the value of a node that holds one.
void FreeValue(MtfNode& node);

/// Gives back the memory of a node, but not that of its texts and children.
void FreeNodeMemory(MtfNode* node);

}  // namespace Dunex::Engine
