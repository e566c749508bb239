#include "legacy/message/binary/values.h"

#include <optional>

namespace Legacy {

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
    if (CheckBits(value, encoding) != ErrorCode::None) return BinaryFault::Value;
    switch (encoding.type) {
    case 'B':
        bits.WriteBitText(value, encoding.bitSize);
        return BinaryFault::None;
    case 'F':
        bits.WriteChars7(value, encoding.bitSize / kCharacterBits);
        return BinaryFault::None;
    case 'L':
        bits.WriteString7(value, encoding.bitSize / kCharacterBits);
        return BinaryFault::None;
    case 'U':
        bits.WriteBits(*TextToUnsigned(value, encoding), encoding.bitSize);
        return BinaryFault::None;
    default:
        return BinaryFault::Value;
    }
}

}  // namespace Legacy
