/*
 * Finds the occurrences of what a rule names, and decides in which of them an operand is judged.
 * Items are looked up in two sources: the rows of the definition tell what encloses what, and the
 * sets of the message tell where it occurs. The functions for operands first choose an item from
 * the subscripts and steps, and then list it over the whole message with AllInstances. That goes
 * through get_all_instances, which picks the search for the level and counts the work. Definition
 * errors leave as SnFailure.
 */
#include "legacy/rules/sn/instances.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace Legacy {

namespace {

/// The row of a set. Without one, as for sets that may stand anywhere, no rule can be judged.
std::span<const SN_SET_DEF_T> RowsOf(int set, const SnEvaluation& rule) {
    const std::span<const SN_SET_DEF_T> rows = rule.message.RowsFrom(set);
    if (rows.empty()) throw SnFailure{-3};
    return rows;
}

// Number 0 in a row means that no segment is around it, which gives the message.
SnItem SegmentItem(int number) {
    return number ? SnItem{SnLevel::Segment, number} : SnItem{};
}

/// The segment around a segment. One that opens with another one has the same number, and is passed.
SnItem ScopeOfSegment(int number, const SnEvaluation& rule) {
    const std::span<const SN_SET_DEF_T> rows = rule.message.Rows();
    // RowsFrom reaches to the end of the definition, so the difference in size is the index of the
    // first row. With 10 rows in all and 6 from there on, it is 4, and the walk backwards begins
    // at index 3.
    std::size_t row = rows.size() - RowsOf(number, rule).size();
    while (row-- > 0) {
        if (rows[row].segmentStart && rows[row].enclosingSegment != number)
            return SegmentItem(rows[row].enclosingSegment);
    }
    return {};
}

/// The places of a set in the message or a segment.
std::span<const int> PlacesIn(const SN_INSTANCE_T& domain, int set, const SnEvaluation& rule) {
    const std::span<const int> places = rule.message.PlacesOf(set);
    if (domain.kind == SnLevel::Message) return places;
    // Needs the places in ascending order. For places 2, 5 and 9 and a segment from 4 to 9 this
    // leaves 5 and 9, as the last set of the segment is included.
    const auto first = std::ranges::lower_bound(places, domain.firstSet);
    return {first, std::ranges::upper_bound(first, places.end(), domain.lastSet)};
}

SnInstances SetsIn(const SN_INSTANCE_T& domain, int set, const SnEvaluation& rule) {
    // Sets are found in the message or a segment; a smaller domain means that the steps of the
    // rule do not fit each other.
    if (domain.kind != SnLevel::Message && domain.kind != SnLevel::Segment) throw SnFailure{-1};
    const std::span<const int> places = PlacesIn(domain, set, rule);
    SnInstances found;
    found.reserve(places.size());
    for (const int place : places)
        found.push_back({SnLevel::Set, set, static_cast<int>(found.size()) + 1, place, place});
    return found;
}

/// A segment begins with each set that may open it, but for repetitions of that set.
SnInstances SegmentsIn(const SN_INSTANCE_T& domain, int number, const SnEvaluation& rule) {
    struct Opening {
        int place;
        bool repeatable;
    };
    std::vector<Opening> openings;
    for (const SN_SET_DEF_T& row : RowsOf(number, rule)) {
        // The sets that may open a segment stand first among its rows, so the first other row ends
        // the search.
        if (!row.initial) break;
        for (const int place : PlacesIn(domain, row.setNumber, rule))
            openings.push_back({place, row.repeatable});
    }
    // The places were gathered set by set. The loop below needs them in message order, because it
    // compares each one with the end of the segment before it.
    std::ranges::sort(openings, {}, &Opening::place);

    SnInstances found;
    // The first place of the domain cannot repeat anything in it. This also keeps the look at
    // place - 1 from leaving the domain.
    const int first = domain.kind == SnLevel::Message ? 1 : domain.firstSet;
    for (const auto& [place, repeatable] : openings) {
        // What opens within a segment of the same number is part of it.
        if (!found.empty() && place <= found.back().lastSet) continue;
        const SN_SET_LINE_T& line = rule.message.Set(place);
        const bool isRepeated = place > first && rule.message.Set(place - 1).setNumber == line.setNumber;
        // A repetition that carries a segment end of its own still opens a segment. Repeatable
        // openers at places 3, 4 and 5 without such an end give a single segment, from 3 to 3.
        if (repeatable && isRepeated && !line.segmentEnd) continue;
        found.push_back({SnLevel::Segment, number, static_cast<int>(found.size()) + 1, place,
                         std::max(place, line.segmentEnd)});
    }
    return found;
}

// A field without a definition has position 0, which lies before the positions of defined fields.
int PositionOf(const SN_FIELD_T& field) {
    return field.definition ? field.definition->position : 0;
}

SnInstances FieldsIn(const SN_INSTANCE_T& domain, int number, SnEvaluation& rule) {
    if (domain.kind != SnLevel::Set && domain.kind != SnLevel::FieldGroup) throw SnFailure{-3};
    const SN_SET_LINE_T& set = rule.message.Set(domain.firstSet);
    const bool inSet = domain.kind == SnLevel::Set;
    // A repetition that stands for none has 0 and 0 as its places: the loop then runs from 1 to 0,
    // which finds nothing.
    const int first = inSet ? 1 : std::max(1, domain.firstField);
    const int last = inSet ? static_cast<int>(set.fields.size()) : domain.lastField;
    SnInstances found;
    for (int field = first; field <= last; ++field) {
        rule.work.Count();
        // Compares positions in the definition, not places. If the fields of a set have the
        // positions 1, 2, 3, 2, 3, number 2 is found at places 2 and 4, and in the second
        // repetition at place 4 alone.
        if (PositionOf(set.fields[static_cast<std::size_t>(field - 1)]) != number) continue;
        found.push_back({SnLevel::Field, number, static_cast<int>(found.size()) + 1, domain.firstSet,
                         domain.firstSet, field, field});
    }
    return found;
}

/// The repetitions of fields in a set. One without fields stands for none: rules judge it all the same.
SnInstances GroupsIn(const SN_INSTANCE_T& domain, SnEvaluation& rule) {
    const SN_SET_LINE_T& set = rule.message.Set(domain.firstSet);
    const std::span<const SN_SET_DEF_T> rows = rule.message.RowsFrom(set.setNumber);
    SnInstances found;
    bool isOpen = false;
    int place = 0;
    for (const SN_FIELD_T& field : set.fields) {
        ++place;
        rule.work.Count();
        const int position = PositionOf(field);
        if (rows.empty() || !rows[0].firstRepeated) break;
        // Each field at the first repeated position begins a new repetition. With 2 to 3 repeated,
        // the positions 1, 2, 3, 2, 3 give the places 2 to 3 and 4 to 5.
        if (position == rows[0].firstRepeated) {
            isOpen = true;
            found.push_back({SnLevel::FieldGroup, 1, static_cast<int>(found.size()) + 1, domain.firstSet,
                             domain.firstSet, place, place});
        }
        // A position behind the repeated ones closes the repetition, and what follows stays
        // outside until the next first position. A field without a definition does not close it.
        isOpen = isOpen && position <= rows[0].lastRepeated;
        if (isOpen) found.back().lastField = place;
    }
    if (found.empty()) found.push_back({SnLevel::FieldGroup, 1, 0, domain.firstSet, domain.firstSet});
    return found;
}

bool MeansOccurrence(const SnSubscript& subscript) {
    return subscript.kind == SnSubscriptKind::This || subscript.kind == SnSubscriptKind::Previous;
}

/// Where a field, field group or set without segments is judged. A field with another subscript than T and P
/// is looked for in its whole set.
SnItem DomainOfItem(const SN_OPERAND_T& item, const SnEvaluation& rule) {
    if (!item.set) throw SnFailure{-2};
    if ((!item.field && !item.fieldGroup) || item.setSubscript)
        return sn_get_scope(SnLevel::Set, item.set, rule);
    // Called for its exception: a set without a row must fail here, before anything is listed.
    RowsOf(item.set, rule);
    // A subscript that counts or chooses fields has to see all of them in the set. One repetition
    // would show it too few.
    const bool meansEach = !item.fieldSubscript || MeansOccurrence(item.fieldSubscript);
    const bool inGroup =
        item.field && !item.groupSubscript && meansEach && sn_in_field_group(item.set, item.field, rule);
    return inGroup ? SnItem{SnLevel::FieldGroup, 1, item.set} : SnItem{SnLevel::Set, item.set};
}

/// The component whose subscript is T or P, when that is the first subscript.
std::optional<SnItem> SubscriptedItem(const SN_OPERAND_T& operand) {
    // Goes from the outermost step to the innermost. The first subscript ends the search: T or P
    // yields its own step, and any other one yields nothing, even if T or P follows further in.
    for (const SN_SEGMENT_REF_T& segment : operand.segments) {
        if (MeansOccurrence(segment.subscript)) return SnItem{SnLevel::Segment, segment.set};
        if (segment.subscript) return std::nullopt;
    }
    if (MeansOccurrence(operand.setSubscript)) return SnItem{SnLevel::Set, operand.set};
    if (operand.setSubscript) return std::nullopt;
    if (MeansOccurrence(operand.groupSubscript)) return SnItem{SnLevel::FieldGroup, 1, operand.set};
    if (operand.groupSubscript || !MeansOccurrence(operand.fieldSubscript)) return std::nullopt;
    return SnItem{SnLevel::Field, operand.field, operand.set};
}

}  // namespace

SnItem ItemOf(const SN_INSTANCE_T& instance, const SnEvaluation& rule) {
    // Field numbers begin anew in each set, so the set is needed to tell two fields apart.
    // Elsewhere it stays 0, which lets items be compared as a whole.
    const bool inSet = instance.kind == SnLevel::Field || instance.kind == SnLevel::FieldGroup;
    return {instance.kind, instance.number, inSet ? rule.message.Set(instance.firstSet).setNumber : 0};
}

SnItem EnclosingItem(const SnItem& item, const SnEvaluation& rule) {
    switch (item.level) {
    case SnLevel::Field:
        // One step outwards from a repeated field is its repetition; the set comes after that.
        if (sn_in_field_group(item.set, item.number, rule)) return {SnLevel::FieldGroup, 1, item.set};
        [[fallthrough]];
    case SnLevel::FieldGroup:
        return {SnLevel::Set, item.set};
    default:
        return sn_get_scope(item.level, item.number, rule);
    }
}

SnItem sn_get_scope(SnLevel level, int number, const SnEvaluation& rule) {
    // The first row of the set decides which segment is around it.
    if (level == SnLevel::Set) return SegmentItem(RowsOf(number, rule)[0].enclosingSegment);
    return level == SnLevel::Segment ? ScopeOfSegment(number, rule) : SnItem{};
}

SnInstances get_all_instances(const SN_INSTANCE_T& domain, SnLevel level, int number, SnEvaluation& rule) {
    SnInstances found;
    switch (level) {
    case SnLevel::Message:
        // The message occurs once, and a default instance stands for it.
        found.emplace_back();
        break;
    case SnLevel::Segment:
        found = SegmentsIn(domain, number, rule);
        break;
    case SnLevel::Set:
        found = SetsIn(domain, number, rule);
        break;
    case SnLevel::FieldGroup:
        if (domain.kind == SnLevel::Set) return GroupsIn(domain, rule);
        [[fallthrough]];
    case SnLevel::Field:
        return FieldsIn(domain, number, rule);
    }
    // The one more makes an empty search cost something too. Fields and repetitions have already
    // counted their work field by field.
    rule.work.Count(found.size() + 1);
    return found;
}

SnInstances AllInstances(const SnItem& item, SnEvaluation& rule) {
    const SN_INSTANCE_T message;
    if (!item.set) return get_all_instances(message, item.level, item.number, rule);
    SnInstances found;
    // Searched set by set, so the occurrence numbers of fields and repetitions begin at 1 again in
    // each set, while the list as a whole stays in message order.
    for (const SN_INSTANCE_T& set : get_all_instances(message, SnLevel::Set, item.set, rule)) {
        SnInstances ofSet = get_all_instances(set, item.level, item.number, rule);
        found.insert(found.end(), std::make_move_iterator(ofSet.begin()),
                     std::make_move_iterator(ofSet.end()));
    }
    return found;
}

SnInstances sn_get_domain_instances(const SN_OPERAND_T& operand, SnEvaluation& rule) {
    if (operand.kind != SnOperandKind::Item) throw SnFailure{-2};
    return AllInstances(operand.segments.empty()
                            ? DomainOfItem(operand, rule)
                            : sn_get_scope(SnLevel::Segment, operand.segments.front().set, rule),
                        rule);
}

SnInstances sn_get_operand_instances(const SN_OPERAND_T& operand, SnEvaluation& rule) {
    if (const std::optional<SnItem> item = SubscriptedItem(operand)) return AllInstances(*item, rule);
    // The subscripted segment decides, or the innermost one when the operand names nothing else.
    for (const SN_SEGMENT_REF_T& segment : operand.segments) {
        // An operand that ends in a segment has no set to be judged by. Its last segment then
        // decides even without a subscript.
        const bool isInnermost = &segment == &operand.segments.back() && !operand.set;
        if (segment.subscript || isInnermost)
            return AllInstances(sn_get_scope(SnLevel::Segment, segment.set, rule), rule);
    }
    // No segment has a subscript here, so the segments do not matter and the set with its fields
    // decides.
    return AllInstances(DomainOfItem(operand, rule), rule);
}

SnInstances sn_get_subscripted_instances(const SN_OPERAND_T& operand, SnEvaluation& rule) {
    const std::optional<SnItem> item = SubscriptedItem(operand);
    // The empty list means that the operand has no T or P as its first subscript.
    return item ? AllInstances(*item, rule) : SnInstances();
}

const SN_FIELD_T* FieldOf(const SN_INSTANCE_T& instance, const SnEvaluation& rule) {
    return instance.kind == SnLevel::Field ? &rule.message.Field(instance.firstSet, instance.firstField)
                                           : nullptr;
}

bool sn_in_field_group(int set, int field, const SnEvaluation& rule) {
    const std::span<const SN_SET_DEF_T> rows = rule.message.RowsFrom(set);
    return !rows.empty() && rows[0].firstRepeated && field >= rows[0].firstRepeated &&
           field <= rows[0].lastRepeated;
}

bool sn_is_columnar(int set, const SnEvaluation& rule) {
    const std::span<const SN_SET_DEF_T> rows = rule.message.RowsFrom(set);
    return !rows.empty() && rows[0].type == 'C';
}

}  // namespace Legacy
