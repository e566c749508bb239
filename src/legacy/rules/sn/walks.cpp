/*
 * Carries comparisons down trees of instances: a walk calls itself on the children of an instance,
 * judges the fields at the leaves and leaves its states in the tree. On the way back
 * sn_combine_states makes one state of a list, by the subscripts of that level, and this becomes
 * the state of the instance above. The pair walks descend to the level where occurrences are
 * matched and leave the values there to traverse_and_compare_right, which hands one left value at
 * a time to traverse_and_compare_values. A This subscript puts an occurrence number in place of a
 * value, and SnFailure ends a walk that meets it too high up.
 */
#include "legacy/rules/sn/walks.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "legacy/rules/sn/subtrees.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/text_numbers.h"

namespace Legacy {

namespace {

// Leaves the walk by exception, so callers need no state for the instance at hand.
[[noreturn]] void FailOfThis() {
    Log_WriteAt(Here(), "illegal use of this subscript, it shall always be at the last component");
    throw SnFailure{-1};
}

/// The field of a leaf whose value comparisons may look at. A set in place of a field lacks it.
const SN_FIELD_T* ComparableField(const SN_INSTANCE_T& leaf, const SnEvaluation& rule) {
    // Null covers a missing field, one without a definition and a faulty one alike. Callers turn
    // it into Undecided, not into Violated.
    const SN_FIELD_T* field = FieldOf(leaf, rule);
    return field && field->definition && !field->faulty ? field : nullptr;
}

/// A field with ",T" stands for the number of its occurrence in place of its value.
bool MeansFieldOccurrence(SnSubscripts subscripts, const SnInstances& list) {
    // The order matters: subscripts[0] is read only after MatchesFirst has answered true.
    return MatchesFirst(subscripts, list) && subscripts[0].Kind() == SnSubscriptKind::This &&
           subscripts[0].level == SnLevel::Field;
}

/// Compares the right-hand fields with one value of the left-hand side.
SnState traverse_and_compare_values(const SnPairing& pairing, std::string_view value,
                                    const SN_INSTANCE_T& left, SnInstances& list, SnEvaluation& rule) {
    const SnSubscripts below = Below(pairing.right, list);
    const bool meansOccurrence = MeansFieldOccurrence(pairing.right, list);
    for (SN_INSTANCE_T& instance : list) {
        rule.work.Count();
        // The tree may still hold states for an earlier left value, since
        // traverse_and_compare_right walks the same right-hand list again for each one. Undecided
        // is also the answer for fields skipped below.
        instance.state = SnState::Undecided;
        if (!instance.children.empty()) {
            // The left subscripts are empty from here on, as the left side is down to a single
            // value.
            instance.state = traverse_and_compare_values({{}, below, pairing.comparison}, value, left,
                                                         instance.children, rule);
            continue;
        }
        const SN_FIELD_T* field = ComparableField(instance, rule);
        // Equal firstSet and firstField mark the left field itself, which turns up here when both
        // operands cover it. It stays Undecided instead of being compared with itself.
        const bool isSame = left.firstSet == instance.firstSet && left.firstField == instance.firstField;
        if (!field || isSame) continue;
        // Must live until the comparison is done, because the right side is given a view of it.
        // Occurrence 2 is compared as the text "2".
        const std::string occurrence = meansOccurrence ? std::to_string(instance.occurrence) : "";
        instance.state =
            sn_compare_value(value, pairing.comparison,
                             SnRightSide(meansOccurrence ? std::string_view(occurrence) : field->value),
                             rule.index.classDefinition.no_data_marker, {});
    }
    return sn_combine_states(pairing.right, list);
}

/// Judges a tree by the places of the component whose occurrence counts.
void traverse_and_evaluate_this(const SN_SUBSCRIPT_T& subscript, SnComparison comparison,
                                const SnInstances& list, SnInstances& judged, SnSubscripts subscripts,
                                SnEvaluation& rule) {
    for (const SN_INSTANCE_T& instance : list) {
        // Each place judges a copy of the tree with its states wiped, so that the result for one
        // occurrence number stays apart from the others until they are joined.
        SnInstances copy = judged;
        sn_set_states(copy, SnState::Undecided);
        if (!instance.children.empty()) {
            if (subscript.Matches(instance)) {
                Log_WriteAt(Here(),
                            "illegal use of the this subscript,  it should be used at the last component");
                throw SnFailure{-1};
            }
            traverse_and_evaluate_this(subscript, comparison, instance.children, copy, subscripts, rule);
        } else if (subscript.Matches(instance)) {
            // The answer is dropped, as the states at the leaves of the copy are what counts. For
            // occurrence 3 the whole left tree is compared with the number 3.
            traverse_and_evaluate_left(copy, subscripts, comparison, SnRightSide(instance.occurrence), rule);
        }
        // Joins the places leaf by leaf. A place that did not match takes part too, with a copy
        // that is Undecided throughout.
        sn_and_leaf_states(judged, copy);
    }
}

/// Compares pairs of two lists one level down; what has no partner is undecided.
template <class Compare> void ForPairs(SnInstances& left, SnInstances& right, const Compare& compare) {
    for (std::size_t i = 0; i < left.size(); ++i) {
        // Both sides need children, because compare works on the lists below. With three on the
        // left and two on the right, left[2] has no partner.
        if (i < right.size() && !left[i].children.empty() && !right[i].children.empty()) {
            left[i].state = compare(left[i].children, right[i].children);
        } else {
            left[i].state = SnState::Undecided;
            // compare has not been down there, so the children get their state here.
            sn_set_states(left[i].children, SnState::Undecided);
        }
    }
}

bool HasLetter(SnSubscripts subscripts, const SnInstances& list) {
    return MatchesFirst(subscripts, list) && subscripts[0].subscript.IsLetter();
}

/// Compares two instances with all that stands below them.
void CompareTwo(const SnPairing& pairing, SN_INSTANCE_T& left, SN_INSTANCE_T& right, SnEvaluation& rule) {
    // The walk takes lists, so each instance becomes a list of its own. It still stands on the
    // same level, which is why the pairing is passed on with its subscripts not yet used up.
    SnInstances ofLeft = TakeOut(left), ofRight = TakeOut(right);
    traverse_and_compare_right(pairing, ofLeft, ofRight, rule);
    // Puts the instances back in their lists, with the states that the walk has written into both.
    left = std::move(ofLeft[0]);
    right = std::move(ofRight[0]);
}

}  // namespace

SnState traverse_and_evaluate_left(SnInstances& list, SnSubscripts subscripts, SnComparison comparison,
                                   const SnRightSide& right, SnEvaluation& rule) {
    const SnSubscripts below = Below(subscripts, list);
    for (SN_INSTANCE_T& instance : list) {
        rule.work.Count();
        if (!instance.children.empty()) {
            instance.state = traverse_and_evaluate_left(instance.children, below, comparison, right, rule);
            continue;
        }
        const SN_FIELD_T* field = ComparableField(instance, rule);
        // Shorter works with the offset of the right side, not with a value, so it is sorted out
        // before sn_compare_value.
        instance.state =
            !field ? SnState::Undecided
            : comparison == SnComparison::Shorter
                ? sn_check_remaining(instance, right.offset, rule)
                : sn_compare_value(field->value, comparison, right, rule.index.classDefinition.no_data_marker,
                                   field->definition->fieldId);
    }
    return sn_combine_states(subscripts, list);
}

void sn_evaluate_this(const SN_OPERAND_T& left, const SN_OPERAND_T& right, const SN_SUBSCRIPT_T& subscript,
                      SnComparison comparison, SnInstances& domains, SnEvaluation& rule) {
    const std::vector<SN_SUBSCRIPT_T> subscripts = sn_collect_subscripts(left);
    for (SN_INSTANCE_T& domain : domains) {
        SnInstances places = sn_build_subtree(right, domain, rule);
        // Without an occurrence of the right operand the domain itself is the one place whose
        // number is compared.
        if (places.empty()) places.push_back(domain.Alone());
        // The tree of the left operand replaces the children of the domain. The walk writes its
        // states there, and sn_combine_this reads them afterwards.
        domain.children = sn_build_subtree(left, domain, rule);
        traverse_and_evaluate_this(subscript, comparison, places, domain.children, subscripts, rule);
        domain.state = sn_combine_this(domain.children, subscripts);
    }
}

SnState traverse_and_count(int count, SnComparison comparison, SnInstances& list, SnSubscripts subscripts,
                           SnEvaluation& rule) {
    const bool meansOccurrence =
        MatchesFirst(subscripts, list) && subscripts[0].Kind() == SnSubscriptKind::This;
    for (SN_INSTANCE_T& instance : list) {
        rule.work.Count();
        if (!instance.children.empty()) {
            // An occurrence number is compared at a leaf, so This on a level with children ends
            // the evaluation.
            if (meansOccurrence) FailOfThis();
            instance.state =
                traverse_and_count(count, comparison, instance.children, Below(subscripts, list), rule);
            continue;
        }
        // Other than ComparableField, this lets a faulty field through.
        const SN_FIELD_T* field = FieldOf(instance, rule);
        const int number = meansOccurrence ? instance.occurrence : field ? ToInt32(field->value) : 0;
        // The count is the left side of the comparison. An occurrence has its number even where
        // the field is missing, so a missing field gives Undecided only if its value was wanted.
        instance.state = !field && !meansOccurrence                  ? SnState::Undecided
                         : CompareNumbers(count, comparison, number) ? SnState::Holds
                                                                     : SnState::Violated;
    }
    return sn_combine_states(subscripts, list);
}

SnSubscriptKind traverse_and_evaluate_subscripts(const SN_OPERAND_T& operand, SnInstances& judged,
                                                 const SnInstances& list, SnSubscripts subscripts,
                                                 SnComparison comparison, SnEvaluation& rule) {
    sn_set_states(judged, SnState::Undecided);
    // An empty list passes this test too and ends the descent like a list of leaves.
    if (std::ranges::all_of(list, [](const SN_INSTANCE_T& instance) { return instance.children.empty(); }))
        return sn_compare_count_with_field(operand, judged, subscripts, list, comparison,
                                           SnSubscriptKind::None, rule);

    const SnSubscriptKind own = MatchesFirst(subscripts, list) ? subscripts[0].Kind() : SnSubscriptKind::None;
    SnSubscriptKind merge = SnSubscriptKind::None;
    for (const SN_INSTANCE_T& instance : list) {
        // In a list that mixes both, leaves add nothing to the result.
        if (instance.children.empty()) continue;
        if (own == SnSubscriptKind::This) FailOfThis();
        // The call wipes the states it is given, while judged holds the merge of the earlier
        // branches; hence a copy for each branch.
        SnInstances copy = judged;
        // One occurrence that holds is enough also for what stands below.
        const SnSubscripts below = own == SnSubscriptKind::Some ? subscripts : Below(subscripts, list);
        merge = traverse_and_evaluate_subscripts(operand, copy, instance.children, below, comparison, rule);
        // Some and Zero on this level outrank what came back from below. Otherwise the lower level
        // decides how the branch is merged, and the last branch gives the answer for the caller.
        if (own == SnSubscriptKind::Some || own == SnSubscriptKind::Zero) merge = own;
        sn_merge_states(judged, copy, merge);
    }
    return merge;
}

SnState traverse_and_compare_right(const SnPairing& pairing, SnInstances& left, SnInstances& right,
                                   SnEvaluation& rule) {
    const SnSubscripts below = Below(pairing.left, left);
    const bool meansOccurrence = MeansFieldOccurrence(pairing.left, left);
    for (SN_INSTANCE_T& instance : left) {
        rule.work.Count();
        if (!instance.children.empty()) {
            // The right list goes down whole, so each left field meets all of the right side. The
            // states on the right are written anew each time and finally belong to the last field
            // compared.
            instance.state = traverse_and_compare_right({below, pairing.right, pairing.comparison},
                                                        instance.children, right, rule);
        } else if (instance.kind == SnLevel::Field) {
            const SN_FIELD_T* field = ComparableField(instance, rule);
            const std::string occurrence = meansOccurrence ? std::to_string(instance.occurrence) : "";
            // A null field must not be touched here; the text chosen for it goes unused, as its
            // state becomes Undecided.
            const std::string_view value =
                !field || meansOccurrence ? std::string_view(occurrence) : field->value;
            instance.state = field ? traverse_and_compare_values(pairing, value, instance, right, rule)
                                   : SnState::Undecided;
        }
    }
    return sn_combine_states(pairing.left, left);
}

SnState traverse_pairs_corresponding(const SnPairing& pairing, SnInstances& left, SnInstances& right,
                                     SnEvaluation& rule) {
    // A letter on the left marks the level where occurrences are matched: left[0] with right[0],
    // left[1] with right[1]. Levels above it are only walked down in step.
    if (HasLetter(pairing.left, left)) {
        for (std::size_t i = 0; i < left.size(); ++i) {
            // Stays for an instance without a partner; CompareTwo overwrites it for the others.
            left[i].state = SnState::Undecided;
            if (i < right.size()) CompareTwo(pairing, left[i], right[i], rule);
        }
    } else {
        const SnPairing below = pairing.Below(left, right);
        ForPairs(left, right, [&](SnInstances& ofLeft, SnInstances& ofRight) {
            return traverse_pairs_corresponding(below, ofLeft, ofRight, rule);
        });
    }
    return sn_combine_states(pairing.left, left);
}

SnState traverse_pairs_previous(const SnPairing& pairing, SnInstances& left, SnInstances& right,
                                bool rightLed, SnEvaluation& rule) {
    // The calls of front() below need at least one instance.
    if (left.empty() || right.empty()) return SnState::Undecided;
    const SnPairing below = pairing.Below(left, right);
    // On this level the pairs shift by one: of three on each side, left[1] meets right[0] and
    // left[2] meets right[1], while right[2] has no partner. Below it equal ranks go together
    // again.
    if (MatchesFirst(pairing.right, right) && pairing.right[0].Kind() == SnSubscriptKind::Previous) {
        // The first occurrence has none before it.
        SnInstances first = TakeOut(left.front());
        sn_set_states(first, SnState::Undecided);
        if (HasLetter(pairing.left, left)) {
            // The second bound keeps right[i - 1] inside the list when the left side is longer.
            for (std::size_t i = 1; i < left.size() && i <= right.size(); ++i)
                CompareTwo(pairing, left[i], right[i - 1], rule);
        } else {
            // ForPairs matches equal indexes, so dropping the first left instance yields the
            // shift: others[0] is left[1] and meets right[0].
            SnInstances others(std::make_move_iterator(left.begin() + 1),
                               std::make_move_iterator(left.end()));
            ForPairs(others, right, [&](SnInstances& ofLeft, SnInstances& ofRight) {
                return traverse_pairs_corresponding(below, ofLeft, ofRight, rule);
            });
            // The instances were moved out and must be back in place before the states are
            // combined.
            std::ranges::move(others, left.begin() + 1);
        }
        left.front() = std::move(first[0]);
        return rightLed ? sn_combine_states(pairing.right, right) : sn_combine_states(pairing.left, left);
    }
    if (rightLed) {
        // Above the shifted level each right instance is judged against the children of the first
        // left one. If that has none, the call answers Undecided.
        for (SN_INSTANCE_T& instance : right) {
            instance.state =
                instance.children.empty()
                    ? SnState::Undecided
                    : traverse_pairs_previous(below, left.front().children, instance.children, true, rule);
        }
        return sn_combine_states(pairing.right, right);
    }
    // The Previous subscript stands further down; until then equal ranks go together.
    ForPairs(left, right, [&](SnInstances& ofLeft, SnInstances& ofRight) {
        return traverse_pairs_previous(below, ofLeft, ofRight, false, rule);
    });
    return sn_combine_states(pairing.left, left);
}

}  // namespace Legacy
