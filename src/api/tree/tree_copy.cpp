#include "api/tree/tree_copy.h"

#include <new>
#include <utility>
#include <vector>

#include "api/tree/growing_tree.h"

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNode;

MtfNode* CopyTree(const MtfNode* source, CopyLines lines) {
    GrowingTree copy;
    GrowingTree::Level level;
    std::vector<std::pair<const MtfNode*, GrowingTree::Level>>
        open;  // not on the stack: trees may be very deep
    for (const MtfNode* node = source; node;) {
        MtfNode* const last = copy.AppendCopy(level, *node);
        if (lines == CopyLines::Yes && node->text) last->SetText(node->GetText());
        if (const MtfNode* child = node->GetFirstChild()) {
            open.emplace_back(node, std::exchange(level, {last}));
            node = child;
            continue;
        }
        node = node->next;
        while (!node && !open.empty()) {
            node = open.back().first->next;
            level = open.back().second;
            open.pop_back();
        }
    }
    return copy.Take().release();
}

int Mtf_CopyParseTree(const parse_node_t* source, parse_node_t** copy) {
    *copy = nullptr;
    try {
        *copy = CopyTree(source);
    } catch (const std::bad_alloc&) {
    }
    return *copy ? 0 : -20013;
}
