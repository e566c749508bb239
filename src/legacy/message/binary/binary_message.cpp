/*
 * Converts a whole binary message to a tree and back. Both directions fetch the layout first,
 * handle the rows of the class, go to the next whole byte and then handle the message's own rows;
 * the two must agree on that byte step, or the second half would be read from the wrong place.
 * Results reach the caller only on success.
 */
#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/binary/reader.h"
#include "legacy/message/binary/writer.h"
#include "legacy/message/fields/composite_value.h"
#include "legacy/message/processing.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

/// Null when the message can be neither read nor written.
const BinaryLayout* LayoutOf(const OpenMessage& message) {
    const BinaryLayout& layout = message.catalogue.Get<BinaryLayout>(message.stored);
    if (layout.IsComplete()) return &layout;
    Log_WriteAt(Here(), "Msg::Msg failed");
    return nullptr;
}

const Model::Field* StoredField(const OpenMessage& message, const Shared::FieldAlternative& field) {
    return message.catalogue.Root().fields.Find(field.fieldId, field.className);
}

// For faults that the caller is to see as a finding; other failures return the bare status.
int Fail(ErrorCode code, std::vector<Finding>& found) {
    found.push_back({.code = code});
    return Status::kBinaryMessageFailed;
}

}  // namespace

int ParseBinary(const OpenMessage& message, std::string_view data, std::vector<Finding>& found,
                Dunex::Engine::OwnedTree& tree) {
    tree.reset();
    // Empty data count as success and leave the tree null.
    if (data.empty()) return 0;
    const BinaryLayout* const layout = LayoutOf(message);
    if (!layout) return Status::kBinaryMessageFailed;

    BitReader bits(data);
    Dunex::Engine::GrowingTree result;
    Dunex::Engine::GrowingTree::Level top;
    // A field the catalogue does not know has no legal value.
    const auto isLegal = [&message](const Shared::FieldAlternative& field, std::string_view value) {
        const Model::Field* const stored = StoredField(message, field);
        return stored &&
               CheckValue(message.catalogue, *stored, *message.grammar.MessageClass(), value).code ==
                   ErrorCode::None;
    };
    BinaryReader reader(*layout, isLegal, bits, result);
    BinaryFault fault = reader.Read(1, layout->ClassRows(), top);
    // Among the rows of the class such a value ends the reading at once. In the message's own rows
    // it does not: there the check for left-over data below decides.
    if (fault == BinaryFault::Value) return Status::kBinaryMessageFailed;
    bits.AlignToByte();
    if (fault == BinaryFault::None) fault = reader.Read(layout->ClassRows() + 1, layout->RowCount(), top);
    if (fault == BinaryFault::Definition) return Status::kBinaryMessageFailed;
    if (fault == BinaryFault::EndOfData) return Fail(ErrorCode::EndsTooEarly, found);
    // A message with a value that has no meaning counts as read when nothing is left of it.
    bits.AlignToByte();
    if (!bits.AtEnd()) return Fail(ErrorCode::ReadingEndedEarly, found);
    tree = result.Take();
    return 0;
}

int FormatBinary(const OpenMessage& message, const Dunex::Engine::MtfNode* tree, std::string& data) {
    data.clear();
    const BinaryLayout* const layout = LayoutOf(message);
    if (!layout) return Status::kBinaryMessageFailed;

    BitWriter bits;
    const auto split = [&message](const Shared::FieldAlternative& field, std::string_view value) {
        const Model::Field* const stored = StoredField(message, field);
        const ValueRules rules{message.catalogue, *message.grammar.MessageClass()};
        // An unknown field yields no components at all.
        return stored ? DivideComposite(rules, *stored, value) : std::vector<std::string_view>();
    };
    BinaryWriter writer(*layout, split, bits);
    const auto statusOf = [](BinaryFault fault, int unwritable) {
        // A definition fault gives the same status in both halves, while the status for other
        // faults depends on the half and is passed in.
        return fault == BinaryFault::None         ? 0
               : fault == BinaryFault::Definition ? Status::kDoesNotFit
                                                  : unwritable;
    };
    // Write moves this on past the nodes it has written, so the second call goes on where the
    // first stopped, and a node left at the end was not written.
    const Dunex::Engine::MtfNode* node = tree;
    if (const int status = statusOf(writer.Write(1, layout->ClassRows(), node), Status::kUnwritable))
        return status;
    bits.AlignToByte();
    const int status = statusOf(writer.Write(layout->ClassRows() + 1, layout->RowCount(), node),
                                Status::kBinaryMessageFailed);
    if (status != 0) return status;
    if (node) return Status::kBinaryMessageFailed;  // sets out of order would be lost
    data = bits.Bytes();
    return 0;
}

}  // namespace Legacy
