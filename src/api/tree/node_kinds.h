#pragma once

#include <dunex/mtf_node.h>

/// Values and components hold a text, all other nodes hold children.
inline bool HoldsValue(const Dunex::Engine::MtfNode& node) {
    return node.GetKind() >= Dunex::Engine::MtfNodeKind::CompositeValue;
}

/// A field of a set, in whichever form. Components are parts of a field.
inline bool IsField(const Dunex::Engine::MtfNode& node) {
    const Dunex::Engine::MtfNodeKind kind = node.GetKind();
    return kind >= Dunex::Engine::MtfNodeKind::CompositeField &&
           kind <= Dunex::Engine::MtfNodeKind::ElementalField;
}

/// The id word of a new node: valid, and not absent.
std::uint32_t NewNodeId(Dunex::Engine::MtfNodeKind kind, int production, int position, int component);
