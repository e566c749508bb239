#pragma once

#include <string_view>

#include "legacy/rules/sn/elements.h"

namespace Legacy {

/// What a comparison looks at: an operand that is no item of the message, the text of a field, or how often
/// something occurs.
struct SnValue {
    explicit SnValue(const SnOperand& operand);
    explicit SnValue(int count) : kind(SnOperandKind::Number), number(count) {}
    /// The id is that of the field, "0012/003".
    SnValue(std::string_view ofField, std::string_view id) : text(ofField), fieldId(id) {}

    /// What the text begins with; 0 when that is no number.
    double Number(char decimalPoint) const;

    SnOperandKind kind = SnOperandKind::Item;  ///< `Item`: the text of a field
    double number = 0;                         ///< of a field id the first one
    int secondId = 0;
    int offset = 0;  ///< to the room that is left on the line
    std::string_view text = {}, fieldId = {};
};

/// Compares the value of a field or a count with something; undecided when that makes no sense, or there is
/// no data.
SnState CompareValues(const SnValue& left, SnComparison comparison, const SnValue& right,
                      const Shared::DefinitionIndex& index);

/// Whether a field, with all before it, fits on a line of the message with so many characters more. The name
/// of the set does not count.
SnState FitsOnLine(const SnElement& field, int offset, const SnMessage& message);

}  // namespace Legacy
