/*
 * Writes numbers and texts into a growing byte buffer and reads them back from its position, which
 * each successful call moves on. Numbers take four bytes, highest first; a text is its length with
 * the NUL, then its bytes. Functions answer 0 on success.
 */
#include "runtime/byte_codec.h"

#include <cstdlib>
#include <cstring>
#include <limits>

namespace {

constexpr std::uint32_t kNullText = 0xFFFFFFFF;
constexpr std::uint32_t kGrowth = 1024;

std::uint32_t BytesLeft(const CS_BUFFER_T& buffer) {
    return buffer.position < buffer.capacity ? buffer.capacity - buffer.position : 0;
}

}  // namespace

int CS_Reserve(CS_BUFFER_T* buffer, std::uint32_t bytes) {
    // Added in 64 bits, so that the sum cannot wrap.
    const std::uint64_t end = std::uint64_t{buffer->position} + bytes;
    if (end <= buffer->capacity) return 0;

    // Rounds up to whole steps: with capacity 1024 and an end of 1026 one step is added, which
    // gives 2048.
    const std::uint64_t steps = (end - buffer->capacity + kGrowth - 1) / kGrowth;
    const std::uint64_t capacity = buffer->capacity + steps * kGrowth;
    if (capacity > std::numeric_limits<std::uint32_t>::max()) return kCannotEncode;
    void* data = std::realloc(buffer->data, capacity);
    // The old block and the buffer's fields are still unchanged here.
    if (!data) return kCannotEncode;

    buffer->data = static_cast<unsigned char*>(data);
    std::memset(buffer->data + buffer->capacity, 0, capacity - buffer->capacity);
    buffer->capacity = static_cast<std::uint32_t>(capacity);
    return 0;
}

int CS_Encode_U32(CS_BUFFER_T* buffer, std::uint32_t number) {
    if (const int status = CS_Reserve(buffer, 4)) return status;
    for (int shift = 24; shift >= 0; shift -= 8) {
        buffer->data[buffer->position++] = static_cast<unsigned char>(number >> shift);
    }
    return 0;
}

int CS_Encode_String(CS_BUFFER_T* buffer, const char* text) {
    if (!text) return CS_Encode_U32(buffer, kNullText);

    const std::size_t length = std::strlen(text) + 1;
    // Keeps the length from colliding with the mark for a null text. "AB" is stored with length 3.
    if (length >= kNullText) return kCannotEncode;
    const auto bytes = static_cast<std::uint32_t>(length);
    if (const int status = CS_Encode_U32(buffer, bytes)) return status;
    if (const int status = CS_Reserve(buffer, bytes)) return status;
    std::memcpy(buffer->data + buffer->position, text, bytes);
    buffer->position += bytes;
    return 0;
}

int CS_Decode_U32(CS_BUFFER_T* buffer, std::uint32_t* number) {
    if (BytesLeft(*buffer) < 4) return kCannotDecode;
    *number = 0;
    for (int i = 0; i < 4; ++i) *number = *number << 8 | buffer->data[buffer->position++];
    return 0;
}

int CS_Decode_String(CS_BUFFER_T* buffer, char** text) {
    *text = nullptr;
    const std::uint32_t start = buffer->position;
    std::uint32_t length = 0;
    if (const int status = CS_Decode_U32(buffer, &length)) return status;
    // A null text is a success, so callers must go by the status, not by the pointer.
    if (length == kNullText) return 0;

    // The length counts the NUL at the end of the text; data from outside may lack it.
    if (length <= BytesLeft(*buffer)) *text = static_cast<char*>(std::malloc(std::size_t{length} + 1));
    if (!*text) {
        // Reached for a length beyond the buffer and for failed memory alike; the position goes
        // back to before the length.
        buffer->position = start;
        return kCannotDecode;
    }
    std::memcpy(*text, buffer->data + buffer->position, length);
    (*text)[length] = '\0';
    buffer->position += length;
    return 0;
}
