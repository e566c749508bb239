#include "legacy/rules/sn/states.h"

#include <algorithm>

#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

using enum SnState;

/// In the order of the states: violated, holds, undecided; the target chooses the row, the source the column.
using MergeTable = SnState[3][3];
constexpr MergeTable kSomeOrNone = {
    {Violated, Holds, Violated}, {Holds, Holds, Holds}, {Violated, Holds, Undecided}};
constexpr MergeTable kEach = {
    {Violated, Violated, Violated}, {Violated, Holds, Undecided}, {Violated, Undecided, Undecided}};
constexpr MergeTable kOr = {
    {Violated, Holds, Undecided}, {Holds, Holds, Holds}, {Undecided, Holds, Undecided}};
constexpr MergeTable kAndOfLeaves = {
    {Violated, Violated, Violated}, {Violated, Holds, Holds}, {Violated, Holds, Undecided}};

void Merge(SN_INSTANCE_T& target, const SN_INSTANCE_T& source, const MergeTable& table) {
    target.state = table[static_cast<int>(target.state)][static_cast<int>(source.state)];
}

void MergeAll(SnInstances& target, const SnInstances& source, const MergeTable& table) {
    for (std::size_t i = 0; i < std::min(target.size(), source.size()); ++i) {
        Merge(target[i], source[i], table);
        MergeAll(target[i].children, source[i].children, table);
    }
}

/// All must agree: one violation decides, and then anything that holds.
template <class Value>
Value Combine(const SnInstances& list, Value SN_INSTANCE_T::*member, Value first, Value second, Value none) {
    bool hasSecond = false;
    for (const SN_INSTANCE_T& instance : list) {
        if (instance.*member == first) return first;
        hasSecond |= instance.*member == second;
    }
    return hasSecond ? second : none;
}

}  // namespace

std::vector<SN_SUBSCRIPT_T> sn_collect_subscripts(const SN_OPERAND_T& operand) {
    std::vector<SN_SUBSCRIPT_T> subscripts;
    const auto add = [&](const SnSubscript& subscript, SnLevel level, int number) {
        if (subscript) subscripts.push_back({subscript, level, number});
    };
    for (const SN_SEGMENT_REF_T& segment : operand.segments)
        add(segment.subscript, SnLevel::Segment, segment.set);
    add(operand.setSubscript, SnLevel::Set, operand.set);
    add(operand.groupSubscript, SnLevel::FieldGroup, 1);
    add(operand.fieldSubscript, SnLevel::Field, operand.field);
    return subscripts;
}

bool HasSubscript(SnSubscripts subscripts, SnSubscriptKind kind) {
    return std::ranges::find(subscripts, kind, &SN_SUBSCRIPT_T::Kind) != subscripts.end();
}

const SN_SUBSCRIPT_T* FindLetter(SnSubscripts subscripts) {
    const auto found = std::ranges::find_if(subscripts, &SnSubscript::IsLetter, &SN_SUBSCRIPT_T::subscript);
    return found == subscripts.end() ? nullptr : &*found;
}

bool sn_same_correlation(SnSubscripts subscripts, SnSubscripts others) {
    const SN_SUBSCRIPT_T* letter = FindLetter(subscripts);
    return letter && HasSubscript(others, letter->Kind());
}

void sn_check_no_subscripts(const SN_OPERAND_T& operand) {
    if (sn_collect_subscripts(operand).empty()) return;
    Log_WriteAt(Here(), "illegal use of subscript");
    throw SnFailure{-1};
}

bool MatchesFirst(SnSubscripts subscripts, const SnInstances& list) {
    return !subscripts.empty() && !list.empty() && subscripts[0].Matches(list[0]);
}

SnSubscripts Below(SnSubscripts subscripts, const SnInstances& list) {
    return MatchesFirst(subscripts, list) ? subscripts.subspan(1) : subscripts;
}

SnState sn_combine_states(SnSubscripts subscripts, SnInstances& list) {
    const SnSubscriptKind kind = subscripts.empty() ? SnSubscriptKind::None : subscripts[0].Kind();
    const bool isOwn = MatchesFirst(subscripts, list);
    const bool meansNone = kind == SnSubscriptKind::Zero && isOwn;
    if (kind != SnSubscriptKind::Some && !meansNone)
        return Combine(list, &SN_INSTANCE_T::state, Violated, Holds, Undecided);

    SnState state = Combine(list, &SN_INSTANCE_T::state, Holds, Violated, Undecided);
    if (meansNone && state != Undecided) state = state == Holds ? Violated : Holds;
    if (isOwn) {
        for (SN_INSTANCE_T& instance : list) instance.state = state;
    }
    return state;
}

SnVerdict sn_combine_verdicts(const SnInstances& list) {
    return Combine(list, &SN_INSTANCE_T::verdict, SnVerdict::Broken, SnVerdict::Satisfied,
                   SnVerdict::Undecided);
}

SnState sn_recompute_states(SnInstances& list, SnSubscripts subscripts) {
    for (SN_INSTANCE_T& instance : list) {
        if (!instance.children.empty()) instance.state = sn_recompute_states(instance.children, subscripts);
    }
    return sn_combine_states(subscripts, list);
}

SnState sn_combine_this(SnInstances& list, SnSubscripts subscripts) {
    const SnSubscripts below = Below(subscripts, list);
    for (SN_INSTANCE_T& instance : list) {
        if (!instance.children.empty()) instance.state = sn_combine_this(instance.children, below);
    }
    return sn_combine_states(subscripts, list);
}

void sn_set_states(SnInstances& list, SnState state) {
    for (SN_INSTANCE_T& instance : list) {
        instance.state = state;
        sn_set_states(instance.children, state);
    }
}

void sn_negate_states(SnInstances& list) {
    for (SN_INSTANCE_T& instance : list) {
        if (instance.state != Undecided) instance.state = instance.state == Holds ? Violated : Holds;
        sn_negate_states(instance.children);
    }
}

void sn_merge_states(SnInstances& target, const SnInstances& source, SnSubscriptKind kind) {
    const bool someOrNone = kind == SnSubscriptKind::Some || kind == SnSubscriptKind::Zero;
    MergeAll(target, source, someOrNone ? kSomeOrNone : kEach);
}

void sn_or_states(SnInstances& target, const SnInstances& source) {
    MergeAll(target, source, kOr);
}

void sn_and_leaf_states(SnInstances& target, const SnInstances& source) {
    for (std::size_t i = 0; i < std::min(target.size(), source.size()); ++i) {
        if (target[i].children.empty() || source[i].children.empty()) {
            Merge(target[i], source[i], kAndOfLeaves);
        } else {
            sn_and_leaf_states(target[i].children, source[i].children);
        }
    }
}

void sn_mark_exempt(SnInstances& list) {
    for (SN_INSTANCE_T& instance : list) {
        if (instance.state != Holds) instance.verdict = SnVerdict::Satisfied;
        sn_mark_exempt(instance.children);
    }
}

}  // namespace Legacy
