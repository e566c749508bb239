#include "legacy/message/binary/reader.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

/// What is wrong with a whole is the first fault in it.
void Note(BinaryFault& first, BinaryFault fault) {
    if (first == BinaryFault::None) first = fault;
}

bool HasAlternatives(const BinarySet& set, int number) {
    const BinaryField* const next = set.Field(number + 1);
    return next && next->definition->position == set.Field(number)->definition->position;
}

}  // namespace

BinaryFault BinaryReader::Read(int first, int last, Level& level) {
    for (int number = first; number <= last; ++number) {
        const Shared::IndexedSet& row = layout_.Row(number);
        if (row.segmentEnd || (row.segmentStart && row.lastRow <= number)) return BinaryFault::Definition;
        if (const BinaryFault fault = ReadRow(row, level); fault != BinaryFault::None) return fault;
        number = row.lastRow;
    }
    return BinaryFault::None;
}

BinaryFault BinaryReader::ReadRow(const Shared::IndexedSet& row, Level& level) {
    if (!row.IsMandatory()) {
        const std::optional<bool> isPresent = bits_.ReadBit();
        // Optional sets at the end may be missing with their bits.
        if (!isPresent) return row.segmentStart ? BinaryFault::EndOfData : BinaryFault::None;
        if (!*isPresent) return BinaryFault::None;
    }
    BinaryFault fault = BinaryFault::None;
    for (bool isLast = false; !isLast;) {
        isLast = true;
        const bool goesOn = row.segmentStart ? fault == BinaryFault::None : fault != BinaryFault::EndOfData;
        if (row.repeatable && goesOn) {
            const std::optional<bool> anotherFollows = bits_.ReadBit();
            if (anotherFollows)
                isLast = !*anotherFollows;
            else
                Note(fault, BinaryFault::EndOfData);
        }
        const MtfNodeKind kind = row.segmentStart ? MtfNodeKind::Segment : MtfNodeKind::Set;
        Level children{tree_.Append(level, kind, row.position)};
        Note(fault, ReadContent(row, children));
    }
    return fault;
}

BinaryFault BinaryReader::ReadContent(const Shared::IndexedSet& row, Level& children) {
    BinaryFault fault = BinaryFault::None;
    if (row.segmentStart) {
        for (int inner = row.position + 1; inner < row.lastRow;) {
            const int last = layout_.Row(inner).lastRow;
            Note(fault, Read(inner, last, children));
            inner = last + 1;
        }
        return fault;
    }
    const BinarySet& set = layout_.SetAt(row.position);
    for (int position = 1; position <= set.positionCount; ++position) {
        Note(fault, ReadField(row.position, set, position, children));
    }
    return fault;
}

BinaryFault BinaryReader::ReadField(int row, const BinarySet& set, int position, Level& fields) {
    const int number = set.FirstAt(position);
    if (!number || (set.Field(number)->isComposite && HasAlternatives(set, number)))
        return BinaryFault::Definition;
    const BinaryField& field = *set.Field(number);
    if (!field.IsMandatory()) {
        const std::optional<bool> isPresent = bits_.ReadBit();
        if (!isPresent) return BinaryFault::EndOfData;
        if (!*isPresent) {
            AddAbsentField(row, field, number, fields);
            return BinaryFault::None;
        }
    }
    if (!field.Repeats()) return ReadOccurrence(row, set, number, fields);

    BinaryFault fault = BinaryFault::None;
    for (bool anotherFollows = true; anotherFollows;) {
        Level group{tree_.Append(fields, MtfNodeKind::FieldGroup, row, number)};
        const std::optional<bool> bit = bits_.ReadBit();
        if (!bit) {
            Note(fault, BinaryFault::EndOfData);
            break;
        }
        anotherFollows = *bit;
        Note(fault, ReadOccurrence(row, set, number, group));
    }
    return fault;
}

BinaryFault BinaryReader::ReadOccurrence(int row, const BinarySet& set, int number, Level& fields) {
    const BinaryField& field = *set.Field(number);
    if (HasAlternatives(set, number)) return ReadAlternative(row, set, number, fields);

    Level components;
    if (field.isComposite) components.parent = tree_.Append(fields, MtfNodeKind::CompositeField, row, number);
    BinaryFault fault = BinaryFault::None;
    for (std::size_t i = 0; i < field.parts.size(); ++i) {
        std::string value;
        const BinaryFault found = ReadValue(bits_, field.parts[i], value);
        Note(fault, found);
        if (found != BinaryFault::None) continue;
        const int component = field.isComposite ? static_cast<int>(i) + 1 : 0;
        const MtfNodeKind kind = field.isComposite ? MtfNodeKind::Component : MtfNodeKind::ElementalField;
        Level& level = field.isComposite ? components : fields;
        if (value.empty())
            tree_.Append(level, kind, row, number, component);
        else
            tree_.AppendValue(level, kind, row, number, value, component);
    }
    return fault;
}

/// The same bits mean another value for each of the fields. The first one for which it is legal takes it.
BinaryFault BinaryReader::ReadAlternative(int row, const BinarySet& set, int number, Level& fields) {
    const ValueEncoding& encoding = set.Field(number)->parts.front();
    if (encoding.type != 'U' || encoding.bitSize > kLongestNumber) return BinaryFault::Value;
    const std::optional<std::uint32_t> raw = bits_.ReadBits(encoding.bitSize);
    if (!raw) return BinaryFault::EndOfData;
    for (int next = number;; ++next) {
        const BinaryField& field = *set.Field(next);
        const std::optional<std::string> value =
            field.isComposite ? std::nullopt : UnsignedToText(*raw, field.parts.front());
        if (value && isLegal_(*field.definition, *value)) {
            tree_.AppendValue(fields, MtfNodeKind::ElementalField, row, next, *value);
            return BinaryFault::None;
        }
        if (!HasAlternatives(set, next)) return BinaryFault::Value;
    }
}

void BinaryReader::AddAbsentField(int row, const BinaryField& field, int number, Level& fields) {
    Level group;
    if (field.Repeats()) group.parent = tree_.Append(fields, MtfNodeKind::FieldGroup, row, number);
    const MtfNodeKind kind = field.isComposite ? MtfNodeKind::CompositeField : MtfNodeKind::ElementalField;
    MtfNode* const absent = tree_.Append(field.Repeats() ? group : fields, kind, row, number);
    absent->SetAbsent(true);
    if (!field.isComposite) {
        absent->SetValid(false);
        return;
    }
    Level components{absent};
    for (std::size_t i = 1; i <= field.parts.size(); ++i) {
        tree_.Append(components, MtfNodeKind::Component, row, number, static_cast<int>(i));
    }
}

}  // namespace Legacy
