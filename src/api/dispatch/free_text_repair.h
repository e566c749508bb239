#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/plain_types.h>

#include "api/dispatch/text_origin.h"

namespace Dunex::Engine {

struct SetType {
    char letter;                      ///< 'L' linear, 'C' columnar, 'F' free text
    std::vector<bool> freeText = {};  ///< of a linear set: which of its fields are free text
    std::size_t repeated = 0;         ///< how many of these fields repeat, at its end
};

/// The sets of a message by their identifiers.
using SetTypes = std::map<std::string, SetType, std::less<>>;

/// Stands where a set was written over a line end.
inline constexpr char kJoint = 0x7F;

/// Brings a message text into the form that the parsers expect: each set begins on a line of its own, a set
/// of fields stands on one line, with a joint for each of its line ends, and free text and columns keep their
/// lines. `origin` receives where its parts come from.
std::string RepairFreeText(std::string_view text, const SetTypes& types,
                           const CLASS_DEFINITION_T& messageClass, TextOrigin* origin = nullptr);

}  // namespace Dunex::Engine
