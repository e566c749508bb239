#pragma once

#include <string_view>

#include "legacy/message/fields/content.h"

namespace Legacy {

/// The class that knows the characters of a field; without one of its own that of the message.
const Model::Class& ClassOfField(const ValueRules& rules, std::string_view className);

/// A place in a text that has a wrong character.
struct WrongPlace {
    int line = 0;    ///< how many lines further down
    int column = 0;  ///< how many bytes behind the beginning of that line
};

/// Whether all characters may stand in a field with this mask, and none of them ends the set. `kind` is that
/// of the field. Characters are those of its class, markers those of the message.
std::optional<WrongPlace> FindWrongCharacter(const ValueRules& rules, const Model::Class& fieldClass,
                                             std::string_view value, std::uint32_t mask, char kind);

}  // namespace Legacy
