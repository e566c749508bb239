#include "legacy/message/binary/writer.h"

#include <algorithm>

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

BinaryFault BinaryWriter::Write(int first, int last, const MtfNode*& node) {
    for (int number = first; number <= last; ++number) {
        const Shared::IndexedSet& row = layout_.Row(number);
        if (row.segmentEnd || (row.segmentStart && row.lastRow <= number)) return BinaryFault::Definition;
        const bool isPresent = node && node->GetProd() == number;
        const BinaryFault fault = WriteRow(row, isPresent ? node : nullptr);
        if (fault != BinaryFault::None) return fault;
        while (node && node->GetProd() == number) node = node->next;
        number = row.lastRow;
    }
    return BinaryFault::None;
}

BinaryFault BinaryWriter::WriteRow(const Shared::IndexedSet& row, const MtfNode* node) {
    if (!row.IsMandatory()) {
        bits_.WriteBit(node);
        if (!node) return BinaryFault::None;
    }
    if (!node) return BinaryFault::Value;  // nothing would tell the reader that it is missing
    while (node) {
        const MtfNode* const next =
            node->next && node->next->GetProd() == row.position ? node->next : nullptr;
        if (row.repeatable)
            bits_.WriteBit(next);
        else if (next)
            return BinaryFault::Value;
        if (const BinaryFault fault = WriteContent(row, node); fault != BinaryFault::None) return fault;
        node = next;
    }
    return BinaryFault::None;
}

BinaryFault BinaryWriter::WriteContent(const Shared::IndexedSet& row, const MtfNode* node) {
    const MtfNode* child = node->GetFirstChild();
    if (row.segmentStart) {
        const BinaryFault fault = Write(row.position + 1, row.lastRow - 1, child);
        if (fault != BinaryFault::None) return fault;
        return child ? BinaryFault::Value : BinaryFault::None;  // out of order: it would be lost
    }
    const BinarySet& set = layout_.SetAt(row.position);
    for (int position = 1; position <= set.positionCount; ++position) {
        const int number = child ? child->GetApos() : 0;
        const BinaryField* const field = set.Field(number);
        if (!field || field->definition->position != position) return BinaryFault::Value;
        if (const BinaryFault fault = WriteField(set, *field, child); fault != BinaryFault::None)
            return fault;
        while (child && child->GetApos() == number) child = child->next;
    }
    return BinaryFault::None;
}

BinaryFault BinaryWriter::WriteField(const BinarySet& set, const BinaryField& field, const MtfNode* node) {
    struct Occurrence {
        const BinaryField* field;  ///< one of those that may stand at the position
        Parts parts;
    };
    std::vector<Occurrence> occurrences;
    std::size_t written = 0;  // empty ones at the end are not
    for (const int number = node->GetApos(); node && node->GetApos() == number; node = node->next) {
        const MtfNode* const content =
            node->GetKind() == MtfNodeKind::FieldGroup ? node->GetFirstChild() : node;
        const BinaryField* const chosen = content ? set.Field(content->GetApos()) : &field;
        if (!chosen || chosen->definition->position != field.definition->position) return BinaryFault::Value;
        std::optional<Parts> parts = PartsOf(*chosen, content);
        if (!parts || parts->size() > chosen->parts.size()) return BinaryFault::Value;
        const bool hasValue =
            std::ranges::any_of(*parts, [](const std::string& part) { return !part.empty(); });
        occurrences.push_back({chosen, std::move(*parts)});
        if (hasValue) written = occurrences.size();
        if (!field.Repeats()) break;
    }
    if (!field.IsMandatory()) {
        bits_.WriteBit(written > 0);
        if (written == 0) return BinaryFault::None;
    }
    occurrences.resize(std::max<std::size_t>(written, 1));

    for (const Occurrence& occurrence : occurrences) {
        if (field.Repeats()) bits_.WriteBit(&occurrence != &occurrences.back());
        for (std::size_t i = 0; i < occurrence.field->parts.size(); ++i) {
            const std::string_view value =
                i < occurrence.parts.size() ? occurrence.parts[i] : std::string_view();
            const BinaryFault fault = WriteValue(bits_, occurrence.field->parts[i], value);
            if (fault != BinaryFault::None) return fault;
        }
    }
    return BinaryFault::None;
}

/// Nothing when a composite value cannot be cut.
std::optional<BinaryWriter::Parts> BinaryWriter::PartsOf(const BinaryField& field,
                                                         const MtfNode* node) const {
    if (!node) return Parts();
    if (!field.isComposite) return Parts{GetMtfNodeValue(node)};
    Parts parts;
    if (node->GetKind() == MtfNodeKind::CompositeField) {
        for (const MtfNode* part = node->GetFirstChild(); part; part = part->next) {
            parts.emplace_back(part->GetValue() ? part->GetValue() : "");
        }
        return parts;
    }
    const std::string value = GetMtfNodeValue(node);
    if (value.empty()) return parts;
    for (const std::string_view part : split_(*field.definition, value)) parts.emplace_back(part);
    if (parts.empty()) return std::nullopt;
    return parts;
}

}  // namespace Legacy
