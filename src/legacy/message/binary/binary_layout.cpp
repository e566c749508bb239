#include "legacy/message/binary/binary_layout.h"

#include <algorithm>

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/catalogue.h"

namespace Legacy {

namespace {

std::optional<ValueEncoding> StoredEncoding(const Catalogue& catalogue, std::string_view fieldId,
                                            std::string_view className) {
    const Model::FieldEncoding* const found = catalogue.Root().encodings.Find(fieldId, className);
    const auto number = [](std::uint32_t stored) { return static_cast<int>(stored); };
    if (!found || number(found->bitSize) < 0) return std::nullopt;
    return ValueEncoding{.type = found->type,
                         .bitSize = number(found->bitSize),
                         .pIncrement = number(found->pIncrement),
                         .qIncrement = number(found->qIncrement),
                         .offset = number(found->offset),
                         .postOffset = number(found->postOffset),
                         .decimalPlaces = number(found->decimalPlaces),
                         .length = number(found->length)};
}

int ClassRowsOf(const Catalogue& catalogue, const Model::Message& message) {
    const Model::Class* const messageClass = catalogue.Root().classes.Find(message.className);
    return messageClass ? static_cast<int>(messageClass->rows.size()) : 0;
}

}  // namespace

const BinaryField* BinarySet::Field(int number) const {
    if (number < 1 || number > static_cast<int>(fields.size())) return nullptr;
    return &fields[static_cast<std::size_t>(number) - 1];
}

int BinarySet::FirstAt(int position) const {
    const auto found = std::ranges::find_if(
        fields, [position](const BinaryField& field) { return field.definition->position == position; });
    return found == fields.end() ? 0 : static_cast<int>(found - fields.begin()) + 1;
}

BinaryLayout::BinaryLayout(const Catalogue& catalogue, const Model::Message& message)
    : BinaryLayout(catalogue.Get<LegacyMessageView>(message).Index(), ClassRowsOf(catalogue, message),
                   [&catalogue](std::string_view fieldId, std::string_view className) {
                       return StoredEncoding(catalogue, fieldId, className);
                   }) {}

BinaryLayout::BinaryLayout(const Shared::DefinitionIndex& index, int classRows, const EncodingOf& encodingOf)
    : index_(index), classRows_(classRows) {
    for (int row = 1; row <= index.RowCount(); ++row) {
        const Shared::IndexedSet& set = Row(row);
        if (set.segmentStart || set.segmentEnd) continue;
        if (set.definition)
            AddSet(*set.definition, encodingOf);
        else
            isComplete_ = false;
    }
}

void BinaryLayout::AddSet(const Shared::SetDefinition& definition, const EncodingOf& encodingOf) {
    const auto [known, isNew] = sets_.try_emplace(&definition);
    if (!isNew) return;
    BinarySet& set = known->second;
    set.positionCount = definition.positionCount;
    for (const Shared::FieldAlternative& alternative : definition.alternatives) {
        BinaryField& field = set.fields.emplace_back(BinaryField{.definition = &alternative});
        const std::optional<ValueEncoding> encoding = encodingOf(alternative.fieldId, alternative.className);
        if (encoding && encoding->type != 'C') {
            field.parts.push_back(*encoding);
            continue;
        }
        isComplete_ = isComplete_ && encoding;
        field.isComposite = true;
        for (const Shared::ComponentNames& component : alternative.components) {
            const std::optional<ValueEncoding> part = encodingOf(component.fieldId, "");
            if (part)
                field.parts.push_back(*part);
            else
                isComplete_ = false;
        }
    }
}

}  // namespace Legacy
