#pragma once

#include <dunex/mtf_node.h>

#include "zireru4/store/definition/place_numbers.h"

namespace Zireru4 {

using enum Definition::SpecialPlace;

inline bool IsUnrecognised(const Dunex::Engine::MtfNode& set) {
    return set.GetProd() == kUnrecognisedPlace;
}

/// An amplification or narrative, which belongs to the set before it.
inline bool IsRemark(const Dunex::Engine::MtfNode& set) {
    return set.GetProd() == kAmplificationPlace || set.GetProd() == kNarrativePlace;
}

}  // namespace Zireru4
