#pragma once

#include "legacy/rules/sn/answers.h"

namespace Legacy {

/// Compares the values of a left operand, or how often it occurs, with a right operand.
///
/// Which occurrence is compared with which? Each with each, within the closest item around both, and all must
/// fit. Subscripts change that:
///
///     [6],AF1 = [8],AF1     those of equal rank: the first with the first, and so on
///     [6]F1,A = [8]F1,A     the same, set by set, and then the fields in two such sets
///     [6]F1 = [8],AF1       one that fits all of the left operand is enough
///     [6],AF1 = [6],PF1     each with the one before it
///     ",N" and ",0"         one must fit, or none
///
/// The answer tells what was found in each place where the operands meet, and inside of it for each element
/// of the left one. It is empty when an operand has no place in the message. A field without a set belongs to
/// `ownSet`.
SnAnswer Compare(const SnPath& left, SnComparison comparison, const SnOperand& right, int ownSet,
                 bool isCondition, const SnSearch& search);

}  // namespace Legacy
