/*
 * Holds the loops for texts and for writing that go with the inline bit reader. Texts are rows of
 * seven-bit characters, ended by the value 127 only when they are shorter than their limit, and
 * reading, skipping and writing all keep to that rule.
 */
#include "legacy/message/binary/bits.h"

namespace Legacy {

namespace {

constexpr char kEndOfText = 127;

}  // namespace

std::optional<std::string> BitReader::ReadBitText(int count) {
    std::string text;
    for (int i = 0; i < count; ++i) {
        const std::optional<bool> bit = ReadBit();
        if (!bit) return std::nullopt;
        text += *bit ? '1' : '0';
    }
    return text;
}

std::optional<std::string> BitReader::ReadText7(int count, bool mayEndBefore) {
    std::string text;
    for (int i = 0; i < count; ++i) {
        const std::optional<std::uint32_t> character = ReadBits(7);
        if (!character) return std::nullopt;
        if (mayEndBefore && *character == kEndOfText) break;
        text += static_cast<char>(*character);
    }
    // The cut is made after reading, so characters behind the 0 have still been passed.
    return text.substr(0, text.find('\0'));  // some senders fill texts up with characters of value 0
}

bool BitReader::SkipString7(int mostCount) {
    while (mostCount > 0) {
        const int count = std::min(mostCount, 8);  // at once
        const std::uint64_t bits = NextBits();
        std::uint64_t ends = 0x0002'0408'1020'4081;  // the first bit of each character
        // A mark survives only if all seven bits of its character are set, which means the value
        // 127. If the third character is one, bit 14 is the lowest left and 14 + 7 = 21 bits are
        // passed.
        for (int i = 0; i < 7; ++i) ends &= bits >> i;
        // Characters beyond the limit belong to the next item and must not end this text.
        ends &= (std::uint64_t{1} << 7 * count) - 1;
        if (ends != 0) return Skip(std::countr_zero(ends) + 7);
        if (!Skip(7 * count)) return false;
        mostCount -= count;
    }
    return true;
}

void BitWriter::WriteBit(bool bit) {
    // One new byte is enough, since a partly used byte already exists when the position moves to
    // its end.
    if (position_ / 8 == bytes_.size()) bytes_ += '\0';
    if (bit) bytes_[position_ / 8] = static_cast<char>(bytes_[position_ / 8] | 1 << (position_ % 8));
    ++position_;
}

void BitWriter::WriteBits(std::uint32_t value, int count) {
    for (int i = 0; i < count; ++i) WriteBit(value >> i & 1);
}

void BitWriter::WriteBitText(std::string_view bits, int count) {
    for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i)
        WriteBit(i < bits.size() && bits[i] != '0');
}

void BitWriter::WriteChars7(std::string_view text, int count) {
    for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i) {
        WriteBits(i < text.size() ? static_cast<unsigned char>(text[i]) : 0, 7);
    }
}

void BitWriter::WriteString7(std::string_view text, int mostCount) {
    const std::string_view written = text.substr(0, static_cast<std::size_t>(mostCount));
    WriteChars7(written, static_cast<int>(written.size()));
    // With a limit of 3, "AB" gets the end mark and "ABC" does not; both take 21 bits.
    if (written.size() < static_cast<std::size_t>(mostCount)) WriteBits(kEndOfText, 7);
}

}  // namespace Legacy
