/*
 * Turns the path of an operand into a tree of occurrences below a place in the message. `Build`
 * looks at the kind of the place and hands over to the builder for segments, sets or field groups,
 * which calls `Build` again for what lies below its instances. The path is handed on by value, so
 * each branch uses up its own copy. Children are filled in first, levels between are put in after
 * that where need be, and subscripts choose last.
 */
#include "legacy/rules/sn/subtrees.h"

#include <algorithm>
#include <iterator>

#include "legacy/rules/sn/levels.h"
#include "runtime/ascii.h"

namespace Legacy {

namespace {

bool Chooses(const SnSubscript& subscript) {
    return subscript.kind == SnSubscriptKind::Last || subscript.kind == SnSubscriptKind::Number;
}

bool HasData(const SN_INSTANCE_T& instance, const SnEvaluation& rule) {
    const SN_FIELD_T* field = FieldOf(instance, rule);
    return !field || field->value.empty() || field->value[0] != rule.index.classDefinition.no_data_marker;
}

/// Keeps the last instance of an item, or one with a number, wherever the tree lists them.
void sn_select_by_subscript(SnInstances& list, const SnSubscript& subscript, SnLevel level, int number,
                            const SnEvaluation& rule) {
    if (!Chooses(subscript) || list.empty()) return;
    if (list.front().kind != level || list.front().number != number) {
        // The list holds another item, so the wanted one stands further down. Each parent then
        // chooses for itself: the last one is the last within its parent, not in the whole tree.
        for (SN_INSTANCE_T& instance : list)
            sn_select_by_subscript(instance.children, subscript, level, number, rule);
        return;
    }
    auto chosen = std::prev(list.end());
    if (subscript.kind == SnSubscriptKind::Number) {
        int rest = subscript.value;
        // Instances without data do not use up the number, as `--rest` runs only behind `HasData`.
        // With number 2 and data, no data, data, `rest` is 1 after the first, still 1 after the
        // second, and 0 at the third, which is taken.
        chosen = std::ranges::find_if(
            list, [&](const SN_INSTANCE_T& instance) { return HasData(instance, rule) && --rest == 0; });
    }
    SnInstances kept;
    // With too few instances `chosen` is the end, and the list becomes empty. The chosen one must
    // be moved out before the list is replaced, for it lives in there.
    if (chosen != list.end()) kept.push_back(std::move(*chosen));
    list = std::move(kept);
}

/// The part of an operand's path that is still ahead.
struct Path {
    const SN_OPERAND_T* operand;
    std::size_t segment = 0;  ///< the next one
    bool set = true, group = true, field = true;
    bool chooses = true;  ///< the field's subscript has not chosen a repetition yet

    bool HasSegment() const { return segment < operand->segments.size(); }
    bool HasSet() const { return set && operand->set; }
    bool HasGroup() const { return group && operand->fieldGroup; }
    bool HasField() const { return field && operand->field; }
};

SnInstances Build(Path path, const SN_INSTANCE_T& place, SnEvaluation& rule);

/// Where the next thing stands deeper than just below the place, what is between them is put in.
void Climb(SnInstances& list, const SN_INSTANCE_T& place, SnEvaluation& rule) {
    while (!list.empty()) {
        const SnItem scope = EnclosingItem(ItemOf(list.front(), rule), rule);
        if (scope.level == place.kind || scope.number == place.number) return;
        // The path names a segment within itself, by another set that may open it.
        if (list.front().kind == SnLevel::Message) throw SnFailure{-1};
        sn_climb_instances(list, rule);
    }
}

SnInstances BuildSegments(Path path, const SN_INSTANCE_T& place, SnEvaluation& rule) {
    const SN_SEGMENT_REF_T& segment = path.operand->segments[path.segment++];
    SnInstances list = get_all_instances(place, SnLevel::Segment, segment.set, rule);
    if (segment.alternative) {
        std::erase_if(list, [&](const SN_INSTANCE_T& instance) {
            return rule.message.Set(instance.firstSet).setNumber != segment.set;
        });
    }
    // Without more of the path the instances stay leaves. The children must be built before
    // `Climb`, after which the list may hold parents instead of these instances.
    if (path.HasSegment() || path.HasSet()) {
        for (SN_INSTANCE_T& instance : list) instance.children = Build(path, instance, rule);
    }
    Climb(list, place, rule);
    sn_select_by_subscript(list, segment.subscript, SnLevel::Segment, segment.set, rule);
    return list;
}

SnInstances BuildSets(Path path, const SN_INSTANCE_T& place, SnEvaluation& rule) {
    const SN_OPERAND_T& operand = *path.operand;
    SnInstances list = get_all_instances(place, SnLevel::Set, operand.set, rule);
    path.set = false;
    if (path.HasGroup() || path.HasField()) {
        for (SN_INSTANCE_T& instance : list) instance.children = Build(path, instance, rule);
    }
    Climb(list, place, rule);
    sn_select_by_subscript(list, operand.setSubscript, SnLevel::Set, operand.set, rule);
    return list;
}

/// A subscript of a field that repeats chooses a repetition. Below it there is only one such field.
SnInstances BuildGroups(Path path, const SN_INSTANCE_T& place, SnEvaluation& rule) {
    const SN_OPERAND_T& operand = *path.operand;
    SnInstances list = get_all_instances(place, SnLevel::FieldGroup, 1, rule);
    path.group = false;
    // The field's subscript is applied to the groups below, so `Build` must not apply it once more
    // to the fields within a group.
    path.chooses = false;
    if (path.HasField()) {
        for (SN_INSTANCE_T& instance : list) instance.children = Build(path, instance, rule);
    }
    sn_select_by_subscript(list, operand.groupSubscript, SnLevel::FieldGroup, 1, rule);
    // Chooses among what the group's own subscript has left. If that kept a single group with
    // data, a field subscript of 1 keeps it and 2 leaves nothing.
    if (path.HasField()) sn_select_by_subscript(list, operand.fieldSubscript, SnLevel::FieldGroup, 1, rule);
    return list;
}

SnInstances Build(Path path, const SN_INSTANCE_T& place, SnEvaluation& rule) {
    switch (place.kind) {
    // Segments are skipped by number, up to and including the place's own: in segment 3 a path
    // through 3 and 7 goes on with 7.
    case SnLevel::Segment:
        // Of the path only what lies inside this segment.
        while (path.HasSegment() && path.operand->segments[path.segment].set <= place.number) ++path.segment;
        [[fallthrough]];
    case SnLevel::Message:
        if (path.HasSegment()) return BuildSegments(path, place, rule);
        return path.HasSet() ? BuildSets(path, place, rule) : SnInstances();
    case SnLevel::Set:
        // A field that belongs to a group is reached through the group even when the operand names
        // none, so that its subscript can choose among the groups.
        if (path.HasGroup() ||
            (path.HasField() &&
             sn_in_field_group(rule.message.Set(place.firstSet).setNumber, path.operand->field, rule)))
            return BuildGroups(path, place, rule);
        break;
    case SnLevel::FieldGroup:
        break;
    case SnLevel::Field:
        return {};
    }
    // An operand that names only a group or a set ends here, and the place stays a leaf.
    if (!path.HasField()) return {};
    SnInstances list = get_all_instances(place, SnLevel::Field, path.operand->field, rule);
    if (path.chooses)
        sn_select_by_subscript(list, path.operand->fieldSubscript, SnLevel::Field, path.operand->field, rule);
    return list;
}

}  // namespace

SnInstances sn_build_subtree(const SN_OPERAND_T& operand, const SN_INSTANCE_T& place, SnEvaluation& rule) {
    return operand.kind == SnOperandKind::Item ? Build({&operand}, place, rule) : SnInstances();
}

}  // namespace Legacy
