#pragma once

#include <dunex/identifiers.h>

#include "zireru4/store/definition/standard.h"
#include "zireru4/store/records.h"

// What an import writes into the stores beside the definition itself.

namespace Zireru4 {

void ApplyStandardIdentity(Definition::Standard& standard, const Dunex::Engine::SchemaReference& identity);

/// Describes the baseline and its messages in its schema data store. A message that it knows keeps its record
/// with dates and templates.
void AddMessageRecords(SchemaData& baseline, const Definition::Standard& standard,
                       const Dunex::Engine::SchemaReference& identity);

}  // namespace Zireru4
