#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "zireru4/store/definition/standard.h"

namespace Zireru4 {

/// A set that may stand anywhere in a message. The engine knows it by its number.
struct SpecialSet {
    std::int32_t number;
    std::string xmlName;
    std::string name;  ///< of the set format
};

/// The sets for unrecognised lines, amplification and narrative, as the standard calls them.
std::array<SpecialSet, 3> GetSpecialSets(const Definition::Standard& standard);

}  // namespace Zireru4
