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

/// Groups of the same fields, such as two rows of a table. There may be no `other`.
inline bool AreRepetitions(const Dunex::Engine::MtfNode& node, const Dunex::Engine::MtfNode* other) {
    return other && other->GetKind() == Dunex::Engine::MtfNodeKind::FieldGroup &&
           node.GetKind() == other->GetKind() && node.GetApos() == other->GetApos();
}

/// Whether something in the node has a value, be it "-", or it is a line that nobody knows.
inline bool HasText(const Dunex::Engine::MtfNode& node) {
    if (HoldsValue(node)) return node.GetValue() && *node.GetValue();
    if (node.text && *node.text) return true;
    const Dunex::Engine::MtfNode* inside = node.GetFirstChild();
    while (inside && !HasText(*inside)) inside = inside->next;
    return inside;
}

/// The id word of a new node: valid, and not absent.
std::uint32_t NewNodeId(Dunex::Engine::MtfNodeKind kind, int production, int position, int component);
