#pragma once

#include <span>
#include <vector>

#include "legacy/rules/sn/instances.h"

// How what a rule says of several places becomes one answer. This is not the usual logic of three values:
// hosts know which messages pass, so the tables stay as they are.

namespace Legacy {

/// A subscript of an operand, with the component behind which it stands.
struct SN_SUBSCRIPT_T {
    SnSubscript subscript;
    SnLevel level;
    int number;  ///< of the component, as in its instances

    SnSubscriptKind Kind() const { return subscript.kind; }
    bool Matches(const SN_INSTANCE_T& instance) const {
        return level == instance.kind && number == instance.number;
    }
};

/// The subscripts of an operand from the outside in. Walks use them up.
using SnSubscripts = std::span<const SN_SUBSCRIPT_T>;

std::vector<SN_SUBSCRIPT_T> sn_collect_subscripts(const SN_OPERAND_T& operand);
bool HasSubscript(SnSubscripts subscripts, SnSubscriptKind kind);
/// The first letter; null for none.
const SN_SUBSCRIPT_T* FindLetter(SnSubscripts subscripts);
/// Whether the first letter of one list is in the other.
bool sn_same_correlation(SnSubscripts subscripts, SnSubscripts others);
/// Fails when the operand has a subscript.
void sn_check_no_subscripts(const SN_OPERAND_T& operand);

/// True when the first subscript belongs to the items of the list.
bool MatchesFirst(SnSubscripts subscripts, const SnInstances& list);
/// What is left of the subscripts below a list.
SnSubscripts Below(SnSubscripts subscripts, const SnInstances& list);

/// One state for a list: all must hold, or with ",N" one, with ",0" none. These two are then the state of
/// each member.
SnState sn_combine_states(SnSubscripts subscripts, SnInstances& list);
SnVerdict sn_combine_verdicts(const SnInstances& list);
/// Combines from the bottom up. `sn_combine_this` uses the subscripts up on its way down.
SnState sn_recompute_states(SnInstances& list, SnSubscripts subscripts);
SnState sn_combine_this(SnInstances& list, SnSubscripts subscripts);

void sn_set_states(SnInstances& list, SnState state);
void sn_negate_states(SnInstances& list);
/// Brings the states of one tree to another, place by place.
void sn_merge_states(SnInstances& target, const SnInstances& source, SnSubscriptKind kind);
void sn_or_states(SnInstances& target, const SnInstances& source);
void sn_and_leaf_states(SnInstances& target, const SnInstances& source);
/// Places where the condition does not hold are not reported.
void sn_mark_exempt(SnInstances& list);

}  // namespace Legacy
