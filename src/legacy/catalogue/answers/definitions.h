#pragma once

#include <string_view>

#include <dunex/plain_types.h>

#include "api/plain/ownership.h"

/// What a catalogue defines, as records for hosts.
///
/// What is missing stands in the NoAnswer that they throw: 1 the class, 2 the field, 3 a set, 4 the message,
/// 6 a field that the set or composite field names, 15 components, since the field is none that could have
/// them, 101 any component.
namespace Legacy {

class Catalogue;

Owned<CLASS_DEFINITION_T> MakeClassDefinition(const Catalogue& catalogue, std::string_view className);

Owned<MESSAGE_DEFINITION_T> MakeMessageDefinition(const Catalogue& catalogue, std::string_view messageId,
                                                  std::string_view className);

/// Each set of a message once, special sets last.
Owned<SET_DEFINITION_LIST_T> MakeSetDefinitions(const Catalogue& catalogue, std::string_view messageId,
                                                std::string_view className);

Owned<SET_DEFINITION_T> MakeSetDefinition(const Catalogue& catalogue, std::string_view setId,
                                          std::string_view className);

Owned<CMP_FLD_LIST_T> MakeComponents(const Catalogue& catalogue, std::string_view fieldId,
                                     std::string_view className);

/// Lists of equal length.
struct CodeLists {
    Owned<TEXT_LIST_T> codes = {}, items = {}, explanations = {};
};

/// The codes of a field that are values ('V') or ranges ('R'). A field with a template has none: its elements
/// say what is legal.
CodeLists MakeCodeLists(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
                        char kind);

}  // namespace Legacy
