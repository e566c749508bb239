/*
 * Judges places of a message by trees of instances: whether an item occurs, how often, and how the
 * value of a field compares. The trees come from `sn_build_subtree`, and an instance without
 * children is a leaf that `PresenceOf` judges by the innermost thing the operand names.
 * Comparisons of counts leave their results as states in the instances, while tests of values
 * answer with a state directly. Some functions fill in or replace the children of the places they
 * are given, so callers cannot count on finding those from before.
 */
#include "legacy/rules/sn/tests.h"

#include <algorithm>

#include "api/plain/class_type.h"
#include "legacy/rules/sn/subtrees.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/text_numbers.h"

namespace Legacy {

namespace {

SnState StateOf(bool holds) {
    return holds ? SnState::Holds : SnState::Violated;
}

bool IsMarker(std::string_view value, char marker) {
    return value.size() == 1 && value[0] == marker;
}

// The kind or number of the instance is compared as well, since a branch can end above the item
// named: a set without the field is a leaf too and must count as absent.
SnPresence PresenceOf(const SN_OPERAND_T& operand, const SN_INSTANCE_T& instance, const SnEvaluation& rule) {
    const auto present = [](bool is) { return is ? SnPresence::Present : SnPresence::Absent; };
    if (operand.field) {
        const SN_FIELD_T* field = FieldOf(instance, rule);
        if (!field || instance.number != operand.field) return SnPresence::Absent;
        const std::string_view value = Ascii::Trim(field->value);
        if (!IsMarker(value, rule.index.classDefinition.no_data_marker)) return present(!value.empty());
        return rule.index.classDefinition.class_type == kUsmtf ? SnPresence::OnlyMarker : SnPresence::Absent;
    }
    if (operand.fieldGroup) return present(instance.kind == SnLevel::FieldGroup && instance.firstField);
    if (operand.set) return present(instance.kind == SnLevel::Set && instance.number == operand.set);
    return present(instance.kind == SnLevel::Segment && !operand.segments.empty() &&
                   instance.number == operand.segments.back().set);
}

SnPresence sn_presence_in_tree(const SN_OPERAND_T& operand, const SnInstances& list, SnEvaluation& rule) {
    SnPresence presence = SnPresence::Absent;
    // Stops at the first present one. Otherwise the last branch decides: only a marker and then
    // absent gives `Absent`, the other way round `OnlyMarker`.
    for (const SN_INSTANCE_T& instance : list) {
        rule.work.Count();
        presence = instance.children.empty() ? PresenceOf(operand, instance, rule)
                                             : sn_presence_in_tree(operand, instance.children, rule);
        if (presence == SnPresence::Present) break;
    }
    return presence;
}

/// How often an item occurs in a place, as the right side of a comparison.
int CountRight(const SN_OPERAND_T& operand, const SN_INSTANCE_T& place, SnEvaluation& rule) {
    // The 1 is for an empty tree alone. A tree whose leaves are all absent still counts 0.
    SnInstances found = sn_build_subtree(operand, place, rule);
    // As it is written, though it looks odd: messages without the item pass or fail by that.
    return found.empty() ? 1 : sn_compare_count(operand, SnComparison::None, 0, found, rule);
}

}  // namespace

SnPresence sn_presence_below(const SN_OPERAND_T& operand, SN_INSTANCE_T& place, SnEvaluation& rule) {
    if (operand.kind != SnOperandKind::Item) return SnPresence::Absent;
    // Children that are there already are used as they are, so they must have been built for the
    // same operand. If none can be built, the place itself is judged.
    if (place.children.empty()) place.children = sn_build_subtree(operand, place, rule);
    return place.children.empty() ? PresenceOf(operand, place, rule)
                                  : sn_presence_in_tree(operand, place.children, rule);
}

int sn_count_present(const SN_OPERAND_T& operand, const SnInstances& list, SnEvaluation& rule) {
    int count = 0;
    for (const SN_INSTANCE_T& instance : list) {
        rule.work.Count();
        // A lone marker counts here where the class knows `OnlyMarker`, unlike in
        // `sn_compare_count`, which takes only `Present`.
        count += instance.children.empty() ? PresenceOf(operand, instance, rule) != SnPresence::Absent
                                           : sn_count_present(operand, instance.children, rule);
    }
    return count;
}

void sn_mark_occurrence(const SN_CONDITION_T& condition, SN_INSTANCE_T& place, SnEvaluation& rule) {
    // This comes first because it also builds the children that the loop walks. A lone marker is
    // not `Present`, so "does not occur" holds for it.
    const bool occurs = sn_presence_below(condition.operand, place, rule) == SnPresence::Present;
    place.state = StateOf(occurs == (condition.test == SnTest::Occurs));
    for (SN_INSTANCE_T& below : place.children) sn_mark_occurrence(condition, below, rule);
}

bool CompareNumbers(int left, SnComparison comparison, int right) {
    switch (comparison) {
    case SnComparison::Unequal:
    case SnComparison::CountUnequal:
        return left != right;
    case SnComparison::Greater:
    case SnComparison::CountGreater:
        return left > right;
    case SnComparison::Less:
    case SnComparison::CountLess:
        return left < right;
    // Equality is also the answer for `Assigned` and whatever else is not listed.
    default:
        return left == right;
    }
}

int sn_compare_count(const SN_OPERAND_T& operand, SnComparison comparison, int number, SnInstances& list,
                     SnEvaluation& rule) {
    int total = 0;
    for (SN_INSTANCE_T& instance : list) {
        rule.work.Count();
        const int count = instance.children.empty()
                              ? PresenceOf(operand, instance, rule) == SnPresence::Present
                              : sn_compare_count(operand, comparison, number, instance.children, rule);
        // Each instance is judged by its own count, not by the total. With "more than 1" and two
        // sets that have 2 and 1 occurrences, the first set holds, the second is violated, and the
        // result is 3 for the caller to judge.
        if (ComparesCounts(comparison)) instance.state = StateOf(CompareNumbers(count, comparison, number));
        total += count;
    }
    return total;
}

void sn_compare_counts_with_item(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                                 SnInstances& domains, SnEvaluation& rule) {
    sn_check_no_subscripts(right);
    for (SN_INSTANCE_T& domain : domains) {
        // The right side must be counted first, as its count is the number against which the
        // instances on the left are judged.
        const int number = CountRight(right, domain, rule);
        domain.children = sn_build_subtree(left, domain, rule);
        const int count = sn_compare_count(left, comparison, number, domain.children, rule);
        domain.state = StateOf(CompareNumbers(count, comparison, number));
    }
}

void sn_compare_count_with_this(const SN_OPERAND_T& left, const SN_OPERAND_T& right,
                                const SN_SUBSCRIPT_T& subscript, SnComparison comparison,
                                SnInstances& domains, SnEvaluation& rule) {
    for (SN_INSTANCE_T& domain : domains) {
        int number = 0;
        if (subscript.Matches(domain)) {
            number = domain.occurrence;
        } else {
            const SnInstances found = sn_build_subtree(right, domain, rule);
            // Follows the single instance of each level down. The walk goes on after a match, so a
            // repetition further down fails as well; without a match the number stays 0.
            for (const SnInstances* level = &found; !level->empty(); level = &level->front().children) {
                if (level->size() > 1) {
                    Log_WriteAt(Here(), "this subscript used on a repeatable component");
                    throw SnFailure{-1};
                }
                if (subscript.Matches(level->front())) number = level->front().occurrence;
            }
        }
        domain.children = sn_build_subtree(left, domain, rule);
        const int count = sn_compare_count(left, comparison, number, domain.children, rule);
        domain.state = StateOf(CompareNumbers(count, comparison, number));
    }
}

SnSubscriptKind sn_compare_count_with_field(const SN_OPERAND_T& left, SnInstances& list,
                                            SnSubscripts subscripts, const SnInstances& fields,
                                            SnComparison comparison, SnSubscriptKind merge,
                                            SnEvaluation& rule) {
    const SnSubscriptKind kind =
        MatchesFirst(subscripts, fields) ? subscripts[0].Kind() : SnSubscriptKind::None;
    const bool someOrNone = kind == SnSubscriptKind::Some || kind == SnSubscriptKind::Zero;
    if (someOrNone) merge = kind;
    // These states stay when there are no fields to compare with. Otherwise the results of the
    // fields are merged into them one by one.
    sn_set_states(list, someOrNone                      ? SnState::Violated
                        : kind == SnSubscriptKind::This ? SnState::Holds
                                                        : SnState::Undecided);
    for (const SN_INSTANCE_T& instance : fields) {
        const SN_FIELD_T* field = FieldOf(instance, rule);
        if (!field) break;
        // Each field is judged on a copy, since `sn_compare_count` writes over states and `list`
        // holds what has been merged so far.
        SnInstances judged = list;
        const int number = kind == SnSubscriptKind::This ? instance.occurrence : ToInt32(field->value);
        sn_compare_count(left, comparison, number, judged, rule);
        sn_merge_states(list, judged, merge);
    }
    return merge;
}

// `number` is the first id for a field id and the operand's value for the rest. `text` is only a
// view, so what it looks at must live longer than this object.
SnRightSide::SnRightSide(const SN_OPERAND_T& operand)
    : kind(operand.kind), number(operand.kind == SnOperandKind::FieldId ? operand.firstId : operand.value),
      secondId(operand.secondId), offset(operand.offset), text(operand.text) {}

SnState sn_compare_value(std::string_view value, SnComparison comparison, const SnRightSide& right,
                         char noDataMarker, std::string_view fieldId) {
    // Relies on the order of the values in `SnComparison`: whatever comes after `Less` is not
    // decided here.
    if (comparison > SnComparison::Less) return SnState::Undecided;
    const bool isOrder = comparison == SnComparison::Greater || comparison == SnComparison::Less;
    // Order needs numbers, so the text of another field is read as one. For equality two fields
    // are compared as texts further down.
    if (right.kind == SnOperandKind::Number || (isOrder && right.isValue)) {
        const int number = right.isValue ? ToInt32(right.text) : right.number;
        return StateOf(CompareNumbers(ToInt32(value), comparison, number));
    }
    if (isOrder) return SnState::Undecided;

    value = Ascii::Trim(value);
    bool isEqual = false;
    if (right.kind == SnOperandKind::Literal || right.kind == SnOperandKind::Wildcards) {
        const std::string_view text = Ascii::Trim(right.text);
        const bool isQuotedMarker = text.size() == 3 && text[0] == '"' && text[1] == noDataMarker;
        const bool hasNoData =
            IsMarker(value, noDataMarker) || IsMarker(text, noDataMarker) || isQuotedMarker;
        // Missing data equals nothing, but an assignment may name the marker itself. If the marker
        // were '-', a value of - would match a quoted "-", as the match drops the quotes.
        if (hasNoData && comparison != SnComparison::Assigned) return SnState::Undecided;
        isEqual = sn_wildcard_match(value, text);
    } else if (right.kind == SnOperandKind::FieldId) {
        if (IsMarker(value, noDataMarker)) return SnState::Undecided;
        // The id "0012/003" matches first id 12 and second id 3. Without a slash nothing matches,
        // so `Unequal` holds.
        const std::size_t slash = fieldId.find('/');
        isEqual = slash != std::string_view::npos && ToInt32(fieldId) == right.number &&
                  ToInt32(fieldId.substr(slash + 1)) == right.secondId;
    } else {
        return SnState::Undecided;
    }
    return StateOf(isEqual == (comparison != SnComparison::Unequal));
}

bool sn_wildcard_match(std::string_view value, std::string_view literal) {
    std::string pattern(literal);
    std::erase(pattern, '"');
    std::size_t at = 0, next = 0;
    std::size_t star = std::string::npos, taken = 0;  // the last star, and up to where it has taken the value
    while (at < value.size()) {
        if (next < pattern.size() && pattern[next] == '*') {
            star = next++;
            taken = at;
        } else if (next < pattern.size() && pattern[next] == value[at]) {
            ++next;
            ++at;
        } else if (star != std::string::npos) {
            // On a mismatch the last star takes one character more, and matching starts again
            // behind it. For "ABCBD" and "A*BD" the star first takes nothing and fails at C, then
            // takes B, then BC, after which BD fits.
            next = star + 1;
            at = ++taken;
        } else {
            return false;
        }
    }
    // The value is used up, so only stars may be left: "AB" fits "AB*" but not "ABC".
    return pattern.find_first_not_of('*', next) == std::string::npos;
}

SnState sn_check_remaining(const SN_INSTANCE_T& field, int offset, const SnEvaluation& rule) {
    const std::vector<SN_FIELD_T>& fields = rule.message.Set(field.firstSet).fields;
    std::size_t used = 0;
    // Adds up the first `firstField` fields of the set, so there must be at least that many. "AB"
    // and "CDE" without descriptors take 3 + 4 = 7.
    for (int place = 0; place < field.firstField; ++place) {
        const SN_FIELD_T& before = fields[static_cast<std::size_t>(place)];
        used += 1 + CountCharacters(before.value);
        if (!before.descriptor.empty()) used += 1 + CountCharacters(before.descriptor);
    }
    // Both sides are signed and 64 bits wide, so a negative offset lowers the limit instead of
    // wrapping round.
    return StateOf(static_cast<std::int64_t>(used) <=
                   std::int64_t{rule.index.classDefinition.max_line_length} + offset);
}

}  // namespace Legacy
