#include "legacy/rules/sn/evaluation.h"

#include <algorithm>

#include "legacy/rules/sn/condition_list.h"
#include "legacy/rules/sn/findings.h"
#include "legacy/rules/sn/levels.h"
#include "legacy/rules/sn/matching.h"
#include "legacy/rules/sn/rule_text.h"
#include "legacy/rules/sn/subtrees.h"
#include "legacy/rules/sn/tests.h"
#include "legacy/rules/sn/walks.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

// (4)F2 M ([6]@)           field 2 of set 4 is mandatory if set 6 occurs; both sets stand in a segment
//
// places of the rule       every set 4
// answer of the condition  for each occurrence of the segment: is there a set 6 in it?
// carried to the places    each set 4 takes the answer of the segment that holds it
// verdict at each place    the condition holds and field 2 has no value: broken
// finding                  the deepest thing known there: this set 4

namespace Legacy {

namespace {

/// A field without set belongs to the set of the rule's own operand.
void CompleteSet(SN_OPERAND_T& operand, int set) {
    const bool lacksSet =
        operand.kind == SnOperandKind::Item && !operand.set && (operand.field || operand.fieldGroup);
    if (!lacksSet) return;
    if (!set) {
        Log_WriteAt(
            Here(),
            "a field or a field group with no set number appears in one of the operands, but no set number "
            "is specified for the left operand in the statement");
        throw SnFailure{-1};
    }
    operand.set = set;
}

/// The condition as it is judged: several values become a group with a condition for each, and no set number
/// is missing.
SN_CONDITION_T Prepare(SN_CONDITION_T condition, int set) {
    for (SN_CONDITION_T& member : condition.members) member = Prepare(std::move(member), set);
    if (condition.IsGroup()) return condition;
    CompleteSet(condition.operand, set);
    for (SN_LISTED_OPERAND_T& listed : condition.operands) CompleteSet(listed.operand, set);
    if (condition.operands.size() < 2) return condition;

    SN_CONDITION_T group;
    group.connector = condition.connector;
    for (const SN_LISTED_OPERAND_T& listed : condition.operands) {
        SN_CONDITION_T& member = group.members.emplace_back();
        member.operand = condition.operand;
        member.comparison = condition.comparison;
        member.connector = listed.connector;
        member.operands.push_back({listed.operand});
    }
    return group;
}

bool HoldsGroups(const SnInstances& list) {
    return !list.empty() && list.front().kind == SnLevel::FieldGroup;
}

/// How often a field that repeats occurs is a matter of its set.
void LeaveItToTheSets(SnInstances& places, SnEvaluation& rule) {
    for (SN_INSTANCE_T& place : places) {
        if (place.kind == SnLevel::Set) {
            place.children.clear();
        } else {
            LeaveItToTheSets(place.children, rule);
        }
    }
}

/// Judges a comparison of how often the left operand occurs. True when the states belong to the right
/// operand.
bool CompareCounts(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                   SnInstances& places, SnEvaluation& rule) {
    sn_check_no_subscripts(left);
    if (right.kind == SnOperandKind::Number) {
        places = sn_get_domain_instances(left, rule);
        if (HoldsGroups(places)) places = AllInstances({SnLevel::Set, left.set}, rule);
        for (SN_INSTANCE_T& place : places) {
            place.children = sn_build_subtree(left, place, rule);
            const int count = sn_compare_count(left, comparison, right.value, place.children, rule);
            place.state = CompareNumbers(count, comparison, right.value) ? SnState::Holds : SnState::Violated;
        }
        return false;
    }
    if (right.kind != SnOperandKind::Item) return false;
    places = sn_get_common_domain_of_operands(left, right, rule);
    if (HoldsGroups(places)) places = AllInstances({SnLevel::Set, left.set}, rule);
    if (right.field) return sn_compare_items(left, right, comparison, places, rule);
    const std::vector<SN_SUBSCRIPT_T> subscripts = sn_collect_subscripts(right);
    if (const SN_SUBSCRIPT_T* subscript = FindThis(subscripts)) {
        sn_compare_count_with_this(left, right, *subscript, comparison, places, rule);
    } else {
        sn_compare_counts_with_item(left, right, comparison, places, rule);
    }
    return false;
}

/// Judges a comparison of values with how often another item occurs.
void CompareWithCount(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                      SnInstances& places, SnEvaluation& rule) {
    const std::vector<SN_SUBSCRIPT_T> ofLeft = sn_collect_subscripts(left),
                                      ofRight = sn_collect_subscripts(right);
    if (const SN_SUBSCRIPT_T* subscript = FindThis(ofRight)) {
        sn_evaluate_this(left, right, *subscript, comparison, places, rule);
        return;
    }
    for (SN_INSTANCE_T& place : places) {
        SnInstances others = sn_build_subtree(right, place, rule);
        const int count = sn_count_present(right, others, rule);
        place.children = sn_build_subtree(left, place, rule);
        place.state =
            traverse_and_evaluate_left(place.children, ofLeft, comparison, SnRightSide(count), rule);
    }
}

bool sn_evaluate_comparison(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                            SnInstances& places, SnEvaluation& rule) {
    if (ComparesCounts(comparison)) {
        const bool ofRight = CompareCounts(left, right, comparison, places, rule);
        if (!ofRight && left.field && sn_in_field_group(left.set, left.field, rule))
            LeaveItToTheSets(places, rule);
        return ofRight;
    }
    if (right.kind == SnOperandKind::Item) {
        places = sn_get_common_domain_of_operands(left, right, rule);
        if (places.empty()) return false;
        if (right.field) return sn_match_items(left, right, comparison, places, rule);
        CompareWithCount(left, right, comparison, places, rule);
        return false;
    }
    places = sn_get_domain_instances(left, rule);
    const std::vector<SN_SUBSCRIPT_T> subscripts = sn_collect_subscripts(left);
    for (SN_INSTANCE_T& place : places) {
        place.children = sn_build_subtree(left, place, rule);
        place.state =
            traverse_and_evaluate_left(place.children, subscripts, comparison, SnRightSide(right), rule);
    }
    return false;
}

/// Judges whether something occurs. What is in no place at all does not.
SnInstances EvaluateOccurrence(const SN_CONDITION_T& condition, const SnInstances& main, SnEvaluation& rule) {
    const SN_OPERAND_T& operand = condition.operand;
    const bool sharesSets = !main.empty() && main.front().kind == SnLevel::Set &&
                            main.front().number == operand.set && !operand.setSubscript &&
                            !operand.fieldGroup && operand.field;
    SnInstances places;
    if (!sharesSets) places = sn_get_domain_instances(operand, rule);
    const bool isNowhere = places.empty() && !sharesSets;
    if (places.empty()) std::ranges::transform(main, std::back_inserter(places), &SN_INSTANCE_T::Alone);
    if (isNowhere) {
        sn_set_states(places, condition.test == SnTest::Absent ? SnState::Holds : SnState::Violated);
        return places;
    }
    for (SN_INSTANCE_T& place : places) {
        sn_mark_occurrence(condition, place, rule);
    }
    return places;
}

/// What a prepared condition says of the message. `main` are the places of the rule.
SnAnswer AnswerOf(const SN_CONDITION_T& condition, const SnInstances& main, SnEvaluation& rule) {
    std::vector<SnAnswer> answers;
    std::vector<SnConnector> connectors;
    if (condition.IsGroup()) {
        for (const SN_CONDITION_T& member : condition.members) {
            answers.push_back(AnswerOf(member, main, rule));
            connectors.push_back(member.connector);
        }
        return sn_evaluate_condition_list(std::move(answers), std::move(connectors), main, rule);
    }
    SnAnswer answer{{}, &condition};
    if (condition.test == SnTest::Comparison) {
        answer.ofRightOperand = sn_evaluate_comparison(condition.operand, condition.operands.front().operand,
                                                       condition.comparison, answer.places, rule);
    } else {
        answer.places = EvaluateOccurrence(condition, main, rule);
    }
    if (!answer.ofRightOperand)
        sn_reanchor_previous(answer.places, sn_collect_subscripts(condition.operand), rule);
    return answer;
}

/// The answer of the outermost condition.
SnInstances Answer(const SN_CONDITION_T& condition, const SnInstances& main, SnEvaluation& rule) {
    std::vector<SnAnswer> answers;
    answers.push_back(AnswerOf(condition, main, rule));
    return sn_evaluate_condition_list(std::move(answers), {SnConnector::None}, main, rule).places;
}

/// Gives each place the verdict of a comparison. Where it has none there is nothing to decide.
void JudgeComparison(const SN_STATEMENT_T& statement, SnInstances& main, SnEvaluation& rule) {
    SN_CONDITION_T condition;
    condition.operand = statement.operand;
    condition.comparison = statement.comparison;
    condition.operands = statement.operands;
    for (SN_INSTANCE_T& place : main) place.verdict = SnVerdict::Undecided;
    const SN_CONDITION_T prepared = Prepare(condition, statement.operand.set);
    SnInstances result = Answer(prepared, main, rule);
    sn_take_results(result, main, rule);
    sn_mark_exempt(main);
}

void sn_evaluate_statement(const SN_STATEMENT_T& statement, SnInstances& main, SnEvaluation& rule) {
    if (statement.demand == SnDemand::Comparison) return JudgeComparison(statement, main, rule);
    for (SN_INSTANCE_T& place : main) {
        const SnPresence presence = sn_presence_below(statement.operand, place, rule);
        const bool holds = place.state == SnState::Holds;
        const bool isPresent = presence == SnPresence::Present;
        const bool isBroken = statement.demand == SnDemand::Mandatory
                                  ? holds && presence == SnPresence::Absent
                              : statement.demand == SnDemand::Prohibited ? holds && isPresent
                              : presence == SnPresence::OnlyMarker       ? false
                                                                         : isPresent != holds;
        place.verdict = isBroken ? SnVerdict::Broken : SnVerdict::Satisfied;
        if (!isBroken) place.children = SnInstances();
    }
}

/// The verdicts were found at the right operand, and go to the left one.
SnInstances MoveToLeft(const SN_OPERAND_T& left, SnSubscripts ofRight, SnInstances verdicts,
                       SnEvaluation& rule) {
    SnInstances places = sn_get_operand_instances(left, rule);
    for (const SN_SUBSCRIPT_T& subscript : ofRight) {
        if (subscript.Kind() == SnSubscriptKind::Previous && subscript.Matches(verdicts.front()))
            sn_shift_verdicts(verdicts);
    }
    sn_transfer_verdicts(std::move(verdicts), places, rule);
    return places;
}

void Judge(const SN_RULE_T& written, SnEvaluation& rule, std::vector<Finding>& found) {
    const SN_STATEMENT_T& statement = written.statement;
    const SN_OPERAND_T& left = statement.operand;
    SN_OPERAND_T right = sn_pick_corresponding_operand(statement.operands);
    CompleteSet(right, left.set);
    const std::vector<SN_SUBSCRIPT_T> ofLeft = sn_collect_subscripts(left),
                                      ofRight = sn_collect_subscripts(right);
    const bool hasLetter = FindLetter(ofRight);
    if (hasLetter && FindLetter(ofLeft) && !sn_same_correlation(ofLeft, ofRight)) {
        Log_WriteAt(Here(), "illegal use of corresponding subscript");
        throw SnFailure{-1};
    }

    const bool isRightLed = hasLetter && !FindLetter(ofLeft);
    SnInstances main = sn_get_operand_instances(isRightLed ? right : left, rule);
    if (written.condition) {
        const SN_CONDITION_T condition = Prepare(*written.condition, left.set);
        SnInstances answer = Answer(condition, main, rule);
        if (main.empty() && !answer.empty()) main = sn_get_subscripted_instances(left, rule);
        sn_propagate_states(std::move(answer), main, rule);
    } else {
        sn_set_states(main, SnState::Holds);
    }
    if (main.empty()) return;

    sn_evaluate_statement(statement, main, rule);
    if (isRightLed) main = MoveToLeft(left, ofRight, std::move(main), rule);
    if (std::ranges::find(main, SnVerdict::Broken, &SN_INSTANCE_T::verdict) == main.end()) return;
    sn_collect_errors(statement.comparison, isRightLed, main, sn_write_rule(written), rule.message, found);
}

}  // namespace

int sn_evaluate_rule(const Shared::DefinitionIndex& index, const SN_RULE_T& rule, const SN_MESSAGE_T& message,
                     WorkLimit& work, std::vector<Finding>& found) {
    SnEvaluation evaluation{index, message, work};
    const std::size_t before = found.size();
    try {
        Judge(rule, evaluation, found);
    } catch (const SnFailure& failure) {
        found.resize(before);
        return failure.status;
    }
    return 0;
}

}  // namespace Legacy
