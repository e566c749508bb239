#pragma once

#include <vector>

#include "legacy/rules/sn/instances.h"
#include "legacy/rules/sn/states.h"

// How an answer gets from one level of the message to another: from fields to their sets, from sets to
// segments, and back down to all that stands in them.

namespace Legacy {

/// Puts the instances below what encloses them. That takes their combined state.
void sn_climb_instances(SnInstances& list, SnEvaluation& rule);

/// Gives main instances the states of the condition's places that contain them.
void sn_propagate_states(SnInstances condition, SnInstances& main, SnEvaluation& rule);
/// Gives instances the verdicts that others have: those around them, else those of the same rank.
void sn_transfer_verdicts(SnInstances from, SnInstances& to, SnEvaluation& rule);

/// What encloses the items of both lists most closely; the whole message has no closer one.
SnInstances sn_get_common_domain(const SnInstances& one, const SnInstances& other, SnEvaluation& rule);
SnInstances sn_get_common_domain_of_operands(const SN_OPERAND_T& one, const SN_OPERAND_T& other,
                                             SnEvaluation& rule);

/// Two answers in the order in which they are brought to the places of a rule, and where they meet.
struct SnOrder {
    SnInstances first, second, domain;
};
SnOrder sn_order_by_common_domain(const SnInstances& one, const SnInstances& other, const SnInstances& main,
                                  SnEvaluation& rule);

/// Turns the result of a comparison into verdicts on the main instances.
void sn_take_results(SnInstances& result, SnInstances& main, SnEvaluation& rule);

/// Each instance takes the verdict of the one before it.
void sn_shift_verdicts(SnInstances& list);
/// Drops what stands below the component with a letter.
void sn_prune_corresponding(SnInstances& tree, SnSubscripts subscripts);
/// Moves the answers of a condition with ",P" on by one occurrence.
void sn_reanchor_previous(SnInstances& tree, SnSubscripts subscripts, SnEvaluation& rule);

}  // namespace Legacy
