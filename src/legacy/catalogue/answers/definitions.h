#pragma once

#include <string_view>

#include <dunex/plain_types.h>

#include "api/plain/ownership.h"

/// What a catalogue defines, as records for hosts.
///
/// The answers are 0, or what is missing: 1 the class, 2 the field, 3 a set, 4 the message, 6 a field that
/// the set or composite field names, 15 components, since the field is none that could have them, 101 any
/// component. There is no record then, and -1 stands for a sequence of sets that makes no sense.
namespace Legacy {

class Catalogue;

int MakeClassDefinition(const Catalogue& catalogue, std::string_view className,
                        Owned<CLASS_DEFINITION_T>& result);

int MakeMessageDefinition(const Catalogue& catalogue, std::string_view messageId, std::string_view className,
                          Owned<MESSAGE_DEFINITION_T>& result);

/// Each set of a message once, special sets last.
int MakeSetDefinitions(const Catalogue& catalogue, std::string_view messageId, std::string_view className,
                       Owned<SET_DEFINITION_LIST_T>& result);

int MakeSetDefinition(const Catalogue& catalogue, std::string_view setId, std::string_view className,
                      Owned<SET_DEFINITION_T>& result);

int MakeComponents(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
                   Owned<CMP_FLD_LIST_T>& result);

/// The codes of a field that are values or ranges, in lists of equal length. A field with a template has
/// none: its elements say what is legal.
int MakeLegalValues(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
                    Owned<TEXT_LIST_T>& codes, Owned<TEXT_LIST_T>& items, Owned<TEXT_LIST_T>& explanations);
int MakeRanges(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
               Owned<TEXT_LIST_T>& codes, Owned<TEXT_LIST_T>& items, Owned<TEXT_LIST_T>& explanations);

}  // namespace Legacy
