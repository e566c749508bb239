#pragma once

#include <string_view>

namespace Zireru4 {

/// The letter by which definitions know an "OccurrenceCategory".
constexpr char ReadOccurrenceCategory(std::string_view word) {
    if (word == "Mandatory") return 'M';
    if (word == "Conditional") return 'C';
    return 'O';
}

}  // namespace Zireru4
