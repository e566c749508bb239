/*
 * Reads the bits of a message into a tree, led by the definition index for the order of rows and
 * fields and by the layout for their encodings. ParseBinary calls Read for the rows of the class
 * and again for those of the message; Read goes down through rows, sets, fields and occurrences,
 * and back into itself for segments. All of them advance the same bit position, so every presence
 * and repeat bit must be taken exactly where it stands. Faults travel up as return values, the
 * first one winning, and a tree is handed out only when there was none.
 */
#include <algorithm>

#include "api/plain/error_codes.h"
#include "api/tree/growing_tree.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/binary/binary_layout.h"
#include "legacy/message/fields/tree_value.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

/// What is wrong with a whole is the first fault in it.
void Note(BinaryFault& first, BinaryFault fault) {
    if (first == BinaryFault::None) first = fault;
}

// Tells whether another field for the same position comes behind this one. With fields 3 and 4 at
// one position it is true for 3 and false for 4, which is how ReadAlternative finds the end of the
// choice.
bool HasAlternatives(const Shared::SetDefinition& set, int number) {
    const Shared::FieldAlternative* const next = set.FindField(number + 1);
    return next && next->position == set.FindField(number)->position;
}

/// Reads bits into a tree. BinaryWriter has its functions in the same order: what stands at a place in one
/// stands there in the other.
class BinaryReader {
public:
    using Level = Dunex::Engine::GrowingTree::Level;

    // Layout, bits and tree are kept as references and must outlive the reader. The layout is
    // asked by address of a field definition, so the index has to hold the same definitions it was
    // built from.
    BinaryReader(const OpenMessage& message, const BinaryLayout& layout, BitReader& bits,
                 Dunex::Engine::GrowingTree& tree)
        : rules_{message.catalogue, *message.grammar.MessageClass()}, index_(message.grammar.Index()),
          layout_(layout), bits_(bits), tree_(tree) {}

    /// Appends what the rows `first` to `last` hold. At the top of the message the first fault ends the
    /// reading, while a segment is read to its end.
    BinaryFault Read(int first, int last, Level& level, bool isTop = true) {
        BinaryFault fault = BinaryFault::None;
        for (int number = first; number <= last && !(isTop && fault != BinaryFault::None); ++number) {
            const Shared::IndexedSet& row = *index_.FindSet(number);
            // An end of a segment met by itself, or a start without a later end, cannot be read.
            // Sound segments never show their end here, as the row number jumps to it below.
            const bool isBound = row.segmentEnd || (row.segmentStart && row.lastRow <= number);
            Note(fault, isBound ? BinaryFault::Definition : ReadRow(row, level));
            // A segment from row 3 to row 6 has its rows 4 and 5 read by ReadContent, and the loop
            // goes on with row 7.
            if (!isBound) number = row.lastRow;
        }
        return fault;
    }

private:
    BinaryFault ReadRow(const Shared::IndexedSet& row, Level& level) {
        if (!row.IsMandatory()) {
            const std::optional<bool> isPresent = bits_.ReadBit();
            // Where the message ends, zeros may be missing.
            if (!isPresent.value_or(false)) return BinaryFault::None;
        }
        BinaryFault fault = BinaryFault::None;
        // Each occurrence of a repeating row has its bit in front: three of them carry 1, 1 and 0.
        // Where the bit is not read or is missing, the present occurrence is the last. Any fault
        // ends the repeating of a segment, but only the end of the data that of a set.
        for (bool isLast = false; !isLast;) {
            isLast = true;
            const bool goesOn =
                row.segmentStart ? fault == BinaryFault::None : fault != BinaryFault::EndOfData;
            if (row.repeatable && goesOn) {
                const std::optional<bool> anotherFollows = bits_.ReadBit();
                if (anotherFollows)
                    isLast = !*anotherFollows;
                else
                    Note(fault, BinaryFault::EndOfData);
            }
            const MtfNodeKind kind = row.segmentStart ? MtfNodeKind::Segment : MtfNodeKind::Set;
            // The node goes in before its content, since the content is hung below it.
            Level children{tree_.Append(level, kind, row.position)};
            Note(fault, ReadContent(row, children));
        }
        return fault;
    }

    BinaryFault ReadContent(const Shared::IndexedSet& row, Level& children) {
        // The rows between the two bounds; a fault in one does not keep the others from being
        // read.
        if (row.segmentStart) return Read(row.position + 1, row.lastRow - 1, children, false);
        BinaryFault fault = BinaryFault::None;
        for (int position = 1; position <= row.definition->positionCount; ++position)
            Note(fault, ReadField(row, position, children));
        return fault;
    }

    BinaryFault ReadField(const Shared::IndexedSet& row, int position, Level& fields) {
        const Shared::SetDefinition& set = *row.definition;
        // This finds the first alternative of the position, and that one alone decides whether
        // there is a presence bit and whether the field repeats.
        const auto found = std::ranges::find(set.alternatives, position, &Shared::FieldAlternative::position);
        if (found == set.alternatives.end()) return BinaryFault::Definition;
        const Shared::FieldAlternative& field = *found;
        // Field numbers count from 1, so that 0 is free to mean no field.
        const int number = static_cast<int>(found - set.alternatives.begin()) + 1;
        if (layout_.Field(field).isComposite && HasAlternatives(set, number)) return BinaryFault::Definition;
        if (!field.IsMandatory()) {
            const std::optional<bool> isPresent = bits_.ReadBit();
            // Unlike for a row, a missing bit is a fault here: once a set has begun, its fields
            // must be told.
            if (!isPresent) return BinaryFault::EndOfData;
            if (!*isPresent) {
                AddAbsentField(row, number, fields);
                return BinaryFault::None;
            }
        }
        if (field.group == 0) return ReadOccurrence(row, number, fields);

        BinaryFault fault = BinaryFault::None;
        // Faults in a value do not end this loop. It still ends, because each pass takes a bit and
        // a missing one breaks it off.
        for (bool anotherFollows = true; anotherFollows;) {
            Level group{tree_.Append(fields, MtfNodeKind::FieldGroup, row.position, number)};
            const std::optional<bool> bit = bits_.ReadBit();
            if (!bit) {
                Note(fault, BinaryFault::EndOfData);
                break;
            }
            anotherFollows = *bit;
            Note(fault, ReadOccurrence(row, number, group));
        }
        return fault;
    }

    BinaryFault ReadOccurrence(const Shared::IndexedSet& row, int number, Level& fields) {
        if (HasAlternatives(*row.definition, number)) return ReadAlternative(row, number, fields);
        const BinaryField& field = layout_.Field(*row.definition->FindField(number));

        Level components;
        if (field.isComposite)
            components.parent = tree_.Append(fields, MtfNodeKind::CompositeField, row.position, number);
        BinaryFault fault = BinaryFault::None;
        // A faulty part gets no node, but the parts behind it are still tried, and the first fault
        // is the answer.
        for (std::size_t i = 0; i < field.parts.size(); ++i) {
            const BinaryPart& part = field.parts[i];
            std::string value;
            const BinaryFault found = ReadValue(bits_, part.encoding, value);
            Note(fault, found);
            if (found != BinaryFault::None) continue;
            // Components count from 1 in the order of the parts; 0 stands for a field without
            // components.
            const int component = field.isComposite ? static_cast<int>(i) + 1 : 0;
            if (part.encoding.type == 'U') value = WithZeros(part, value, component);
            const MtfNodeKind kind = field.isComposite ? MtfNodeKind::Component : MtfNodeKind::ElementalField;
            Level& level = field.isComposite ? components : fields;
            if (value.empty())
                tree_.Append(level, kind, row.position, number, component);
            else
                tree_.AppendValue(level, kind, row.position, number, value, component);
        }
        return fault;
    }

    /// The same bits mean another value for each of the fields. The first one for which it is legal takes it,
    /// or else the first of all.
    BinaryFault ReadAlternative(const Shared::IndexedSet& row, int number, Level& fields) {
        const Shared::SetDefinition& set = *row.definition;
        const ValueEncoding& encoding = layout_.Field(*set.FindField(number)).parts.front().encoding;
        // The bits are read once, in the size of the first alternative, and then tried as a number
        // for each of them.
        if (encoding.type != 'U' || encoding.bitSize > kLongestNumber) return BinaryFault::Value;
        const std::optional<std::uint32_t> raw = bits_.ReadBits(encoding.bitSize);
        if (!raw) return BinaryFault::EndOfData;
        int taken = 0;
        std::string value;
        for (int next = number; next != 0; next = HasAlternatives(set, next) ? next + 1 : 0) {
            const BinaryField& field = layout_.Field(*set.FindField(next));
            if (field.isComposite) continue;
            const BinaryPart& part = field.parts.front();
            const std::optional<std::string> text = UnsignedToText(*raw, part.encoding);
            if (!text) continue;
            std::string padded = WithZeros(part, *text, 0);
            const bool isLegal = IsLegal(part, padded);
            // The first readable value is kept as a fallback. If fields 3 and 4 share the position
            // and 7 is illegal as "7" for 3 but legal as "007" for 4, then 3 is taken first and 4
            // replaces it; were neither legal, 3 would stay.
            if (isLegal || taken == 0) taken = next, value = std::move(padded);
            if (isLegal) break;
        }
        if (taken == 0) return BinaryFault::Value;
        tree_.AppendValue(fields, MtfNodeKind::ElementalField, row.position, taken, value);
        return BinaryFault::None;
    }

    /// A number with as many zeros in front as its field wants: "007" may be legal, and "7" not. Where
    /// nothing else tells it apart from the digits of another component, it gets as many as it may have.
    std::string WithZeros(const BinaryPart& part, const std::string& number, int component) const {
        const Model::Field* const field = part.encoding.field;
        if (!field) return number;
        constexpr std::uint32_t kMost = 32;
        // A number is never cut: for lengths 3 to 5, "7" gives fewest 3 and most 5, while "1234"
        // with lengths 2 to 3 gives 4 for both. As fewest never exceeds most, the subtraction
        // below cannot wrap.
        const std::size_t shortest = std::min(field->minimumLength, kMost),
                          longest = std::min(field->maximumLength, kMost),
                          fewest = std::max(number.size(), shortest), most = std::max(fewest, longest);
        const auto padded = [&](std::size_t length) {
            std::string text = number;
            // Zeros go behind a minus sign, so "-7" becomes "-07" at length 3.
            return text.insert(text.starts_with('-'), length - text.size(), '0');
        };
        // Without a list to choose by, or with a single possible length, there is nothing to try.
        if (!part.isListed || fewest == most) return padded(part.isBesideDigits ? most : fewest);
        std::vector<Finding> found;
        // The preferred length is tried first. With lengths 1 to 3 and only "007" listed, "7" is
        // tried as "7", "07" and "007"; beside digits the order is the reverse.
        for (std::size_t i = 0; i <= most - fewest; ++i) {
            const std::string text = padded(part.isBesideDigits ? most - i : fewest + i);
            if (!IsLegal(part, text)) continue;  // that is quick
            found.clear();
            // The full judgement comes second because it costs more. It adds to the list, which is
            // therefore emptied before each try.
            JudgeTreeValue(rules_, {}, {.field = *field, .value = text, .component = component}, found);
            if (found.empty()) return text;
        }
        // No length was legal, so the number keeps the fewest zeros, even beside digits.
        return padded(fewest);
    }

    // Builds the nodes a present field would have, without values, so that places in the tree stay
    // the same. A composite field gets all its components, while a plain one is also marked as not
    // valid.
    void AddAbsentField(const Shared::IndexedSet& row, int number, Level& fields) {
        const Shared::FieldAlternative& definition = *row.definition->FindField(number);
        const BinaryField& field = layout_.Field(definition);
        Level group;
        if (definition.group > 0)
            group.parent = tree_.Append(fields, MtfNodeKind::FieldGroup, row.position, number);
        const MtfNodeKind kind =
            field.isComposite ? MtfNodeKind::CompositeField : MtfNodeKind::ElementalField;
        MtfNode* const absent =
            tree_.Append(definition.group > 0 ? group : fields, kind, row.position, number);
        absent->SetAbsent(true);
        if (!field.isComposite) {
            absent->SetValid(false);
            return;
        }
        Level components{absent};
        for (std::size_t i = 1; i <= field.parts.size(); ++i) {
            tree_.Append(components, MtfNodeKind::Component, row.position, number, static_cast<int>(i));
        }
    }

    bool IsLegal(const BinaryPart& part, std::string_view value) const {
        const Model::Field* const field = part.encoding.field;
        // A part without a stored field is never legal, though ReadAlternative may still fall back
        // on it.
        return field &&
               CheckLegalValue(rules_.catalogue, *field, rules_.messageClass, value).code == ErrorCode::None;
    }

    const ValueRules rules_;
    const Shared::DefinitionIndex& index_;
    const BinaryLayout& layout_;
    BitReader& bits_;
    Dunex::Engine::GrowingTree& tree_;
};

int Fail(ErrorCode code, std::vector<Finding>& found) {
    found.push_back({.code = code});
    return Status::kBinaryMessageFailed;
}

}  // namespace

// Empty data give success and a null tree. Data that end too early and data left over also give a
// finding; other faults return only the status.
int ParseBinary(const OpenMessage& message, std::string_view data, std::vector<Finding>& found,
                Dunex::Engine::OwnedTree& tree) {
    tree.reset();
    if (data.empty()) return 0;
    const BinaryLayout* const layout = BinaryLayout::Of(message);
    if (!layout) return Status::kBinaryMessageFailed;

    BitReader bits(data);
    Dunex::Engine::GrowingTree result;
    BinaryReader reader(message, *layout, bits, result);
    BinaryReader::Level top;
    BinaryFault fault = reader.Read(1, layout->ClassRows(), top);
    // If the rows of the class end at bit 13, those of the message begin at bit 16.
    bits.AlignToByte();
    if (fault == BinaryFault::None)
        fault = reader.Read(layout->ClassRows() + 1, message.grammar.RowCount(), top);
    if (fault == BinaryFault::EndOfData) return Fail(ErrorCode::EndsTooEarly, found);
    if (fault != BinaryFault::None) return Status::kBinaryMessageFailed;
    // Zeros behind the last row are accepted as filling; a single set bit there fails the message.
    if (!bits.OnlyZerosFollow()) return Fail(ErrorCode::ReadingEndedEarly, found);
    tree = result.Take();
    return 0;
}

}  // namespace Legacy
