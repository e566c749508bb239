#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "shared/message_view/definition_index.h"

namespace Legacy {

/// A field of a set that must have this very value.
struct ForcedValue {
    int position = 0;
    std::string value;
    bool operator==(const ForcedValue&) const = default;
};

/// Whether the value begins with the name of something that hosts fill in themselves, such as "Month".
bool ForcesNothing(std::string_view forced);

/// What the definition forces on the set of a row, by position. A set can stand at several rows and tell by
/// such a value which one is meant.
std::vector<ForcedValue> ForcedValuesOf(const Shared::DefinitionIndex& index, const Shared::IndexedSet& row);

}  // namespace Legacy
