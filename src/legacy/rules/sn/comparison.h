#pragma once

#include "legacy/rules/sn/answers.h"

namespace Legacy {

/// Compares the values of a left operand, or how often it occurs, with a right operand. The top of
/// evaluation.h says which occurrence is compared with which.
///
/// The answer tells what was found in each place where the operands meet, and inside of it for each element
/// of the left one. It is empty when an operand has no place in the message. A field without a set belongs to
/// `ownSet`.
SnAnswer Compare(const SnPath& left, SnComparison comparison, const SnOperand& right, int ownSet,
                 bool isCondition, const SnSearch& search);

}  // namespace Legacy
