#pragma once

#include <cstddef>
#include <cstdint>

#include "zireru4/store/definition/standard.h"
#include "zireru4/store/records.h"

namespace Zireru4 {

/// Raise it with every change of a struct that lies in stores, also when only its members change places.
/// Stores of another layout are not opened; their baselines are imported anew.
inline constexpr std::uint32_t kStoreLayout = 1;

template <class... Stored> inline constexpr std::size_t kTotalSize = (sizeof(Stored) + ...);

// Stops whoever forgets. Other machines have other sizes, and stores of their own.
static_assert(
    sizeof(void*) != 8 ||
        kTotalSize<SchemaData, MessageData, TemplateData, IdentifyingFields, Definition::Standard,
                   Definition::MessageFormat, Definition::SegmentStructure, Definition::Alternative,
                   Definition::SetFormatPosition, Definition::SetFormat, Definition::FieldFormatPosition,
                   Definition::AssignedFieldFormat, Definition::FieldFormat, Definition::ElementalFieldFormat,
                   Definition::CompositeFieldFormat, Definition::Entry::Individual,
                   Definition::Entry::ListEntry, Definition::Entry::Instructive,
                   Definition::Entry::Range::Integer, Definition::Entry::Range::Decimal,
                   Definition::Entry::Range::AlphaNumeric> == 4128,
    "A struct that lies in stores has changed: raise kStoreLayout, then put the new sum here.");

}  // namespace Zireru4
