#include "legacy/message/binary/binary_layout.h"

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/catalogue.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

BinaryLayout::BinaryLayout(const Catalogue& catalogue, const Model::Message& message) {
    const Model::Class* const messageClass = catalogue.Root().classes.Find(message.className);
    if (messageClass) classRows_ = static_cast<int>(messageClass->rows.size());
    const Shared::DefinitionIndex& index = catalogue.Get<LegacyMessageView>(message).Index();
    for (int row = 1; row <= index.RowCount(); ++row) {
        const Shared::IndexedSet& set = *index.FindSet(row);
        if (set.segmentStart || set.segmentEnd) continue;
        isComplete_ &= set.definition != nullptr;
        if (!set.definition) continue;
        for (const Shared::FieldAlternative& field : set.definition->alternatives) AddField(catalogue, field);
    }
}

const BinaryLayout* BinaryLayout::Of(const OpenMessage& message) {
    const BinaryLayout& layout = message.catalogue.Get<BinaryLayout>(message.stored);
    if (layout.isComplete_) return &layout;
    Log_WriteAt(Here(), "Msg::Msg failed");
    return nullptr;
}

void BinaryLayout::AddField(const Catalogue& catalogue, const Shared::FieldAlternative& definition) {
    const auto [known, isNew] = fields_.try_emplace(&definition);
    if (!isNew) return;
    BinaryField& field = known->second;
    const auto addPart = [&](const std::optional<ValueEncoding>& encoding, const auto& names) {
        const Model::Field* const stored = catalogue.Root().fields.Find(names.fieldId, names.className);
        const auto* const own = catalogue.Root().encodings.Find(names.fieldId, names.className);
        const bool isListed = (stored && (!stored->values.empty() || !stored->ranges.empty())) ||
                              (own && !own->regularExpression.empty());
        if (encoding) field.parts.push_back({*encoding, stored, isListed});
        isComplete_ &= encoding.has_value();
    };
    const std::optional<ValueEncoding> encoding =
        EncodingOf(catalogue, definition.fieldId, definition.className);
    field.isComposite = encoding && encoding->type == 'C';
    if (!field.isComposite) return addPart(encoding, definition);
    for (const Shared::ComponentNames& component : definition.components) {
        addPart(EncodingOf(catalogue, component.fieldId, ""), component);
    }
}

}  // namespace Legacy
