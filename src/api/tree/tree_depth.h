#pragma once

#include <dunex/mtf_node.h>

/// Walking a tree takes a part of the stack for each of its levels. No message has nearly as many as this:
/// trees of hosts that have more are refused, and bytes that claim more are damaged.
inline constexpr int kMaximumDepth = 1000;

inline bool IsTooDeep(const Dunex::Engine::MtfNode* first, int levels = kMaximumDepth) {
    if (first && levels == 0) return true;
    for (const Dunex::Engine::MtfNode* node = first; node; node = node->next) {
        if (IsTooDeep(node->GetFirstChild(), levels - 1)) return true;
    }
    return false;
}
