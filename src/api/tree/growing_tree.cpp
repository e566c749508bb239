#include "api/tree/growing_tree.h"

#include "api/tree/node_kinds.h"
#include "runtime/c_memory.h"

namespace Dunex::Engine {

MtfNode* GrowingTree::Append(Level& level, MtfNodeKind kind, int production, int position, int component) {
    return Append(level, NewNodeId(kind, production, position, component), nullptr);
}

MtfNode* GrowingTree::AppendValue(Level& level, MtfNodeKind kind, int production, int position,
                                  std::string_view value, int component) {
    return Append(level, NewNodeId(kind, production, position, component), &value);
}

void GrowingTree::Append(Level& level, OwnedTree node) {
    Link(level, node.release());
}

MtfNode* GrowingTree::AppendCopy(Level& level, const MtfNode& node) {
    const char* const text = node.GetValue();
    const std::string_view value = TextOf(text);
    return Append(level, node.id, text ? &value : nullptr);
}

MtfNode* GrowingTree::Append(Level& level, std::uint32_t id, const std::string_view* value) {
    const bool isLong = value && value->size() > NodeMemory::kLongestValue;
    MtfNode* const node = memory_.NewNode(value && !isLong ? value->size() + 1 : 0);
    node->id = id;
    Link(level, node);
    if (isLong) {
        node->value = NewText(*value);
    } else if (value) {
        node->value = PlaceForValue(*node);
        value->copy(node->value, value->size());
        node->value[value->size()] = '\0';
    }
    return node;
}

void GrowingTree::Link(Level& level, MtfNode* node) {
    node->parent = level.parent;
    if (level.last) {
        level.last->next = node;
    } else if (level.parent) {
        level.parent->firstChild = node;
    } else {
        first_.reset(node);
    }
    level.last = node;
}

}  // namespace Dunex::Engine
