#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "legacy/message/binary/bits.h"

/// Writes headers in which everything optional is missing, unless a test puts it in.
struct HeaderText {
    Legacy::BitWriter bits;

    HeaderText& Begin(int recipients = 0, bool isCompressed = false) {
        bits.WriteBits(4, 4);
        bits.WriteBit(isCompressed);
        if (isCompressed) bits.WriteBits(1, 2);
        bits.WriteBit(false);
        bits.WriteBit(recipients > 0);
        for (int i = 1; i <= recipients; ++i) {
            bits.WriteBit(i < recipients);
            bits.WriteBit(true);
            bits.WriteBits(77, 24);
            bits.WriteBit(true);
            bits.WriteString7("UNIT", 64);
        }
        bits.WriteBits(0, 1 + 1 + 5);
        return *this;
    }

    /// K01.3 of VMF-6017B, or one with another number.
    HeaderText& Message(bool anotherFollows, std::optional<int> size, int format = 2, bool isReceipt = false,
                        std::uint32_t number = 3) {
        bits.WriteBit(anotherFollows);
        bits.WriteBits(static_cast<std::uint32_t>(format), 4);
        bits.WriteBits(1 | 7 << 1, 5);
        bits.WriteBit(true);
        bits.WriteBits(1, 4);
        bits.WriteBits(number, 7);
        bits.WriteBits(0, 2);  // subtype, file name
        bits.WriteBit(size.has_value());
        if (size) bits.WriteBits(static_cast<std::uint32_t>(*size), 20);
        bits.WriteBits(0, 8 + 4);
        bits.WriteBit(isReceipt);
        if (isReceipt) bits.WriteBitText("", 33 + 1 + 3 + 3);
        bits.WriteBits(0, 1 + 5 + 1);
        return *this;
    }

    std::string End(std::string_view body) {
        bits.WriteBits(0, 5);
        return bits.Bytes() + std::string(body);
    }
};
