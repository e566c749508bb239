/*
 * Moves answers between the levels of the message, so that conditions and statements judged at
 * different places can meet. The basic step is sn_climb_instances: it replaces a list by the
 * occurrences of the enclosing item and hangs the old list below them, with the states combined.
 * Other functions repeat this step until two lists share an item or one contains the other, at the
 * latest at the message. They depend on lists that are in message order and hold a single item,
 * whose first instance is asked for it. Lists that are climbed are taken by value, since climbing
 * rebuilds them.
 */
#include "legacy/rules/sn/levels.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <utility>

#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

bool IsInFields(const SN_INSTANCE_T& group, const SN_INSTANCE_T& instance) {
    // A repetition that stands for none, with 0 and 0, contains no real field, but does contain
    // itself.
    return group.firstField <= instance.firstField && instance.firstField <= group.lastField &&
           (instance.kind != SnLevel::FieldGroup || instance.lastField <= group.lastField);
}

bool Contains(const SN_INSTANCE_T& around, const SN_INSTANCE_T& instance) {
    switch (around.kind) {
    case SnLevel::Message:
        return true;
    case SnLevel::Segment:
        // A segment must also end within the one around it. For sets and fields the place where
        // they begin is enough.
        return around.firstSet <= instance.firstSet && instance.firstSet <= around.lastSet &&
               (instance.kind != SnLevel::Segment || instance.lastSet <= around.lastSet);
    case SnLevel::Set:
        return instance.kind != SnLevel::Segment && instance.firstSet == around.firstSet;
    case SnLevel::FieldGroup:
        return (instance.kind == SnLevel::Field || instance.kind == SnLevel::FieldGroup) &&
               instance.firstSet == around.firstSet && IsInFields(around, instance);
    // A field contains nothing, not even itself, so answers on fields have to climb before they
    // can be passed on by containment.
    default:
        return false;
    }
}

/// Message order.
auto PlaceOf(const SN_INSTANCE_T& instance) {
    return std::tuple(instance.firstSet, instance.firstField);
}

// Tells a walk through an ordered list when to stop and go on to the next place. Nothing lies
// behind the message.
bool LiesBehind(const SN_INSTANCE_T& instance, const SN_INSTANCE_T& place) {
    if (place.kind == SnLevel::Message) return false;
    return instance.firstSet > place.lastSet ||
           (place.kind == SnLevel::FieldGroup && instance.firstSet == place.firstSet &&
            instance.firstField > place.lastField);
}

/// The instances of a list that may be contained in another one: those that begin within its sets.
std::span<SN_INSTANCE_T> Within(const SN_INSTANCE_T& around, SnInstances& list) {
    // Looks at sets only, by binary search, so the result may hold too much: callers still check
    // the ends or fields of what they get.
    if (around.kind == SnLevel::Message) return list;
    const auto first = std::ranges::lower_bound(list, around.firstSet, {}, &SN_INSTANCE_T::firstSet);
    const auto last =
        std::ranges::upper_bound(first, list.end(), around.lastSet, {}, &SN_INSTANCE_T::firstSet);
    return {first, last};
}

/// Puts runs of instances below the domains that contain them.
void sn_hook_to_domains(SnInstances& domains, SnInstances instances) {
    // Both lists are in message order, so a single pass is enough. Instances that stand before a
    // domain and in none are dropped.
    auto next = instances.begin();
    for (SN_INSTANCE_T& domain : domains) {
        while (next != instances.end() && PlaceOf(*next) < PlaceOf(domain)) ++next;
        const auto end = std::find_if_not(
            next, instances.end(), [&](const SN_INSTANCE_T& instance) { return Contains(domain, instance); });
        // A domain that contains nothing keeps the state it was made with, which is undecided.
        if (next == end) continue;
        domain.children.assign(std::make_move_iterator(next), std::make_move_iterator(end));
        domain.state = sn_combine_states({}, domain.children);
        next = end;
    }
}

SnItem ItemOf(const SnInstances& list, const SnEvaluation& rule) {
    return ItemOf(list.front(), rule);
}

bool IsMessage(const SnItem& item) {
    return item.level == SnLevel::Message;
}

/// Whether an item is another one or encloses it.
bool Encloses(const SnItem& outer, SnItem inner, const SnEvaluation& rule) {
    while (inner != outer && !IsMessage(inner)) inner = EnclosingItem(inner, rule);
    // The message encloses itself, so the climb has to stop there: without that, an item that is
    // not around the inner one would never end it.
    return inner == outer;
}

/// Whether an item has occurrences in a tree.
bool HoldsItem(const SnInstances& tree, const SnItem& item, SnEvaluation& rule) {
    if (tree.empty()) return false;
    rule.work.Count(tree.size());
    // The first instance speaks for its list, but each subtree has to be searched, because some
    // places may have nothing below them.
    return ItemOf(tree, rule) == item || std::ranges::any_of(tree, [&](const SN_INSTANCE_T& instance) {
               return HoldsItem(instance.children, item, rule);
           });
}

/// Gives an instance and what stands below it the result for one place.
void TakeResult(SN_INSTANCE_T& main, SN_INSTANCE_T& result) {
    // The cast needs SnState and SnVerdict to keep the same order: Violated becomes Broken, Holds
    // becomes Satisfied, and Undecided stays so.
    main.verdict = static_cast<SnVerdict>(result.state);
    main.children = std::exchange(result.children, {});
    // Below the place, the answer of each instance becomes its verdict, and its state is replaced
    // by that of the main place. The lambda is handed to itself to be able to recurse.
    const auto settle = [&](const auto& self, SnInstances& list) -> void {
        for (SN_INSTANCE_T& instance : list) {
            instance.verdict = static_cast<SnVerdict>(instance.state);
            instance.state = main.state;
            self(self, instance.children);
        }
    };
    settle(settle, main.children);
}

}  // namespace

void sn_climb_instances(SnInstances& list, SnEvaluation& rule) {
    if (list.empty() || list.front().kind == SnLevel::Message) return;
    // Lists all enclosing occurrences, including those without any of the old instances, so the
    // new list can be longer than the old one.
    SnInstances domains = AllInstances(EnclosingItem(ItemOf(list, rule), rule), rule);
    sn_hook_to_domains(domains, std::move(list));
    list = std::move(domains);
}

void sn_propagate_states(SnInstances condition, SnInstances& main, SnEvaluation& rule) {
    bool hasTaken = main.empty();
    // Climbs until some place of the condition contains a main place. Answers for set 3 do not
    // reach segment 4, but one step up segment 2 is around both. The message contains everything,
    // so the loop ends there at the latest.
    while (!hasTaken && !condition.empty()) {
        auto next = main.begin();
        for (const SN_INSTANCE_T& place : condition) {
            // The position is kept from one place to the next, which makes each round one walk
            // through the main list. It begins anew after a climb.
            for (; next != main.end() && !LiesBehind(*next, place); ++next) {
                rule.work.Count();
                if (!Contains(place, *next)) continue;
                next->state = place.state;
                hasTaken = true;
            }
        }
        if (!hasTaken) sn_climb_instances(condition, rule);
    }
}

void sn_transfer_verdicts(SnInstances from, SnInstances& to, SnEvaluation& rule) {
    if (from.empty() || to.empty()) return;
    bool hasTaken = false;
    for (const SN_INSTANCE_T& source : from) {
        for (SN_INSTANCE_T& target : Within(source, to)) {
            // A segment that reaches beyond the source is not part of it, although it begins
            // there.
            if (source.kind != SnLevel::Message && target.lastSet > source.lastSet) continue;
            target.verdict = source.verdict;
            hasTaken = true;
        }
    }
    if (hasTaken) return;

    const SnItem item = ItemOf(to, rule);
    // No source was around a target, so the targets lie further out. The source climbs until both
    // lists are of the same item.
    while (ItemOf(from, rule) != item) {
        if (from.front().kind == SnLevel::Message) {
            Log_WriteAt(Here(), "the componentens are not in the same message");
            throw SnFailure{-1};
        }
        sn_climb_instances(from, rule);
        if (from.empty()) {
            for (SN_INSTANCE_T& instance : to) instance.verdict = SnVerdict::Undecided;
            return;
        }
        // Climbing combines states only. The verdicts of the new places have to be made from those
        // below.
        for (SN_INSTANCE_T& instance : from) instance.verdict = sn_combine_verdicts(instance.children);
    }
    // Both lists now hold the same item in message order, so equal indexes mean equal places.
    for (std::size_t i = 0; i < std::min(from.size(), to.size()); ++i) to[i].verdict = from[i].verdict;
}

SnInstances sn_get_common_domain(const SnInstances& one, const SnInstances& other, SnEvaluation& rule) {
    if (one.empty() || other.empty()) return {};
    SnItem item = ItemOf(other, rule);
    // Starts at the item of the second list and goes outwards. For set 3 and segment 4 it passes
    // segment 4, which is not around set 3, and ends at segment 2. An item that already occurs
    // within the tree of the first list will do as well. Fields are passed over, as they can hold
    // nothing.
    while (item.level == SnLevel::Field ||
           !(Encloses(item, ItemOf(one, rule), rule) || HoldsItem(one, item, rule)))
        item = EnclosingItem(item, rule);
    return AllInstances(item, rule);
}

SnInstances sn_get_common_domain_of_operands(const SN_OPERAND_T& one, const SN_OPERAND_T& other,
                                             SnEvaluation& rule) {
    // Where one of the operands has no places, the common domain is empty too.
    const SnInstances ofOne = sn_get_operand_instances(one, rule),
                      ofOther = sn_get_operand_instances(other, rule);
    const bool areFields = !ofOne.empty() && !ofOther.empty() && ofOne.front().kind == SnLevel::Field;
    // A field cannot be compared with itself.
    if (areFields && ItemOf(ofOne, rule) == ItemOf(ofOther, rule)) throw SnFailure{-3};
    return sn_get_common_domain(ofOne, ofOther, rule);
}

SnOrder sn_order_by_common_domain(const SnInstances& one, const SnInstances& other, const SnInstances& main,
                                  SnEvaluation& rule) {
    SnInstances domain = sn_get_common_domain(one, other, rule);
    if (domain.empty()) return {one, other, {}};
    const SnItem item = ItemOf(domain, rule);
    // An answer that shares a closer level with the rule's own places goes there first.
    const auto bringCloser = [&](const SnInstances& answer, const SnInstances& rest, SnOrder& order) {
        SnInstances closer = sn_get_common_domain(answer, main, rule);
        // The closer level must lie within the common domain or be that domain. Otherwise the
        // answer would be carried further out than needed.
        if (closer.empty() || !Encloses(item, ItemOf(closer, rule), rule)) return false;
        sn_propagate_states(answer, closer, rule);
        order.domain = sn_get_common_domain(rest, closer, rule);
        order.first = std::move(closer);
        order.second = rest;
        return true;
    };
    SnOrder order;
    // Callers cannot expect the order they passed: when the second answer is the one brought
    // closer, it becomes `first`. With no places in `main` neither is moved, and the common domain
    // is used.
    if (bringCloser(one, other, order) || bringCloser(other, one, order)) return order;
    return {one, other, std::move(domain)};
}

void sn_take_results(SnInstances& result, SnInstances& main, SnEvaluation& rule) {
    if (result.empty() || main.empty()) return;
    if (ItemOf(result, rule) == ItemOf(main, rule)) {
        for (SN_INSTANCE_T& place : result) {
            rule.work.Count();
            // Finds the place by binary search, so `main` must be in message order. Results for
            // places that are not in it are left out.
            const auto same = std::ranges::lower_bound(main, PlaceOf(place), {}, PlaceOf);
            if (same != main.end() && PlaceOf(*same) == PlaceOf(place)) TakeResult(*same, place);
        }
    } else if (std::ranges::any_of(result,
                                   [](const SN_INSTANCE_T& place) { return !place.children.empty(); })) {
        // The results may be for an outer item with the main places further down. Each step goes
        // one level inwards until the items are equal or nothing stands below.
        for (SN_INSTANCE_T& place : result) sn_take_results(place.children, main, rule);
    } else {
        for (SN_INSTANCE_T& place : result) {
            rule.work.Count();
            // A result without a tree holds for every main place within it. There are no children
            // to hand out, so several places can take the same one.
            for (SN_INSTANCE_T& instance : Within(place, main)) {
                if (Contains(place, instance)) TakeResult(instance, place);
            }
        }
    }
}

void sn_shift_verdicts(SnInstances& list) {
    // Goes from the end, so each verdict is read before it is overwritten. Broken, Satisfied,
    // Satisfied becomes Undecided, Broken, Satisfied.
    for (std::size_t i = list.size(); i-- > 0;)
        list[i].verdict = i ? list[i - 1].verdict : SnVerdict::Undecided;
}

void sn_prune_corresponding(SnInstances& tree, SnSubscripts subscripts) {
    if (subscripts.empty()) return;
    const bool isLetter = subscripts[0].subscript.IsLetter() && MatchesFirst(subscripts, tree);
    for (SN_INSTANCE_T& instance : tree) {
        // Below a letter the occurrences have been paired, so the paired place is to be named and
        // what stands under it goes. Other levels are kept and searched further down.
        if (isLetter) {
            instance.children.clear();
        } else {
            sn_prune_corresponding(instance.children, Below(subscripts, tree));
        }
    }
}

namespace {

/// Copies the instances of a component out of a tree. Places above which it is missing are undecided.
void sn_copy_at_level(SnInstances& tree, const SN_SUBSCRIPT_T& component, SnInstances& found) {
    if (!tree.empty() && component.Matches(tree.front())) {
        // Copies, so the tree itself keeps its instances; it is the places above them that may
        // change.
        found.insert(found.end(), tree.begin(), tree.end());
        return;
    }
    for (SN_INSTANCE_T& instance : tree) {
        if (instance.children.empty()) instance.state = SnState::Undecided;
        sn_copy_at_level(instance.children, component, found);
    }
}

}  // namespace

void sn_reanchor_previous(SnInstances& tree, SnSubscripts subscripts, SnEvaluation& rule) {
    // Searched from the back: where several steps have P, the innermost one is shifted.
    const auto last = std::ranges::find(subscripts.rbegin(), subscripts.rend(), SnSubscriptKind::Previous,
                                        &SN_SUBSCRIPT_T::Kind);
    if (last == subscripts.rend()) return;
    SnInstances shifted;
    sn_copy_at_level(tree, *last, shifted);
    if (shifted.empty()) return;
    // Each place takes the answer and the tree of the one before it, and the first has none to
    // take. From the end, nothing is overwritten before it is moved on: Holds, Violated, Holds
    // becomes Undecided, Holds, Violated.
    for (std::size_t i = shifted.size(); i-- > 0;) {
        shifted[i].state = i ? shifted[i - 1].state : SnState::Undecided;
        shifted[i].children = i ? std::move(shifted[i - 1].children) : SnInstances();
    }
    while (shifted.front().kind != tree.front().kind && shifted.front().number != tree.front().number &&
           shifted.front().kind != SnLevel::Message) {
        sn_climb_instances(shifted, rule);
        for (SN_INSTANCE_T& instance : shifted) {
            const auto own = std::ranges::find_if(
                subscripts, [&](const SN_SUBSCRIPT_T& subscript) { return subscript.Matches(instance); });
            // Climbing has combined the states without regard to subscripts. Where the new level
            // has one of its own, they are combined again by it.
            instance.state = sn_combine_states(
                own == subscripts.end() ? SnSubscripts() : SnSubscripts(own, 1), instance.children);
        }
    }
    tree = std::move(shifted);
}

}  // namespace Legacy
