#pragma once

#include <string_view>

#include "runtime/ascii.h"

namespace Zireru4 {

/// The letter by which definitions know an "OccurrenceCategory".
constexpr char ReadOccurrenceCategory(std::string_view text) {
    const std::string_view word = Ascii::Trim(text);
    if (word == "Mandatory") return 'M';
    if (word == "Conditional") return 'C';
    return 'O';
}

}  // namespace Zireru4
