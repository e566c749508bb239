#include <dunex/mtf_node.h>

#include <new>

#include "api/tree/node_kinds.h"
#include "runtime/byte_codec.h"
#include "runtime/c_memory.h"

// A tree as bytes: the number of nodes of its top level, then for each of them the id word and the value or,
// in the same form again, the level of its children.

using Dunex::Engine::MtfNode;

namespace {

constexpr int kCannotWrite = -99001;
constexpr int kDamaged = -99010;

/// Bytes that claim more levels are damaged; a stack that followed them could overflow.
constexpr int kMaximumDepth = 1000;

int EncodeLevel(CS_BUFFER_T* buffer, const MtfNode* first, int depth) {
    if (first && depth > kMaximumDepth) return kCannotWrite;

    std::uint32_t count = 0;
    for (const MtfNode* node = first; node; node = node->next) ++count;
    int status = CS_Encode_U32(buffer, count);

    for (const MtfNode* node = first; node && !status; node = node->next) {
        status = CS_Encode_U32(buffer, node->id);
        if (status) break;
        status = HoldsValue(*node) ? CS_Encode_String(buffer, node->GetValue())
                                   : EncodeLevel(buffer, node->GetFirstChild(), depth + 1);
    }
    return status;
}

/// Links each node in before it reads on, so that whoever holds the first one can release all of them.
int DecodeLevel(CS_BUFFER_T* buffer, MtfNode* parent, MtfNode** place, int depth) {
    std::uint32_t count = 0;
    int status = CS_Decode_U32(buffer, &count);
    if (!status && count > 0 && depth > kMaximumDepth) return kDamaged;

    for (; count > 0 && !status; --count) {
        std::uint32_t id = 0;
        status = CS_Decode_U32(buffer, &id);
        if (status) break;
        MtfNode* node = *place = NewZeroed<MtfNode>();
        node->id = id;
        node->parent = parent;
        status = HoldsValue(*node) ? CS_Decode_String(buffer, &node->value)
                                   : DecodeLevel(buffer, node, &node->firstChild, depth + 1);
        place = &node->next;
    }
    return status;
}

}  // namespace

int __E_parse_node_t(CS_BUFFER_T* buffer, const parse_node_t* tree) {
    const std::uint32_t start = buffer->position;
    const int status = EncodeLevel(buffer, tree, 1);
    if (status) buffer->position = start;
    return status;
}

int __D_parse_node_t(CS_BUFFER_T* buffer, parse_node_t** tree) {
    *tree = nullptr;
    int status = 0;
    try {
        status = DecodeLevel(buffer, nullptr, tree, 1);
    } catch (const std::bad_alloc&) {
        status = kDamaged;
    }
    if (status) {
        F_parse_node_t(*tree);
        *tree = nullptr;
    }
    return status;
}
