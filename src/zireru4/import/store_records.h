#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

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

/// The record of the message that a namespace ends with; there "_" may stand for a blank. Null when none.
MessageData* FindNamedMessage(const SchemaData& baseline, std::string messageName);

/// The fields of a set in which a message tells its name, its standard and its version, and the free text.
struct IdentificationLists {
    std::vector<std::int32_t> messageName, standardName, version, freeText;
};

/// By the word that opens the set's line. Holds the sets of the first message up to the one that tells its
/// name, as far as every other message has them too.
std::map<std::string, IdentificationLists> BuildIdentificationLists(const Definition::Standard& standard);

}  // namespace Zireru4
