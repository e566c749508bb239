#pragma once

#include <initializer_list>
#include <string>

#include "api/tree/owned_tree.h"

using Dunex::Engine::OwnedTree;

inline OwnedTree Own(Dunex::Engine::MtfNode* tree) {
    return OwnedTree(tree);
}

/// A node with children: With(CreateSetNode(12), {Field(13, 1, "AB")}).
inline Dunex::Engine::MtfNode* With(Dunex::Engine::MtfNode* node,
                                    std::initializer_list<Dunex::Engine::MtfNode*> children) {
    for (Dunex::Engine::MtfNode* child : children) node->AddChild(child);
    return node;
}

inline Dunex::Engine::MtfNode* WithValue(Dunex::Engine::MtfNode* node, const char* value) {
    node->SetValue(value);
    return node;
}

inline Dunex::Engine::MtfNode* Field(int production, int position, const char* value) {
    return WithValue(Dunex::Engine::CreateElementalFieldNode(production, position), value);
}

/// A tree in one line: each node as kind letter, production, position and component, then its value or its
/// children, such as S12(E13.1=AB). '!' marks an invalid node, '?' an absent one, '^' a wrong parent.
inline std::string TreeText(const Dunex::Engine::MtfNode* first,
                            const Dunex::Engine::MtfNode* parent = nullptr) {
    std::string text;
    for (const Dunex::Engine::MtfNode* node = first; node; node = node->next) {
        if (node != first) text += ' ';
        text += "??GSRCVEP"[static_cast<int>(node->GetKind())] + std::to_string(node->GetProd());
        if (node->GetApos()) text += '.' + std::to_string(node->GetApos());
        if (node->GetCompNo()) text += '.' + std::to_string(node->GetCompNo());
        if (!node->IsValid()) text += '!';
        if (node->IsAbsent()) text += '?';
        if (node->parent != parent) text += '^';
        if (const char* value = node->GetValue()) text += '=' + std::string(value);
        if (node->GetFirstChild()) text += '(' + TreeText(node->GetFirstChild(), node) + ')';
    }
    return text;
}

/// The same without '!' and '?'.
inline std::string TreeTextWithoutMarks(const Dunex::Engine::MtfNode* first) {
    std::string text = TreeText(first);
    std::erase_if(text, [](char c) { return c == '!' || c == '?'; });
    return text;
}
