#pragma once

#include <cstdint>

/// What a row of a message definition is: the bits of MESSAGE_AUTOMAT_T::flags.
enum RowFlag : std::uint32_t {
    kRepeats = 1,
    kBeginsSegment = 2,  ///< or a choice in it
    kSegmentStart = 4,   ///< "(START)"
    kSegmentEnd = 8,     ///< "(END)"
};
