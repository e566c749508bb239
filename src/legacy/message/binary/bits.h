#pragma once

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

// Binary messages are a row of bits without regard to bytes. The first bit of a byte is its lowest one, and
// so is that of a number. Characters have seven bits.

namespace Legacy {

/// Reads bits. Where the data end too early an operation answers nothing; what it could still read is used
/// up. Quick, as a header is looked for at every byte of long data.
class BitReader {
public:
    explicit BitReader(std::string_view data) : data_(data) {}

    std::optional<bool> ReadBit() {
        const std::optional<std::uint32_t> bit = ReadBits(1);
        return bit ? std::optional(*bit != 0) : std::nullopt;
    }
    /// A number of 0 to 32 bits.
    std::optional<std::uint32_t> ReadBits(int count) {
        assert(0 <= count && count <= 32);
        const std::uint64_t bits = NextBits();
        if (!Skip(count)) return std::nullopt;
        return static_cast<std::uint32_t>(bits & ((std::uint64_t{1} << count) - 1));
    }
    /// False where the data end too early.
    bool Skip(int count) {
        const std::size_t end = position_ + static_cast<std::size_t>(count), last = data_.size() * 8;
        position_ = std::min(end, std::max(last, position_));
        return end <= last;
    }
    /// Bits as "0" and "1".
    std::optional<std::string> ReadBitText(int count);
    // Texts end before the first character of value 0.

    /// Exactly so many characters.
    std::optional<std::string> ReadChars7(int count) { return ReadText7(count, false); }
    /// At most so many characters. One of value 127 ends the text and does not belong to it.
    std::optional<std::string> ReadString7(int mostCount) { return ReadText7(mostCount, true); }
    /// Passes such a text; false where the data end too early.
    bool SkipString7(int mostCount);

    /// Goes on to the next whole byte, if it is inside of one.
    void AlignToByte() { position_ = (position_ + 7) / 8 * 8; }
    std::size_t BitPosition() const { return position_; }
    /// Also true at the end of the data.
    bool OnlyZerosFollow() const {
        const std::string_view rest = data_.substr(std::min(position_ / 8, data_.size()));
        return rest.empty() || (static_cast<unsigned char>(rest.front()) >> position_ % 8 == 0 &&
                                rest.find_first_not_of('\0', 1) == rest.npos);
    }

private:
    std::optional<std::string> ReadText7(int count, bool mayEndBefore);
    /// 57 at least; 0 behind the end of the data.
    std::uint64_t NextBits() const {
        static_assert(std::endian::native == std::endian::little);
        const std::string_view bytes = data_.substr(std::min(position_ / 8, data_.size()), 8);
        std::uint64_t bits = 0;
        if (bytes.size() == sizeof bits) {
            std::memcpy(&bits, bytes.data(), sizeof bits);  // one instruction
        } else {
            std::memcpy(&bits, bytes.data(), bytes.size());
        }
        return bits >> position_ % 8;
    }

    std::string_view data_;
    std::size_t position_ = 0;  ///< in bits
};

/// Writes what BitReader reads. Unused bits of the last byte are 0.
class BitWriter {
public:
    void WriteBit(bool bit);
    void WriteBits(std::uint32_t value, int count);
    /// Every character but "0" is a bit that is set. Cut, or filled up with 0.
    void WriteBitText(std::string_view bits, int count);
    /// Cut, or filled up with characters of value 0.
    void WriteChars7(std::string_view text, int count);
    /// Cut, or ended by a character of value 127.
    void WriteString7(std::string_view text, int mostCount);

    void AlignToByte() { position_ = (position_ + 7) / 8 * 8; }
    std::size_t BitPosition() const { return position_; }
    const std::string& Bytes() const { return bytes_; }

private:
    std::string bytes_;
    std::size_t position_ = 0;  ///< in bits
};

}  // namespace Legacy
