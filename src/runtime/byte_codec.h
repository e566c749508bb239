#pragma once

#include <cstdint>

#include <dunex/mtf_node.h>

// Big-endian numbers and texts in a CS_BUFFER_T, whose position moves on. What fails reads nothing.

inline constexpr int kCannotEncode = -99001;  ///< no memory, or too much for a buffer
inline constexpr int kCannotDecode = -99010;  ///< the bytes are damaged or end too early

int CS_Reserve(CS_BUFFER_T* buffer, std::uint32_t bytes);
int CS_Encode_U32(CS_BUFFER_T* buffer, std::uint32_t number);
int CS_Encode_String(CS_BUFFER_T* buffer, const char* text);  ///< null is kept apart from the empty text

int CS_Decode_U32(CS_BUFFER_T* buffer, std::uint32_t* number);
int CS_Decode_String(CS_BUFFER_T* buffer, char** text);  ///< allocated with malloc
