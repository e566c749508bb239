#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "legacy/message/binary/bits.h"

namespace Legacy {

/// How a value stands in the bits of a binary message.
struct ValueEncoding {
    char type = 0;  ///< 'B' bits, 'F' text of fixed length, 'L' text with an end, 'U' number
    int bitSize = 0;

    // A number n stands for (n + offset) * pIncrement / qIncrement + postOffset.
    int pIncrement = 1, qIncrement = 1, offset = 0, postOffset = 0;
    int decimalPlaces = 0;
    int length = 0;  ///< a number that becomes longer loses decimals; 0 for any length
};

inline constexpr int kLongestNumber = 32;  ///< in bits

enum class BinaryFault {
    None,
    Definition,  ///< the definition of the message contradicts itself
    EndOfData,
    Value,  ///< a value has no such form, or the tree lacks what must be written
};

/// Reads a value as text; `value` is that of the message when the answer is None.
BinaryFault ReadValue(BitReader& bits, const ValueEncoding& encoding, std::string& value);
/// None, or Value.
BinaryFault WriteValue(BitWriter& bits, const ValueEncoding& encoding, std::string_view value);

/// What a number in the message stands for; nothing when the encoding makes no number of it.
std::optional<std::string> UnsignedToText(std::uint32_t raw, const ValueEncoding& encoding);
std::optional<std::uint32_t> TextToUnsigned(std::string_view text, const ValueEncoding& encoding);

}  // namespace Legacy
