#pragma once

namespace Zireru4::Definition {

/// Numbers of places that every message has besides its own: behind any set may stand lines that are no set
/// of the message, amplifications and narratives.
enum SpecialPlace : int {
    kUnrecognisedPlace = 995,
    kAmplificationPlace = 996,
    kNarrativePlace = 997,
    kFreeTextPlace = 998,  ///< only as a set sequence number: a set of free text within the message
};

}  // namespace Zireru4::Definition
