/*
 * Reduces a chain of evaluated conditions to a single answer, with "&" binding more closely than
 * "/". sn_evaluate_condition_list goes over the chain once for each connector and hands neighbours
 * to MergeInto. That merges them occurrence by occurrence when their subscripts correlate, and
 * otherwise at the places where both meet. An answer that still concerns the right operand is
 * settled last, when all merging is done.
 */
#include "legacy/rules/sn/condition_list.h"

#include <algorithm>
#include <optional>

#include "legacy/rules/sn/levels.h"
#include "legacy/rules/sn/states.h"

namespace Legacy {

namespace {

// The condition must be set. For the right operand only the first entry of `operands` counts, and
// without one there are no subscripts.
std::vector<SN_SUBSCRIPT_T> SubscriptsOf(const SnAnswer& answer) {
    const SN_CONDITION_T& condition = *answer.condition;
    if (!answer.ofRightOperand) return sn_collect_subscripts(condition.operand);
    if (condition.operands.empty()) return {};
    return sn_collect_subscripts(condition.operands.front().operand);
}

SnInstances MergeElements(SnInstances one, const SnInstances& other, SnConnector connector) {
    if (connector == SnConnector::And) {
        sn_merge_states(one, other, SnSubscriptKind::None);
    } else {
        sn_or_states(one, other);
    }
    return one;
}

/// Both answers go to the places where they meet, and are merged there.
SnInstances sn_merge_condition_results(const SnInstances& one, const SnInstances& other,
                                       SnConnector connector, const SnInstances& main, SnEvaluation& rule) {
    SnOrder order = sn_order_by_common_domain(one, other, main, rule);
    // Each answer needs its own copy of the common places to propagate into, so the domain is
    // copied before either is filled.
    SnInstances merged = order.domain;
    sn_propagate_states(std::move(order.first), merged, rule);
    sn_propagate_states(std::move(order.second), order.domain, rule);
    return MergeElements(std::move(merged), order.domain, connector);
}

/// Occurrences with the same letter are merged one by one.
SnInstances sn_merge_corresponding_results(SnInstances one, SnInstances other, SnSubscripts ofOne,
                                           SnSubscripts ofOther, SnConnector connector, SnEvaluation& rule) {
    sn_prune_corresponding(one, ofOne);
    sn_prune_corresponding(other, ofOther);
    // The first element stands for its whole list, so neither list may be empty here.
    const SnInstances common = sn_get_common_domain({one.front().Alone()}, {other.front().Alone()}, rule);
    if (common.empty()) return {};
    const SnItem item = ItemOf(common.front(), rule);
    // Lifts both lists to the common item, so that like is merged with like. A list that runs
    // empty on the way ends its loop.
    for (SnInstances* list : {&one, &other}) {
        while (!list->empty() && ItemOf(list->front(), rule) != item) sn_climb_instances(*list, rule);
    }
    return MergeElements(std::move(one), other, connector);
}

void MergeInto(SnAnswer& one, SnAnswer other, SnConnector connector, const SnInstances& main,
               SnEvaluation& rule) {
    // An answer without places is neutral under both connectors: the other one is kept whole, with
    // its condition and flag.
    if (one.places.empty()) {
        one = std::move(other);
    } else if (!other.places.empty()) {
        // Must be read before ofRightOperand changes below, because that flag picks the operand.
        // The merged answer keeps the condition of `one`.
        const std::vector<SN_SUBSCRIPT_T> ofOne = SubscriptsOf(one), ofOther = SubscriptsOf(other);
        one.places = sn_same_correlation(ofOne, ofOther)
                         ? sn_merge_corresponding_results(std::move(one.places), std::move(other.places),
                                                          ofOne, ofOther, connector, rule)
                         : sn_merge_condition_results(one.places, other.places, connector, main, rule);
        one.ofRightOperand |= other.ofRightOperand;
    }
}

/// With its operands exchanged, a comparison holds when one of the occurrences with the letter does.
void SettleRightOperand(SnAnswer& answer) {
    if (!answer.ofRightOperand) return;
    std::vector<SN_SUBSCRIPT_T> subscripts = SubscriptsOf(answer);
    std::erase_if(subscripts,
                  [](const SN_SUBSCRIPT_T& subscript) { return !subscript.subscript.IsLetter(); });
    for (SN_SUBSCRIPT_T& subscript : subscripts) subscript.subscript = {SnSubscriptKind::Some};
    // Only the last letter counts; the minimum keeps last() within range when there is none.
    const SnSubscripts last = SnSubscripts(subscripts).last(std::min<std::size_t>(subscripts.size(), 1));
    sn_recompute_states(answer.places, last);
    answer.ofRightOperand = false;
}

}  // namespace

// connectors[i] stands behind answers[i], so both lists need the same length. For A & B / C & D
// the first pass merges B into A and D into C, leaving two answers with "/" between them, which
// the second pass merges.
SnAnswer sn_evaluate_condition_list(std::vector<SnAnswer> answers, std::vector<SnConnector> connectors,
                                    const SnInstances& main, SnEvaluation& rule) {
    // "&" goes before "/": first each run of answers with "&" between them becomes one.
    for (const SnConnector pass : {SnConnector::And, SnConnector::Or}) {
        std::size_t kept = 0;
        for (std::size_t next = 1; next < answers.size(); ++next) {
            if (connectors[kept] == pass) {
                MergeInto(answers[kept], std::move(answers[next]), pass, main, rule);
            } else if (++kept != next) {
                // Closes the gap left by merged answers; the check above avoids moving an answer
                // onto itself.
                answers[kept] = std::move(answers[next]);
            }
            // The kept answer now ends where the consumed one did, so it takes over the connector
            // behind that one.
            connectors[kept] = connectors[next];
        }
        answers.resize(kept + 1);
    }
    SettleRightOperand(answers.front());
    return std::move(answers.front());
}

}  // namespace Legacy
