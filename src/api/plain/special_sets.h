#pragma once

#include <string_view>

/// Numbers under which trees and findings know the sets that stand outside the sequence of a message
/// definition.
enum SpecialSetNumber : int {
    kUnrecognisedSet = 995,     ///< a line that no set of the message fits
    kSetInformation = 996,      ///< an amplification, such as "AMPN": on the set before it
    kGroupInformation = 997,    ///< a narrative, such as "NARR": on several sets
    kMessageInformation = 998,  ///< remarks, such as "RMKS"; standards have them in the sequence
};

/// What every catalogue calls the set for unrecognised lines.
inline constexpr std::string_view kUnrecognisedSetName = "UNRECOG";
