#include "legacy/rules/sn/path.h"

#include <algorithm>

#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

bool MeansOccurrence(const SnSubscript& subscript) {
    return subscript.kind == SnSubscriptKind::This || subscript.kind == SnSubscriptKind::Previous;
}

bool IsRepeated(const SnItem& field, const Shared::DefinitionIndex& index) {
    const Shared::SetDefinition* set = index.FindSet(field.row)->definition;
    return set && set->firstRepeated && field.position >= set->firstRepeated &&
           field.position <= set->lastRepeated;
}

/// The row with a set number. Without one, as for sets that may stand anywhere, no rule can be judged.
const Shared::IndexedSet& RowOf(int setNumber, const Shared::DefinitionIndex& index) {
    // The bounds of segments are rows, too: no set has a row before its number.
    for (int row = std::max(setNumber, 1); row <= index.RowCount(); ++row) {
        const Shared::IndexedSet& set = *index.FindSet(row);
        if (!set.segmentStart && !set.segmentEnd && set.setNumber == setNumber) return set;
    }
    Refuse("the message has no set " + std::to_string(setNumber));
}

/// Rules call a segment by its first set, or by another one that may open it. Of several that begin with the
/// same set they mean the outermost.
SnStep StepTo(const SnSegmentStep& written, const Shared::DefinitionIndex& index) {
    const auto isStart = [&](int row) { return row >= 1 && index.FindSet(row)->segmentStart; };
    const Shared::IndexedSet& set = RowOf(written.set, index);
    const bool isFirst = isStart(set.position - 1);
    if (!set.parentSegment || (!isFirst && !set.initial))  // it opens none
        return {.item = {SnLevel::Segment}, .subscript = written.subscript, .isNamed = true};
    int segment = set.parentSegment;
    while (isStart(segment - 1)) --segment;
    return {.item = {SnLevel::Segment, segment},
            .subscript = written.subscript,
            .isNamed = true,
            .firstSet = isFirst && !written.alternative ? 0 : written.set,
            .isAlternative = written.alternative};
}

/// Appends a step, and before it those that the rule leaves out. What does not stand where the rule says is
/// nowhere: then nothing is left out.
void Append(SnPath& path, const SnStep& step, const Shared::DefinitionIndex& index) {
    const SnItem last = path.empty() ? SnItem() : path.back().item;
    if (step.item == last) Refuse("a segment cannot stand in itself");
    const std::size_t place = path.size();
    path.push_back(step);
    SnItem item = Around(step.item, index);
    for (; item != last && item != SnItem(); item = Around(item, index)) path.push_back({.item = item});
    if (item != last) path.resize(place + 1);
    std::reverse(path.begin() + static_cast<std::ptrdiff_t>(place), path.end());
}

/// How often a field that repeats occurs is a matter of its set.
SnItem PlaceOf(const SnItem& item, SnComparison comparison, const Shared::DefinitionIndex& index) {
    return ComparesCounts(comparison) && item.level == SnLevel::FieldGroup ? Around(item, index) : item;
}

/// The step that says where fields, or a set or segment without them, are judged.
const SnStep& DecidingStep(const SnPath& path) {
    const auto subscripted = std::ranges::find_if(path, [](const SnStep& step) { return !!step.subscript; });
    return subscripted == path.end() ? path.back() : *subscripted;
}

}  // namespace

void Refuse(const std::string& why) {
    Log_WriteAt(Here(), "%s", why.c_str());
    throw SnFailure();
}

SnPath PathTo(const SnOperand& operand, int ownSet, const Shared::DefinitionIndex& index) {
    SnPath path;
    path.reserve(4);  // few are longer
    for (const SnSegmentStep& segment : operand.segments) Append(path, StepTo(segment, index), index);
    const bool isInSet = operand.field || operand.fieldGroup;
    if (!operand.set && !isInSet) {
        if (path.empty()) Refuse("the message has no set 0");
        return path;
    }
    if (!operand.set && !ownSet) {
        Refuse(
            "a field or a field group with no set number appears in one of the operands, but no set number "
            "is specified for the left operand in the statement");
    }
    const int row = RowOf(operand.set ? operand.set : ownSet, index).position;
    Append(path, {{SnLevel::Set, row}, operand.setSubscript, true}, index);
    if (operand.fieldGroup) Append(path, {{SnLevel::FieldGroup, row}, operand.groupSubscript, true}, index);
    if (!operand.field) return path;

    Append(path, {{SnLevel::Field, row, operand.field}, operand.fieldSubscript, true}, index);
    // Each repetition has one such field: ",2" means the second repetition.
    SnStep &field = path.back(), &group = path[path.size() - 2];
    if (group.item.level == SnLevel::FieldGroup && !group.subscript && !MeansOccurrence(field.subscript)) {
        std::swap(group.subscript, field.subscript);
        group.isNamed &= !group.subscript;
    }
    return path;
}

SnSteps StepsInside(SnSteps path, const SnItem& item) {
    const auto own = std::ranges::find(path, item, &SnStep::item);
    return own == path.end() ? path : SnSteps(own + 1, path.end());
}

SnItem Around(const SnItem& item, const Shared::DefinitionIndex& index) {
    switch (item.level) {
    case SnLevel::Message:
        return item;
    case SnLevel::Segment:
    case SnLevel::Set: {
        const int segment = item.IsNowhere() ? 0 : index.FindSet(item.row)->parentSegment;
        return segment ? SnItem{SnLevel::Segment, segment} : SnItem();
    }
    default:
        const bool isInGroup = item.level == SnLevel::Field && IsRepeated(item, index);
        return {isInGroup ? SnLevel::FieldGroup : SnLevel::Set, item.row};
    }
}

bool Encloses(const SnItem& outer, const SnItem& inner, const Shared::DefinitionIndex& index) {
    switch (outer.level) {
    case SnLevel::Message:
        return true;
    case SnLevel::Segment:
        return outer.row && outer.row <= inner.row && inner.row <= index.FindSet(outer.row)->lastRow;
    case SnLevel::Set:
        return outer.row == inner.row;
    default:
        return outer == inner || outer == Around(inner, index);
    }
}

SnItem AroundBoth(const SnItem& one, const SnItem& other, const Shared::DefinitionIndex& index) {
    SnItem item = one;
    while (item.level == SnLevel::Field || !Encloses(item, other, index)) item = Around(item, index);
    return item;
}

SnItem StatementItem(const SnPath& path, SnComparison comparison, const Shared::DefinitionIndex& index) {
    const SnStep& step = DecidingStep(path);
    return PlaceOf(MeansOccurrence(step.subscript) ? step.item : Around(step.item, index), comparison, index);
}

SnItem ConditionItem(const SnPath& path, SnComparison comparison, const Shared::DefinitionIndex& index) {
    const SnStep& first = *std::ranges::find(path, true, &SnStep::isNamed);
    const SnStep& step = first.item.level == SnLevel::Segment ? first : DecidingStep(path);
    return PlaceOf(Around(step.item, index), comparison, index);
}

const SnStep* FindStep(SnSteps steps, SnSubscriptKind kind) {
    const auto found = std::ranges::find(steps, kind, [](const SnStep& step) { return step.subscript.kind; });
    return found == steps.end() ? nullptr : &*found;
}

const SnStep* FindLetter(SnSteps steps) {
    const auto found = std::ranges::find_if(steps, &SnSubscript::IsLetter, &SnStep::subscript);
    return found == steps.end() ? nullptr : &*found;
}

}  // namespace Legacy
