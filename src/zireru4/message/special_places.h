#pragma once

#include <dunex/mtf_node.h>

#include "api/plain/special_sets.h"

namespace Zireru4 {

inline bool IsUnrecognised(const Dunex::Engine::MtfNode& set) {
    return set.GetProd() == kUnrecognisedSet;
}

/// An amplification or narrative, which belongs to the set before it.
inline bool IsRemark(const Dunex::Engine::MtfNode& set) {
    return set.GetProd() == kSetInformation || set.GetProd() == kGroupInformation;
}

}  // namespace Zireru4
