#pragma once

#include <dunex/mtf_node.h>

namespace Zireru4 {

/// The automaton numbers of places that every message has besides its own: behind any set may stand lines
/// that are no set of the message, amplifications and narratives.
enum SpecialPlace : int {
    kUnrecognisedPlace = 995,
    kAmplificationPlace = 996,
    kNarrativePlace = 997,
};

inline bool IsUnrecognised(const Dunex::Engine::MtfNode& set) {
    return set.GetProd() == kUnrecognisedPlace;
}

/// An amplification or narrative, which belongs to the set before it.
inline bool IsRemark(const Dunex::Engine::MtfNode& set) {
    return set.GetProd() == kAmplificationPlace || set.GetProd() == kNarrativePlace;
}

}  // namespace Zireru4
