#include <dunex/mtf_node.h>

#include <algorithm>
#include <array>
#include <cstdlib>

#include "api/tree/node_kinds.h"
#include "api/tree/node_memory.h"
#include "api/tree/owned_tree.h"
#include "runtime/c_memory.h"

// The id word of a node, from its lowest bit on:
//
//     absent 1 | kind 3 | valid 1 | unused 1 | long form 1 | production 10 | position 10 | component 5
//     absent 1 | kind 3 | valid 1 | unused 1 | long form 1 | component or position 25
//
// Numbers that do not fit into the first form take the second. A node then has the production of what
// encloses it.

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

struct Bits {
    unsigned first;
    unsigned count;

    constexpr std::uint32_t Mask() const { return ((1u << count) - 1) << first; }
    constexpr int Largest() const { return static_cast<int>(Mask() >> first); }
    constexpr int Get(std::uint32_t id) const { return static_cast<int>((id & Mask()) >> first); }
    constexpr std::uint32_t Put(std::uint32_t id, int number) const {
        return (id & ~Mask()) | (static_cast<std::uint32_t>(number) << first & Mask());
    }
};

constexpr Bits kAbsent{0, 1};
constexpr Bits kKind{1, 3};
constexpr Bits kValid{4, 1};
constexpr Bits kLongForm{6, 1};
constexpr Bits kProduction{7, 10};
constexpr Bits kPosition{17, 10};
constexpr Bits kComponent{27, 5};
constexpr Bits kLongNumber{7, 25};

/// The kinds by their codes in the id word.
constexpr std::array kKinds{MtfNodeKind::Segment,        MtfNodeKind::Set,
                            MtfNodeKind::Unknown,        MtfNodeKind::FieldGroup,
                            MtfNodeKind::CompositeField, MtfNodeKind::CompositeValue,
                            MtfNodeKind::ElementalField, MtfNodeKind::Component};

int KindCode(MtfNodeKind kind) {
    const auto found = std::find(kKinds.begin(), kKinds.end(), kind);
    const bool known = found != kKinds.end() && kind != MtfNodeKind::Unknown;
    return known ? static_cast<int>(found - kKinds.begin()) : 0;
}

MtfNode* LastOf(MtfNode* first) {
    while (first->next) first = first->next;
    return first;
}

}  // namespace

// ---- Numbers of a node

void Mtf_SetParseTreeId(std::uint32_t* id, int production, int position, int component) {
    if (position <= kPosition.Largest() && component <= kComponent.Largest()) {
        *id = kLongForm.Put(*id, 0);
        *id = kProduction.Put(*id, production);
        *id = kPosition.Put(*id, position);
        *id = kComponent.Put(*id, component);
    } else {
        *id = kLongForm.Put(*id, 1);
        *id = kLongNumber.Put(*id, component > 0 ? component : position);
    }
}

std::uint32_t NewNodeId(MtfNodeKind kind, int production, int position, int component) {
    std::uint32_t id = kValid.Put(kKind.Put(0, KindCode(kind)), 1);
    Mtf_SetParseTreeId(&id, production, position, component);
    return id;
}

int Mtf_ParseTreeGetApos(const parse_node_t* node) {
    if (node->GetKind() == MtfNodeKind::Component && node->parent) node = node->parent;
    return (kLongForm.Get(node->id) ? kLongNumber : kPosition).Get(node->id);
}

int Mtf_ParseTreeGetProd(const parse_node_t* node) {
    for (node = node->parent; node; node = node->parent) {
        if (!kLongForm.Get(node->id)) return kProduction.Get(node->id);
    }
    return 0;
}

int _Mtf_ParseTreeGetApos(const parse_node_t* node) {
    return Mtf_ParseTreeGetApos(node);
}

int _Mtf_ParseTreeGetProd(const parse_node_t* node) {
    return Mtf_ParseTreeGetProd(node);
}

// ---- Release

void F_parse_node_t(parse_node_t* tree) {
    while (tree) {
        // Children join the line of nodes that wait, so neither long nor deep trees need a deep stack.
        if (MtfNode* children = tree->GetFirstChild()) {
            LastOf(children)->next = tree->next;
            tree->next = children;
        }
        MtfNode* next = tree->next;
        tree->FreeNode();
        tree = next;
    }
}

void F_parse_node_t_P(parse_node_t** block) {
    if (block) F_parse_node_t(*block);
    std::free(block);
}

namespace Dunex::Engine {

MtfNode* MtfNode::CreateMtfNode(MtfNodeKind kind, int production, int position, int component) {
    MtfNode* node = NewLoneNode();
    node->id = NewNodeId(kind, production, position, component);
    return node;
}

void MtfNode::DeleteMtfNode(MtfNode* node) {
    F_parse_node_t(node);
}

void MtfNode::FreeNode() {
    if (HoldsValue(*this)) FreeValue(*this);
    std::free(text);
    FreeNodeMemory(this);
}

// ---- Links

MtfNode* MtfNode::AddChild(MtfNode* child) {
    if (firstChild) {
        LastOf(firstChild)->next = child;
    } else {
        firstChild = child;
    }
    child->parent = this;
    return child;
}

void MtfNode::AddSibling(MtfNode* sibling) {
    LastOf(this)->next = sibling;
    sibling->parent = parent;
}

void MtfNode::SetParent(MtfNode* node) {
    parent = node;
}

MtfNode* MtfNode::GetFirstChild() const {
    return HoldsValue(*this) ? nullptr : firstChild;
}

MtfNode* MtfNode::GetFirstSibling() const {
    return parent ? parent->GetFirstChild() : const_cast<MtfNode*>(this);
}

// ---- What the node says

MtfNodeKind MtfNode::GetKind() const {
    return kKinds[static_cast<std::size_t>(kKind.Get(id))];
}

int MtfNode::GetProd() const {
    return kLongForm.Get(id) ? Mtf_ParseTreeGetProd(this) : kProduction.Get(id);
}

void MtfNode::SetProd(int production) {
    Mtf_SetParseTreeId(&id, production, GetApos(), GetCompNo());
}

int MtfNode::GetApos() const {
    return kLongForm.Get(id) ? Mtf_ParseTreeGetApos(this) : kPosition.Get(id);
}

int MtfNode::GetCompNo() const {
    return (kLongForm.Get(id) ? kLongNumber : kComponent).Get(id);
}

bool MtfNode::IsAbsent() const {
    return kAbsent.Get(id);
}

void MtfNode::SetAbsent(bool absent) {
    id = kAbsent.Put(id, absent);
}

bool MtfNode::IsValid() const {
    return kValid.Get(id);
}

void MtfNode::SetValid(bool valid) {
    id = kValid.Put(id, valid);
}

const char* MtfNode::GetValue() const {
    return HoldsValue(*this) ? value : nullptr;
}

void MtfNode::SetValue(const char* newValue) {
    // In a node of another kind the text would pass for children.
    if (!HoldsValue(*this)) return;
    char* copy = newValue ? NewText(newValue) : nullptr;  // first, as it may be a part of the old value
    FreeValue(*this);
    value = copy;
}

std::string MtfNode::GetText() const {
    return text ? text : "";
}

void MtfNode::SetText(const std::string& line) {
    char* copy = NewText(line.c_str());
    std::free(text);
    text = copy;
}

// ---- New nodes

MtfNode* CreateSegmentNode(int production) {
    return MtfNode::CreateMtfNode(MtfNodeKind::Segment, production, 0, 0);
}

MtfNode* CreateSetNode(int production) {
    return MtfNode::CreateMtfNode(MtfNodeKind::Set, production, 0, 0);
}

MtfNode* CreateSetNodeWithValidity(int production, bool valid) {
    MtfNode* node = CreateSetNode(production);
    node->SetValid(valid);
    return node;
}

/// Without the character 0x7F, which marks where lines were joined.
MtfNode* CreateSetNodeWithText(int production, bool valid, const std::string& line) {
    OwnedTree node(CreateSetNodeWithValidity(production, valid));
    std::string text = line;
    std::erase(text, '\x7F');
    node->SetText(text);
    return node.release();
}

MtfNode* CreateFieldGroupNode(int production, int position) {
    return MtfNode::CreateMtfNode(MtfNodeKind::FieldGroup, production, position, 0);
}

MtfNode* CreateCompositeFieldNode(int production, int position) {
    return MtfNode::CreateMtfNode(MtfNodeKind::CompositeField, production, position, 0);
}

MtfNode* CreateCompositeValueNode(int production, int position) {
    return MtfNode::CreateMtfNode(MtfNodeKind::CompositeValue, production, position, 0);
}

MtfNode* CreateElementalFieldNode(int production, int position) {
    return MtfNode::CreateMtfNode(MtfNodeKind::ElementalField, production, position, 0);
}

MtfNode* CreateComponentNode(int production, int position, int component) {
    return MtfNode::CreateMtfNode(MtfNodeKind::Component, production, position, component);
}

}  // namespace Dunex::Engine
