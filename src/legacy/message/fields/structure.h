#pragma once

#include <string_view>

#include "legacy/catalogue/answers/value_check.h"
#include "legacy/message/fields/content.h"

namespace Legacy {

/// The class that knows the characters of a field; without one of its own that of the message.
const Model::Class& ClassOfField(const ValueRules& rules, std::string_view className);

/// Whether all characters may stand in a field with this mask, and none of them ends the set. `kind` is that
/// of the field. Characters are those of its class, markers those of the message.
std::optional<WrongPlace> FindWrongCharacter(const ValueRules& rules, const Model::Class& fieldClass,
                                             std::string_view value, std::uint32_t mask, char kind);

}  // namespace Legacy
