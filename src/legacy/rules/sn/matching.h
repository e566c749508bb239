#pragma once

#include "legacy/rules/sn/instances.h"
#include "legacy/rules/sn/states.h"

// Which occurrence is compared with which? The subscripts of the two operands say it.

namespace Legacy {

bool sn_has_corresponding(const SN_OPERAND_T& operand);
/// The operand with a letter, or the first one.
const SN_OPERAND_T& sn_pick_corresponding_operand(const SN_OPERAND_LIST_T& operands);
/// The component with ",T"; null for none.
const SN_SUBSCRIPT_T* FindThis(SnSubscripts subscripts);

/// Compares two operands that name fields, within each domain. True when the states belong to the right one.
bool sn_match_items(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                    SnInstances& domains, SnEvaluation& rule);

/// Compares how often the left operand occurs with the fields that the right one names.
bool sn_compare_items(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                      SnInstances& domains, SnEvaluation& rule);

}  // namespace Legacy
