#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "legacy/message/fields/content.h"

// What one station types the other one reads, or it is refused: CheckBits answers for whoever judges or
// writes a value.
//
// The bits of a number count from 0 on. Only where the legal values of its field lack that number and have
// its two's complement, it is that number below 0: 7 bits that say 123 are -5 where [-40 THROUGH 50] is
// legal.
//
// A number is sent as one that is read less than one step away. Degrees alone begin anew: where all numbers
// of the bits together make a full turn, a legal angle may be read as the same one a turn away.

namespace Legacy {

/// How a value stands in the bits of a binary message.
struct ValueEncoding {
    char type = 0;  ///< 'B' bits, 'F' text of fixed length, 'L' text with an end, 'U' number
    int bitSize = 0;

    // A number n stands for (n + offset) * pIncrement / qIncrement + postOffset.
    int pIncrement = 1, qIncrement = 1, offset = 0, postOffset = 0;
    int decimalPlaces = 0;
    /// A number that becomes longer loses decimals; 0 for any length. A sign counts only where the field has
    /// no room for it.
    int length = 0;

    // Whose legal values count; null for none.
    const Catalogue* catalogue = nullptr;
    const Model::Field* field = nullptr;
};

// In bits.
inline constexpr int kLongestNumber = 32;
inline constexpr int kCharacterBits = 7;

/// Without a class that of the first field with the id. `field` is null when the catalogue lacks it.
std::optional<ValueEncoding> EncodingOf(const Catalogue& catalogue, std::string_view fieldId,
                                        std::string_view className, const Model::Field* field);

/// What a number in the message stands for; nothing when the encoding makes no number of it.
std::optional<std::string> UnsignedToText(std::uint32_t raw, const ValueEncoding& encoding);
/// Nothing when no number in the message stands for it.
std::optional<std::uint32_t> TextToUnsigned(std::string_view text, const ValueEncoding& encoding);

/// What keeps a value out of a message; None when its bits can say it.
ErrorCode CheckBits(std::string_view value, const ValueEncoding& encoding);

}  // namespace Legacy
