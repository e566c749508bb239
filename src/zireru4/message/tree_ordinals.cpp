#include "zireru4/message/tree_ordinals.h"

#include "api/tree/node_kinds.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Zireru4 {

const MtfNode* EnclosingSet(const MtfNode* node) {
    if (node && node->GetKind() == MtfNodeKind::Segment) return node->GetFirstChild();
    while (node && node->GetKind() != MtfNodeKind::Set) node = node->parent;
    return node;
}

TreeOrdinals::SetPlace TreeOrdinals::LocateSet(const MtfNode* node) {
    if (sets_.empty()) {
        std::uint32_t lastOrdinal = 0;
        NumberSets(root_, lastOrdinal);
    }
    const auto found = sets_.find(EnclosingSet(node));
    return found == sets_.end() ? SetPlace() : found->second;
}

void TreeOrdinals::NumberSets(const MtfNode* first, std::uint32_t& lastOrdinal) {
    std::uint32_t segmentStart = lastOrdinal + 1;
    for (const MtfNode* node = first; node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::Set) {
            sets_[node] = {++lastOrdinal, segmentStart};
        } else if (node->GetKind() == MtfNodeKind::Segment) {
            sets_[node] = {lastOrdinal, segmentStart};
            NumberSets(node->GetFirstChild(), lastOrdinal);
            segmentStart = 0;
        } else {
            return;
        }
    }
}

std::uint32_t TreeOrdinals::CountFieldOrdinal(const MtfNode* field) {
    if (field->GetKind() < MtfNodeKind::FieldGroup) return 0;
    const MtfNode* set = EnclosingSet(field);
    if (!set) return 0;
    if (fields_.emplace(set, 0).second) {
        std::uint32_t lastOrdinal = 0;
        NumberFields(set->GetFirstChild(), lastOrdinal);
    }
    const auto found = fields_.find(field);
    return found == fields_.end() ? 0 : found->second;
}

void TreeOrdinals::NumberFields(const MtfNode* first, std::uint32_t& lastOrdinal) {
    for (const MtfNode* node = first; node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::FieldGroup) {
            fields_[node] = lastOrdinal + 1;
            NumberFields(node->GetFirstChild(), lastOrdinal);
            continue;
        }
        if (!IsField(*node) && node->GetKind() != MtfNodeKind::Component) return;
        fields_[node] = ++lastOrdinal;
        // The components of a composite field have its number.
        for (const MtfNode* part = node->GetFirstChild(); part; part = part->next)
            fields_[part] = lastOrdinal;
    }
}

}  // namespace Zireru4
