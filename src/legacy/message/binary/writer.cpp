#include <algorithm>

#include "api/tree/node_kinds.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/binary/binary_layout.h"
#include "legacy/message/fields/composite_value.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

/// Writes a tree as bits, and throws the first BinaryFault. BinaryReader has its functions in the same order:
/// what stands at a place in one stands there in the other.
class BinaryWriter {
public:
    BinaryWriter(const OpenMessage& message, const BinaryLayout& layout, BitWriter& bits)
        : message_(message), rules_{message.catalogue, *message.grammar.MessageClass()}, layout_(layout),
          bits_(bits) {}

    /// Writes the rows `first` to `last` from the nodes that begin at `node`. Answers the first one that
    /// belongs to none of them.
    const MtfNode* Write(int first, int last, const MtfNode* node) {
        for (int number = first; number <= last; ++number) {
            const Shared::IndexedSet& row = *message_.grammar.Index().FindSet(number);
            if (row.segmentEnd || (row.segmentStart && row.lastRow <= number)) throw BinaryFault::Definition;
            WriteRow(row, node && node->GetProd() == number ? node : nullptr);
            while (node && node->GetProd() == number) node = node->next;
            number = row.lastRow;
        }
        return node;
    }

    /// So many fields with a value have been written.
    std::size_t ValueCount() const { return valueCount_; }

private:
    /// The values of an elemental field, or of the components of a composite one.
    using Parts = std::vector<std::string>;

    void WriteRow(const Shared::IndexedSet& row, const MtfNode* node) {
        if (!row.IsMandatory()) {
            bits_.WriteBit(node);
            if (!node) return;
        }
        if (!node) throw BinaryFault::Value;  // nothing would tell the reader that it is missing
        while (node) {
            const MtfNode* const next =
                node->next && node->next->GetProd() == row.position ? node->next : nullptr;
            if (row.repeatable)
                bits_.WriteBit(next);
            else if (next)
                throw BinaryFault::Value;
            WriteContent(row, node->GetFirstChild());
            node = next;
        }
    }

    void WriteContent(const Shared::IndexedSet& row, const MtfNode* child) {
        if (row.segmentStart) {
            const bool isInOrder = !Write(row.position + 1, row.lastRow - 1, child);
            if (!isInOrder) throw BinaryFault::Value;  // the others would be lost
            return;
        }
        const Shared::SetDefinition& set = *row.definition;
        for (int position = 1; position <= set.positionCount; ++position) {
            // For all fields that may stand here the first one says how they are told.
            const auto first =
                std::ranges::find(set.alternatives, position, &Shared::FieldAlternative::position);
            if (first == set.alternatives.end()) throw BinaryFault::Value;
            const int number = child ? child->GetApos() : 0;
            const Shared::FieldAlternative* const field = set.FindField(number);
            if (field && field->position == position) {
                WriteField(*first, set, child);
                while (child && child->GetApos() == number) child = child->next;
            } else if (first->group > 0 && !first->IsMandatory()) {
                bits_.WriteBit(false);  // a host has taken out the last row
            } else {
                throw BinaryFault::Value;
            }
        }
    }

    /// The field with a number, which must stand at the position.
    static const Shared::FieldAlternative& FieldAt(const Shared::SetDefinition& set, int number,
                                                   int position) {
        const Shared::FieldAlternative* const field = set.FindField(number);
        if (!field || field->position != position) throw BinaryFault::Value;
        return *field;
    }

    void WriteField(const Shared::FieldAlternative& field, const Shared::SetDefinition& set,
                    const MtfNode* node) {
        struct Occurrence {
            const BinaryField* field;  ///< one of those that may stand at the position
            Parts parts;
        };
        std::vector<Occurrence> occurrences;
        std::size_t written = 0;  // empty ones at the end are not
        for (const int number = node->GetApos(); node && node->GetApos() == number; node = node->next) {
            const MtfNode* const content =
                node->GetKind() == MtfNodeKind::FieldGroup ? node->GetFirstChild() : node;
            const Shared::FieldAlternative& chosen =
                content ? FieldAt(set, content->GetApos(), field.position) : field;
            Occurrence& added = occurrences.emplace_back(&layout_.Field(chosen), PartsOf(chosen, content));
            if (added.parts.size() > added.field->parts.size()) throw BinaryFault::Value;
            const bool hasValue =
                std::ranges::any_of(added.parts, [](const std::string& part) { return !part.empty(); });
            if (hasValue) {
                written = occurrences.size();
                ++valueCount_;
            }
            if (field.group == 0) break;
        }
        if (!field.IsMandatory()) {
            bits_.WriteBit(written > 0);
            if (written == 0) return;
        }
        occurrences.resize(std::max<std::size_t>(written, 1));

        for (Occurrence& occurrence : occurrences) {
            if (field.group > 0) bits_.WriteBit(&occurrence != &occurrences.back());
            occurrence.parts.resize(occurrence.field->parts.size());
            for (std::size_t i = 0; i < occurrence.parts.size(); ++i) {
                const ValueEncoding& encoding = occurrence.field->parts[i].encoding;
                const BinaryFault fault = WriteValue(bits_, encoding, occurrence.parts[i]);
                if (fault != BinaryFault::None) throw fault;
            }
        }
    }

    Parts PartsOf(const Shared::FieldAlternative& field, const MtfNode* node) const {
        if (!node) return {};
        if (!layout_.Field(field).isComposite) return {GetMtfNodeValue(node)};
        Parts parts;
        if (node->GetKind() == MtfNodeKind::CompositeField) {
            for (const MtfNode* part = node->GetFirstChild(); part; part = part->next)
                parts.emplace_back(part->GetValue() ? part->GetValue() : "");
            return parts;
        }
        const std::string value = GetMtfNodeValue(node);
        if (value.empty()) return parts;
        const Model::Field* const stored =
            message_.catalogue.Root().fields.Find(field.fieldId, field.className);
        if (!stored) throw BinaryFault::Value;
        for (const std::string_view part : DivideComposite(rules_, *stored, value)) parts.emplace_back(part);
        if (parts.empty()) throw BinaryFault::Value;
        return parts;
    }

    const OpenMessage& message_;
    const ValueRules rules_;
    const BinaryLayout& layout_;
    BitWriter& bits_;
    std::size_t valueCount_ = 0;
};

std::size_t CountValues(const MtfNode* node) {
    std::size_t count = 0;
    for (; node; node = node->next)
        count += IsField(*node) ? HasText(*node) : CountValues(node->GetFirstChild());
    return count;
}

}  // namespace

int FormatBinary(const OpenMessage& message, const MtfNode* tree, std::string& data) {
    data.clear();
    const BinaryLayout* const layout = BinaryLayout::Of(message);
    if (!layout) return Status::kBinaryMessageFailed;

    BitWriter bits;
    BinaryWriter writer(message, *layout, bits);
    bool isOfClass = true;
    try {
        const MtfNode* const own = writer.Write(1, layout->ClassRows(), tree);
        bits.AlignToByte();
        isOfClass = false;
        const bool isInOrder = !writer.Write(layout->ClassRows() + 1, message.grammar.RowCount(), own);
        // The others would be lost.
        if (!isInOrder || writer.ValueCount() < CountValues(tree)) throw BinaryFault::Value;
    } catch (const BinaryFault fault) {
        return fault == BinaryFault::Definition ? Status::kDoesNotFit
               : isOfClass                      ? Status::kUnwritable
                                                : Status::kBinaryMessageFailed;
    }
    data = bits.Bytes();
    return 0;
}

}  // namespace Legacy
