#include "legacy/message/binary/bits.h"

#include <algorithm>

namespace Legacy {

namespace {

constexpr char kEndOfText = 127;

/// Some senders fill texts up with characters of value 0.
std::string UpToNull(std::string text) {
    text.resize(std::min(text.find('\0'), text.size()));
    return text;
}

}  // namespace

std::optional<bool> BitReader::ReadBit() {
    if (AtEnd()) return std::nullopt;
    const auto byte = static_cast<unsigned char>(data_[position_ / 8]);
    return byte >> (position_++ % 8) & 1;
}

std::optional<std::uint32_t> BitReader::ReadBits(int count) {
    std::uint64_t value = 0;
    for (int read = 0; read < count;) {
        if (AtEnd()) return std::nullopt;
        const int used = static_cast<int>(position_ % 8);
        const int taken = std::min(8 - used, count - read);
        const std::uint64_t bits =
            static_cast<unsigned char>(data_[position_ / 8]) >> used & ((1u << taken) - 1);
        value |= bits << read;
        read += taken;
        position_ += static_cast<std::size_t>(taken);
    }
    return static_cast<std::uint32_t>(value);
}

std::optional<std::string> BitReader::ReadBitText(int count) {
    std::string text;
    for (int i = 0; i < count; ++i) {
        const std::optional<bool> bit = ReadBit();
        if (!bit) return std::nullopt;
        text += *bit ? '1' : '0';
    }
    return text;
}

std::optional<std::string> BitReader::ReadChars7(int count) {
    std::string text;
    for (int i = 0; i < count; ++i) {
        const std::optional<std::uint32_t> character = ReadBits(7);
        if (!character) return std::nullopt;
        text += static_cast<char>(*character);
    }
    return UpToNull(std::move(text));
}

std::optional<std::string> BitReader::ReadString7(int mostCount) {
    std::string text;
    for (int i = 0; i < mostCount; ++i) {
        const std::optional<std::uint32_t> character = ReadBits(7);
        if (!character) return std::nullopt;
        if (*character == kEndOfText) break;
        text += static_cast<char>(*character);
    }
    return UpToNull(std::move(text));
}

bool BitReader::SkipString7(int mostCount) {
    while (mostCount > 0) {
        if (mostCount >= 8 && position_ / 8 + 8 <= data_.size() && !IsEndAmongNextChars()) {
            position_ += 8 * 7;
            mostCount -= 8;
            continue;
        }
        const std::optional<std::uint32_t> character = ReadBits(7);
        if (!character) return false;
        if (*character == kEndOfText) break;
        --mostCount;
    }
    return true;
}

/// Looks at eight characters at once.
bool BitReader::IsEndAmongNextChars() const {
    std::uint64_t bits = 0;
    for (std::size_t i = 0; i < 8; ++i)
        bits |= std::uint64_t{static_cast<unsigned char>(data_[position_ / 8 + i])} << (8 * i);
    bits >>= position_ % 8;
    std::uint64_t areSet = bits;  // a bit stays when the six behind it are set, too
    for (int i = 1; i < 7; ++i) areSet &= bits >> i;
    constexpr std::uint64_t kFirstBitOfEach = 0x0002'0408'1020'4081;
    return areSet & kFirstBitOfEach;
}

void BitWriter::WriteBit(bool bit) {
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
    if (written.size() < static_cast<std::size_t>(mostCount)) WriteBits(kEndOfText, 7);
}

}  // namespace Legacy
