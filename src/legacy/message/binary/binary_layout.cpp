/*
 * Works out once per message how each field of its sets is encoded, so that reading need only look
 * a field up. The constructor goes through the rows of the message and AddField turns each field
 * into its parts, one for a plain field and one per component for a composite. Anything missing
 * clears isComplete_, and Of then refuses the whole layout.
 */
#include "legacy/message/binary/binary_layout.h"

#include <algorithm>

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/files/catalogue.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

// In doubt the answer is yes, as for a field or class that is unknown. Listed values settle it
// when there are no ranges; otherwise each digit is tried against the field's character rules.
bool MayHaveDigits(const Catalogue& catalogue, const Model::Field* field) {
    const Model::Class* const fieldClass = field ? catalogue.Root().classes.Find(field->className) : nullptr;
    if (!fieldClass) return true;
    constexpr std::string_view kDigits = "0123456789";
    if (!field->values.empty() && field->ranges.empty()) {
        return std::any_of(field->values.begin(), field->values.end(), [&](std::string_view value) {
            return value.find_first_of(kDigits) != value.npos;
        });
    }
    return std::ranges::any_of(kDigits, [&](const char& digit) {
        return !FindIllegalCharacter({&digit, 1}, *fieldClass, field->characterMask, field->kind);
    });
}

/// Marks the components that the digits of one before them may touch.
template <class Part> void MarkNeighbours(const Catalogue& catalogue, Part part, Part end) {
    // Called once forwards and once backwards, hence the |= that keeps earlier marks. A component
    // that may be empty lets digits through: behind digits, an optional letter component and the
    // one after it are both marked, but with a minimum length of 1 only the first is.
    for (bool isBehindDigits = false; part != end; ++part) {
        const Model::Field* const field = part->encoding.field;
        part->isBesideDigits |= isBehindDigits;
        const bool mayBeEmpty = field && field->minimumLength == 0;
        isBehindDigits = MayHaveDigits(catalogue, field) || (isBehindDigits && mayBeEmpty);
    }
}

}  // namespace

BinaryLayout::BinaryLayout(const Catalogue& catalogue, const Model::Message& message) {
    const Model::Class* const messageClass = catalogue.Root().classes.Find(message.className);
    if (messageClass) classRows_ = static_cast<int>(messageClass->rows.size());
    const Shared::DefinitionIndex& index = catalogue.Get<LegacyMessageView>(message).Index();
    for (int row = 1; row <= index.RowCount(); ++row) {
        const Shared::IndexedSet& set = *index.FindSet(row);
        // The bounds of a segment hold no fields, so a missing definition is no gap there.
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
    // The key is the address of the definition, so a set used in several rows is laid out once,
    // and Field() must be asked with the very same object.
    const auto [known, isNew] = fields_.try_emplace(&definition);
    if (!isNew) return;
    BinaryField& field = known->second;
    std::vector<BinaryPart>& parts = field.parts;
    const auto addPart = [&](const auto& names, std::string_view className) {
        const Model::Field* const stored = catalogue.Root().fields.Find(names.fieldId, names.className);
        const auto* const own = catalogue.Root().encodings.Find(names.fieldId, names.className);
        const bool isListed = (stored && (!stored->values.empty() || !stored->ranges.empty())) ||
                              (own && !own->regularExpression.empty());
        const auto encoding = EncodingOf(catalogue, names.fieldId, className, stored);
        if (encoding) parts.push_back({*encoding, isListed});
        // A part left out here would shift the component numbers, which follow from the place in
        // `parts`; an incomplete layout is never handed out by Of.
        isComplete_ &= encoding.has_value();
    };
    addPart(definition, definition.className);
    field.isComposite = !parts.empty() && parts.front().encoding.type == 'C';
    if (!field.isComposite) return;
    // The entry for the composite itself served only to tell its type; its components take its
    // place.
    parts.clear();
    for (const Shared::ComponentNames& component : definition.components) addPart(component, "");
    MarkNeighbours(catalogue, parts.begin(), parts.end());
    MarkNeighbours(catalogue, parts.rbegin(), parts.rend());
}

}  // namespace Legacy
