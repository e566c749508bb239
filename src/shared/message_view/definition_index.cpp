/*
 * Answers questions about a loaded definition without changing it: which set a number means, which
 * value is forced on a field, and what marks missing data. Texts are returned as views, so the
 * index and its definition must outlive them.
 */
#include "shared/message_view/definition_index.h"

#include <algorithm>

namespace Shared {

const SetDefinition& IndexedSet::Definition() const {
    // Never deleted, so that the reference stays valid even while the program shuts down.
    static const auto& none = *new SetDefinition;
    return definition ? *definition : none;
}

const IndexedSet* DefinitionIndex::FindSet(int number) const {
    if (number >= 1 && number <= RowCount())
        return &sets[static_cast<std::size_t>(number + kSpecialSets - 1)];
    // With fewer sets than special numbers, this keeps the index below within the vector.
    const int count = std::min(kSpecialSets, static_cast<int>(sets.size()));
    if (number < kUnrecognisedSet || number >= kUnrecognisedSet + count) return nullptr;
    return &sets[static_cast<std::size_t>(number - kUnrecognisedSet)];
}

std::optional<std::string_view> DefinitionIndex::ForcedValue(const IndexedSet& set,
                                                             const FieldAlternative& field, int row) const {
    const auto valueOf = [](const DefaultValue& found) {
        return found.operatorCode == '!' ? std::optional(found.value) : std::nullopt;
    };
    // The first match ends the search even if it forces nothing: one without '!' here hides a '!'
    // of the set.
    for (const DefaultValue& known : defaults) {
        if (known.setNumber == row && known.position == field.position) return valueOf(known);
    }
    if (!set.definition) return std::nullopt;
    for (const DefaultValue& known : set.definition->defaults) {
        if (known.position == field.position) return valueOf(known);
    }
    return std::nullopt;
}

std::string_view DefinitionIndex::NoDataMarker(const FieldAlternative& field) const {
    // A reference, because the view returned points at this very character; a copy would be gone
    // by then.
    const char& marker = classDefinition.no_data_marker;
    return field.noDataMarker.empty() ? std::string_view(&marker, marker != 0) : field.noDataMarker;
}

}  // namespace Shared
