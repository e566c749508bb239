#pragma once

#include <string>
#include <string_view>

#include "legacy/message/binary/bits.h"
#include "legacy/message/fields/binary_value.h"

namespace Legacy {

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

}  // namespace Legacy
