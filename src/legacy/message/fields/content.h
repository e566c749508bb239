#pragma once

#include <string_view>
#include <vector>

#include "legacy/catalogue/answers/value_check.h"
#include "legacy/message/grammar/set_grammar.h"

namespace Legacy {

/// What decides about values beside the definition of their field: the class of the message brings markers
/// and characters.
struct ValueRules {
    const Catalogue& catalogue;
    const Model::Class& messageClass;
};

/// The class that knows the characters of a field; without one of its own that of the message.
const Model::Class& ClassOfField(const ValueRules& rules, std::string_view className);

/// Whether all characters may stand in a field with this mask, and none of them ends the set. `kind` is that
/// of the field. Characters are those of its class, markers those of the message.
std::optional<WrongPlace> FindWrongCharacter(const ValueRules& rules, const Model::Class& fieldClass,
                                             std::string_view value, std::uint32_t mask, char kind);

/// Left out, the field needs a marker in its place, since others follow in its set.
inline bool LeavesGap(const Shared::SetDefinition& set, const Shared::FieldAlternative& field) {
    return !Shared::IsRequired(field.occurrence) && field.position < set.positionCount;
}

/// How well a text fits an entry of a set definition.
struct ContentFit {
    ErrorCode code{};  ///< 0 when it fits
    int bonus = 0;     ///< 30 when the descriptor is right and only the value is wrong

    // Where in the value it is wrong.
    int line = 0;    ///< how many lines further down
    int column = 0;  ///< how many bytes behind the beginning of that line
    int length = 0;  ///< in bytes

    /// Of a composite or template value that could be cut; one for each element.
    std::vector<std::string_view> components;
};

/// Could this text be that field? `descriptor` is empty when the field has none.
ContentFit FitToEntry(const ValueRules& rules, const SetGrammar& set, int entry, std::string_view value,
                      std::string_view descriptor);

}  // namespace Legacy
