#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "legacy/message/fields/content.h"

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

/// Without a class that of the first field with the id.
std::optional<ValueEncoding> EncodingOf(const Catalogue& catalogue, std::string_view fieldId,
                                        std::string_view className);

/// What the catalogue says about the values of a field.
struct KnownField {
    const ValueRules& rules;
    const Model::Field* field;  ///< null when the catalogue lacks it

    /// The value is one of those that are listed as legal.
    bool Lists(std::string_view value) const;
};

/// What a number in the message stands for; nothing when the encoding makes no number of it.
std::optional<std::string> UnsignedToText(std::uint32_t raw, const ValueEncoding& encoding);
/// Nothing when the bits cannot say the number. One that the catalogue lists as legal may lose the upper
/// ones: so an angle of nearly 360 degrees becomes 0, and a number below 0 its two's complement.
std::optional<std::uint32_t> TextToUnsigned(std::string_view text, const ValueEncoding& encoding,
                                            const KnownField* field = nullptr);

/// Characters have seven bits. In a text of type 'L' the last one would end it.
bool HasOnlyCodes(std::string_view text, const ValueEncoding& encoding);

/// What keeps a value out of a message; None when its bits can say it.
ErrorCode CheckBits(std::string_view value, const ValueEncoding& encoding, const KnownField& field);

}  // namespace Legacy
