#pragma once

#include "legacy/rules/sn/instances.h"
#include "legacy/rules/sn/states.h"
#include "legacy/rules/sn/tests.h"

// Carry a comparison down the trees of its operands. Each walk leaves a state at every place of the tree that
// it judges and answers the combined one; on its way it uses up the subscripts of the operands.

namespace Legacy {

/// Compares each field of a tree with one value.
SnState traverse_and_evaluate_left(SnInstances& list, SnSubscripts subscripts, SnComparison comparison,
                                   const SnRightSide& right, SnEvaluation& rule);

/// Compares the left operand with the number of the occurrence at hand, ",T", in each domain.
void sn_evaluate_this(const SN_OPERAND_T& left, const SN_OPERAND_T& right, const SN_SUBSCRIPT_T& subscript,
                      SnComparison comparison, SnInstances& domains, SnEvaluation& rule);

/// Compares a count with the numbers that the fields of a tree hold.
SnState traverse_and_count(int count, SnComparison comparison, SnInstances& list, SnSubscripts subscripts,
                           SnEvaluation& rule);
/// Compares how often an operand occurs in a tree with the fields of another tree. Answers the subscript that
/// the last merge went by.
SnSubscriptKind traverse_and_evaluate_subscripts(const SN_OPERAND_T& operand, SnInstances& judged,
                                                 const SnInstances& list, SnSubscripts subscripts,
                                                 SnComparison comparison, SnEvaluation& rule);

/// How the occurrences of two items are compared with each other.
struct SnPairing {
    SnSubscripts left, right;
    SnComparison comparison;

    SnPairing Below(const SnInstances& leftList, const SnInstances& rightList) const {
        return {Legacy::Below(left, leftList), Legacy::Below(right, rightList), comparison};
    }
};

/// Each value on the left with each one on the right.
SnState traverse_and_compare_right(const SnPairing& pairing, SnInstances& left, SnInstances& right,
                                   SnEvaluation& rule);
/// Those of equal rank.
SnState traverse_pairs_corresponding(const SnPairing& pairing, SnInstances& left, SnInstances& right,
                                     SnEvaluation& rule);
/// Each on the left with the one before it on the right. With `rightLed` the states go to the right.
SnState traverse_pairs_previous(const SnPairing& pairing, SnInstances& left, SnInstances& right,
                                bool rightLed, SnEvaluation& rule);

}  // namespace Legacy
