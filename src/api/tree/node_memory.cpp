#include "api/tree/node_memory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

namespace Dunex::Engine {

struct NodeBlock {
    std::size_t nodes;  ///< and one more while nodes are made in it
};

namespace {

/// What stands in front of each node; null for a lone one.
using BlockLink = NodeBlock*;

constexpr std::size_t kFirstBlock = 1024;
constexpr std::size_t kLargestBlock = 16 * 1024;

static_assert(sizeof(NodeBlock) % alignof(MtfNode) == 0 && sizeof(BlockLink) % alignof(MtfNode) == 0);

BlockLink& LinkOf(MtfNode* node) {
    return reinterpret_cast<BlockLink*>(node)[-1];
}

MtfNode* MakeNode(void* memory, NodeBlock* block) {
    std::memset(memory, 0, sizeof(BlockLink) + sizeof(MtfNode));
    *static_cast<BlockLink*>(memory) = block;
    return reinterpret_cast<MtfNode*>(static_cast<BlockLink*>(memory) + 1);
}

void* Allocate(std::size_t size) {
    void* memory = std::malloc(size);
    if (!memory) throw std::bad_alloc();
    return memory;
}

void Leave(NodeBlock* block) {
    if (--block->nodes == 0) std::free(block);
}

}  // namespace

NodeMemory::~NodeMemory() {
    if (block_) Leave(block_);
}

MtfNode* NodeMemory::NewNode(std::size_t valueSize) {
    constexpr std::size_t kAlignment = alignof(MtfNode);
    const std::size_t size =
        (sizeof(BlockLink) + sizeof(MtfNode) + valueSize + kAlignment - 1) / kAlignment * kAlignment;
    if (size_ - used_ < size) OpenBlock(std::clamp(2 * size_, kFirstBlock, kLargestBlock));
    MtfNode* node = MakeNode(reinterpret_cast<char*>(block_) + used_, block_);
    used_ += size;
    ++block_->nodes;
    return node;
}

void NodeMemory::OpenBlock(std::size_t size) {
    auto* block = static_cast<NodeBlock*>(Allocate(size));
    if (block_) Leave(block_);
    block_ = block;
    block_->nodes = 1;
    used_ = sizeof(NodeBlock);
    size_ = size;
}

MtfNode* NewLoneNode() {
    return MakeNode(Allocate(sizeof(BlockLink) + sizeof(MtfNode)), nullptr);
}

void FreeValue(MtfNode& node) {
    const bool standsInBlock = LinkOf(&node) && node.value == PlaceForValue(node);
    if (!standsInBlock) std::free(node.value);
}

void FreeNodeMemory(MtfNode* node) {
    if (NodeBlock* block = LinkOf(node)) {
        Leave(block);
    } else {
        std::free(&LinkOf(node));
    }
}

}  // namespace Dunex::Engine
