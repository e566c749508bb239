#include "legacy/message/binary/values.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "runtime/ascii.h"

namespace Legacy {

namespace {

constexpr int kCharacterBits = 7;

std::string FormatDecimals(double value, int decimals) {
    char text[400];  // the largest double has 309 digits
    const auto end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, std::max(0, decimals));
    return {text, end.ptr};
}

std::string FormatDecimalsWithinLength(double value, int length, int decimals) {
    decimals = std::clamp(decimals, 0, 30);
    std::string text = FormatDecimals(value, decimals);
    const bool isTooLong = length > 0 && text.size() > static_cast<std::size_t>(length);
    return isTooLong ? FormatDecimals(value, decimals + length - static_cast<int>(text.size())) : text;
}

/// Characters have seven bits. In a text of type 'L' the last one would end it.
bool CanBeWritten(std::string_view text, char type) {
    const int codes = type == 'L' ? 127 : 128;
    return std::ranges::all_of(text, [codes](char c) { return static_cast<unsigned char>(c) < codes; });
}

}  // namespace

std::optional<std::string> UnsignedToText(std::uint32_t raw, const ValueEncoding& encoding) {
    if (encoding.qIncrement == 0) return std::nullopt;
    const double value =
        (static_cast<double>(raw) + encoding.offset) * encoding.pIncrement / encoding.qIncrement +
        encoding.postOffset;
    if (encoding.decimalPlaces == 0) return FormatDecimals(value, 0);
    return FormatDecimalsWithinLength(value, encoding.length, encoding.decimalPlaces);
}

std::optional<std::uint32_t> TextToUnsigned(std::string_view text, const ValueEncoding& encoding) {
    text = Ascii::TrimLeft(text);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size() || encoding.pIncrement == 0)
        return std::nullopt;

    const double raw = std::round((value - encoding.postOffset) * encoding.qIncrement / encoding.pIncrement -
                                  encoding.offset);
    if (!(raw >= std::numeric_limits<std::int32_t>::min() &&
          raw <= std::numeric_limits<std::uint32_t>::max())) {
        return std::nullopt;
    }
    return static_cast<std::uint32_t>(static_cast<std::int64_t>(raw));
}

BinaryFault ReadValue(BitReader& bits, const ValueEncoding& encoding, std::string& value) {
    std::optional<std::string> text;
    switch (encoding.type) {
    case 'B':
        text = bits.ReadBitText(encoding.bitSize);
        break;
    case 'F':
        text = bits.ReadChars7(encoding.bitSize / kCharacterBits);
        break;
    case 'L':
        text = bits.ReadString7(encoding.bitSize / kCharacterBits);
        break;
    case 'U': {
        if (encoding.bitSize > kLongestNumber) return BinaryFault::Value;
        const std::optional<std::uint32_t> raw = bits.ReadBits(encoding.bitSize);
        if (!raw) return BinaryFault::EndOfData;
        text = UnsignedToText(*raw, encoding);
        if (!text) return BinaryFault::Value;
        break;
    }
    default:
        return BinaryFault::Value;
    }
    if (!text) return BinaryFault::EndOfData;
    value = std::move(*text);
    return BinaryFault::None;
}

BinaryFault WriteValue(BitWriter& bits, const ValueEncoding& encoding, std::string_view value) {
    switch (encoding.type) {
    case 'B':
        bits.WriteBitText(value, encoding.bitSize);
        return BinaryFault::None;
    case 'F':
    case 'L':
        if (!CanBeWritten(value, encoding.type)) return BinaryFault::Value;
        if (encoding.type == 'F')
            bits.WriteChars7(value, encoding.bitSize / kCharacterBits);
        else
            bits.WriteString7(value, encoding.bitSize / kCharacterBits);
        return BinaryFault::None;
    case 'U': {
        const std::optional<std::uint32_t> raw = TextToUnsigned(value, encoding);
        if (!raw || encoding.bitSize > kLongestNumber) return BinaryFault::Value;
        bits.WriteBits(*raw, encoding.bitSize);
        return BinaryFault::None;
    }
    default:
        return BinaryFault::Value;
    }
}

}  // namespace Legacy
