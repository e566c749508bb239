#include "zireru4/message/tree_ordinals.h"

#include "api/tree/node_kinds.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Zireru4 {

TreeOrdinals::SetPlace TreeOrdinals::LocateSet(const MtfNode* set) {
    if (sets_.IsEmpty()) {
        std::uint32_t lastOrdinal = 0;
        NumberSets(root_, lastOrdinal);
    }
    const SetPlace* place = sets_.Find(set);
    return place ? *place : SetPlace();
}

void TreeOrdinals::NumberSets(const MtfNode* first, std::uint32_t& lastOrdinal) {
    std::uint32_t segmentStart = lastOrdinal + 1;
    for (const MtfNode* node = first; node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::Set) {
            sets_.Add(node, {++lastOrdinal, segmentStart});
        } else if (node->GetKind() == MtfNodeKind::Segment) {
            NumberSets(node->GetFirstChild(), lastOrdinal);
            segmentStart = 0;
        } else {
            return;
        }
    }
}

std::uint32_t TreeOrdinals::CountFieldOrdinal(const MtfNode* set, const MtfNode* field) {
    if (!set || field->GetKind() < MtfNodeKind::FieldGroup) return 0;
    if (set != setOfFields_) {
        setOfFields_ = set;
        fields_.Clear();
        std::uint32_t lastOrdinal = 0;
        NumberFields(set->GetFirstChild(), lastOrdinal);
    }
    const std::uint32_t* ordinal = fields_.Find(field);
    return ordinal ? *ordinal : 0;
}

void TreeOrdinals::NumberFields(const MtfNode* first, std::uint32_t& lastOrdinal) {
    for (const MtfNode* node = first; node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::FieldGroup) {
            fields_.Add(node, lastOrdinal + 1);
            NumberFields(node->GetFirstChild(), lastOrdinal);
            continue;
        }
        if (!IsField(*node) && node->GetKind() != MtfNodeKind::Component) return;
        fields_.Add(node, ++lastOrdinal);
        // The components of a composite field have its number.
        for (const MtfNode* part = node->GetFirstChild(); part; part = part->next)
            fields_.Add(part, lastOrdinal);
    }
}

}  // namespace Zireru4
