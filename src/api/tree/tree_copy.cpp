#include "api/tree/tree_copy.h"

#include <new>
#include <utility>
#include <vector>

#include "api/tree/owned_tree.h"
#include "runtime/c_memory.h"

using Dunex::Engine::MtfNode;

MtfNode* CopyTree(const MtfNode* source) {
    // Each copy is linked in before it is filled: whatever fails, this node releases all that was made.
    const Dunex::Engine::OwnedTree holder(Dunex::Engine::CreateSegmentNode(0));
    std::vector<const MtfNode*> open;  // nodes whose children are being copied, as a tree may be very deep
    MtfNode* parent = nullptr;
    MtfNode** place = &holder->firstChild;

    for (const MtfNode* node = source; node;) {
        MtfNode* copy = *place = NewZeroed<MtfNode>();
        copy->parent = parent;
        copy->id = node->id;
        if (const char* value = node->GetValue()) copy->value = NewText(value);

        if (const MtfNode* child = node->GetFirstChild()) {
            open.push_back(std::exchange(node, child));
            parent = copy;
            place = &copy->firstChild;
            continue;
        }
        node = node->next;
        place = &copy->next;
        while (!node && !open.empty()) {
            node = open.back()->next;
            open.pop_back();
            place = &parent->next;
            parent = parent->parent;
        }
    }
    return std::exchange(holder->firstChild, nullptr);
}

int Mtf_CopyParseTree(const parse_node_t* source, parse_node_t** copy) {
    *copy = nullptr;
    try {
        *copy = CopyTree(source);
    } catch (const std::bad_alloc&) {
    }
    return *copy ? 0 : -20013;
}
