#include <dunex/mtf_node.h>

#include <new>

#include "api/tree/growing_tree.h"
#include "api/tree/node_kinds.h"
#include "api/tree/tree_depth.h"
#include "runtime/byte_codec.h"

// A tree as bytes: the number of nodes of its top level, then for each of them the id word and the value or,
// in the same form again, the level of its children.

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

int EncodeLevel(CS_BUFFER_T* buffer, const MtfNode* first, int depth) {
    if (first && depth > kMaximumDepth) return kCannotEncode;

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

int DecodeLevel(CS_BUFFER_T* buffer, GrowingTree& tree, GrowingTree::Level level, int depth) {
    std::uint32_t count = 0;
    int status = CS_Decode_U32(buffer, &count);
    if (!status && count > 0 && depth > kMaximumDepth) return kCannotDecode;

    for (; count > 0 && !status; --count) {
        std::uint32_t id = 0;
        status = CS_Decode_U32(buffer, &id);
        if (status) break;
        MtfNode* const node = tree.Append(level, MtfNodeKind::Segment, 0);
        node->id = id;
        status = HoldsValue(*node) ? CS_Decode_String(buffer, &node->value)
                                   : DecodeLevel(buffer, tree, {node}, depth + 1);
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
    try {
        GrowingTree decoded;
        const int status = DecodeLevel(buffer, decoded, {}, 1);
        if (!status) *tree = decoded.Take().release();
        return status;
    } catch (const std::bad_alloc&) {
        return kCannotDecode;
    }
}
