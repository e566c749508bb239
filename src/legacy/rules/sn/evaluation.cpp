/*
 * Judges one rule against one message and turns what breaks it into findings. The evaluator
 * settles which item the rule judges, evaluates the condition, carries its states over to the
 * elements of that item and then judges each by the demand of the statement. The reporter walks
 * down the violated elements and names the innermost ones. Findings are added only after all
 * judging is done, and an SnFailure during it makes the result false.
 */
#include "legacy/rules/sn/evaluation.h"

#include <algorithm>
#include <string>
#include <utility>

#include "legacy/rules/sn/comparison.h"
#include "legacy/rules/sn/rule_text.h"

namespace Legacy {

namespace {

/// Reports the innermost elements that break a rule.
class Reporter {
public:
    // The rule is written out once, and every finding quotes the same text.
    Reporter(const SnRule& rule, const SnMessage& message, std::vector<Finding>& found)
        : text_(WriteSnRule(rule)), message_(message), found_(found) {}

    /// `segment` is the closest one around the elements; null for none.
    void Report(const SnElements& elements, const SnElement* segment) {
        for (const SnElement& element : elements) {
            if (element.state != SnState::Violated) continue;
            const SnElement* around = element.item.level == SnLevel::Segment ? &element : segment;
            // The count before the descent shows whether anything deeper was reported. A violated
            // set with two violated fields gives two findings for the fields and none for the set;
            // a set that lacks a demanded field has nothing inside and is reported itself.
            const std::size_t before = found_.size();
            Report(element.inside, around);
            if (found_.size() == before) Append(element, around);
        }
    }

private:
    void Append(const SnElement& element, const SnElement* segment) {
        Finding& finding = found_.emplace_back();
        finding.code = ErrorCode::BrokenRule;
        finding.condition = text_;
        // Filled from the outside in: line and element name are first those of the segment, and
        // the set and the field then overwrite them with the closer place.
        if (segment) {
            const SnSet& first = message_.Set(segment->firstSet);
            finding.segment = segment->firstSet;
            finding.segment_name = first.sfi;
            finding.line = first.line;
            if (element.item.level == SnLevel::Segment) finding.element_name = first.name;
        }
        // Elements of the message or a segment have no single set to name. Outside any segment,
        // only the code and the text of the rule are given.
        if (element.item.level <= SnLevel::Segment) return;
        const SnSet& set = message_.Set(element.firstSet);
        finding.set_ordinal = element.firstSet;
        finding.set_number = set.number;
        finding.set_name = set.sfi;
        finding.element_name = set.name;
        finding.line = set.line;
        if (element.item.level != SnLevel::Field) return;
        finding.field_number = element.firstField;
        // Fields are counted from 1, hence the step back for the index. A field group has returned
        // above and keeps the line of its set.
        finding.line = set.fields[static_cast<std::size_t>(element.firstField - 1)].line;
    }

    const std::string text_;
    const SnMessage& message_;
    std::vector<Finding>& found_;
};

/// One rule at work on one message.
class Evaluator {
public:
    // Judged() reads statement_, subject_ and search_ while the object is still being built.
    // Members are initialized in the order of their declaration, so judged_ has to stay the last
    // of them.
    Evaluator(const SnRule& rule, const SnSearch& search)
        : statement_(rule.statement), condition_(rule.condition), search_(search),
          subject_(PathTo(statement_.operand, 0, search.index)), judged_(Judged()) {}

    /// The elements that the rule judges; those that break it are violated.
    SnElements Judge() const {
        const SnAnswer condition = condition_ ? Answer(*condition_) : SnAnswer();
        SnElements elements = search_.All(judged_);
        // Where the judged item does not occur there is nothing to break the rule, and no
        // comparison is made.
        if (elements.empty()) return elements;
        if (statement_.demand == SnDemand::Comparison) elements = Compared();
        // Has to follow the line above: the states match the elements by index, and Compared may
        // return another list than All.
        const std::vector<SnState> conditions = StatesAt(elements, condition, search_);
        for (std::size_t i = 0; i < elements.size(); ++i)
            JudgeElement(elements[i], !condition_ || conditions[i] == SnState::Holds);
        return elements;
    }

private:
    /// Several values are compared with each occurrence by itself: there a letter only says which belong
    /// together.
    SnItem Judged() const {
        if (statement_.operands.size() < 2)
            return StatementItem(subject_, statement_.comparison, search_.index);
        // Works on a copy, since Compared still needs the letters in subject_ to check them
        // against the right operands.
        SnPath path = subject_;
        for (SnStep& step : path)
            if (step.subscript.IsLetter()) step.subscript = {};
        return StatementItem(path, statement_.comparison, search_.index);
    }

    void JudgeElement(SnElement& element, bool isAsked) const {
        // Without a condition that holds, only MandatoryOrProhibited still demands something. For
        // a comparison this also discards the state that Compared has set.
        if (!isAsked && statement_.demand != SnDemand::MandatoryOrProhibited) {
            element.state = SnState::Undecided;
        } else if (statement_.demand != SnDemand::Comparison) {
            const SnSteps steps = StepsInside(subject_, judged_);
            element.inside = search_.Inside(element, steps);
            // With MandatoryOrProhibited a condition that does not hold turns the demand round:
            // the item is then not wanted, and its presence breaks the rule.
            const bool isWanted = isAsked && statement_.demand != SnDemand::Prohibited;
            JudgeOccurrence(element, subject_.back().item, isWanted, false);
        }
    }

    /// What the comparison of the statement gives for each element.
    SnElements Compared() const {
        const SnStep* const letter = FindLetter(subject_);
        // Tells whether the elements inside may be reported. It turns false for comparisons of
        // counts, and when a right operand has a letter but the left one has none.
        bool namesFields = !ComparesCounts(statement_.comparison);
        JoinedAnswers joined(judged_, search_);
        for (const SnListedOperand& listed : statement_.operands) {
            if (listed.operand.kind == SnOperandKind::Item) {
                const SnPath right = PathTo(listed.operand, statement_.operand.set, search_.index);
                const SnStep* const partner = FindLetter(right);
                // Letters on both sides must be the same, as they pair up occurrences. A letter on
                // one side only is let through.
                if (letter && partner && letter->subscript != partner->subscript)
                    Refuse("illegal use of corresponding subscript");
                namesFields &= letter || !partner;
            }
            SnAnswer answer = CompareWith(listed, subject_, statement_.comparison, false);
            // What the message does not have is no value to choose.
            if (!answer.elements.empty()) {
                const bool isAround = Encloses(answer.item, judged_, search_.index);
                joined.Add(isAround ? AnswerAt(judged_, std::move(answer)) : Bring(answer, judged_, search_));
            }
            // The connector is passed on even if the operand gave no elements and was not added.
            joined.Connect(listed.connector);
        }
        SnElements elements = joined.Take().elements;
        if (!namesFields) {
            // With nothing inside, the reporter names the judged element itself instead of a field
            // in it.
            for (SnElement& element : elements) element.inside.clear();
        }
        return elements;
    }

    SnAnswer CompareWith(const SnListedOperand& right, const SnPath& left, SnComparison comparison,
                         bool isCondition) const {
        return Compare(left, comparison, right.operand, statement_.operand.set, isCondition, search_);
    }

    // Calls itself for the members of a group, so nested groups are joined first and enter the
    // outer group as one answer. In the other cases the answers for the listed values are joined
    // in the same way, all with the same left path.
    SnAnswer Answer(const SnCondition& condition) const {
        JoinedAnswers joined(judged_, search_);
        if (condition.IsGroup()) {
            for (const SnCondition& member : condition.members) {
                joined.Add(Answer(member));
                joined.Connect(member.connector);
            }
            return joined.Take();
        }
        const SnPath path = PathTo(condition.operand, statement_.operand.set, search_.index);
        if (condition.test != SnTest::Comparison) return Occurrence(condition, path);
        for (const SnListedOperand& listed : condition.operands) {
            joined.Add(CompareWith(listed, path, condition.comparison, true));
            joined.Connect(listed.connector);
        }
        return joined.Take();
    }

    SnAnswer Occurrence(const SnCondition& condition, const SnPath& path) const {
        const SnItem set{SnLevel::Set, path.back().item.row};
        // A field is looked for in the set that is judged.
        const bool isOwnField = judged_ == set && condition.operand.field && !condition.operand.fieldGroup &&
                                !condition.operand.setSubscript;
        // If the rule judges set 3 and the condition asks for a field of set 3 without a subscript
        // on the set, the answer is given per set, so that each one is asked about its own field.
        const SnItem item = isOwnField ? set : ConditionItem(path, SnComparison::None, search_.index);
        const SnSteps steps = StepsInside(path, item);
        const bool isWanted = condition.test == SnTest::Occurs;
        // An item that is found nowhere leaves the list empty, and this state is all that the
        // answer says: a test for absence holds, a test for occurrence stays undecided.
        SnAnswer answer{item, search_.All(item), isWanted ? SnState::Undecided : SnState::Holds};
        for (SnElement& element : answer.elements) {
            element.inside = search_.Inside(element, steps);
            JudgeOccurrence(element, path.back().item, isWanted, true);
        }
        const SnStep* const previous = FindStep(steps, SnSubscriptKind::Previous);
        return previous ? TakeFromPrevious(previous->item, std::move(answer)) : answer;
    }

    /// Says whether an item occurs in an element, and in all inside of it; with `isWanted` false, whether it
    /// does not. Conditions take a field that is neither present nor absent for absent.
    void JudgeOccurrence(SnElement& element, const SnItem& item, bool isWanted, bool isCondition) const {
        if (element.inside.empty()) {
            const SnPresence presence = search_.Presence(element, item);
            // In a demand, a field with only the marker neither fulfils nor breaks the rule. In a
            // condition it falls through to the comparison below, where anything but Present
            // counts as absent.
            const bool isOpen = presence == SnPresence::OnlyMarker && !isCondition;
            element.state =
                isOpen ? SnState::Undecided : StateOf((presence == SnPresence::Present) == isWanted);
            return;
        }
        // The inner states must be set first, since the state of the element is combined from
        // them. One present field among three is enough if the item is wanted; if it is not, that
        // same field violates the set.
        for (SnElement& inside : element.inside) JudgeOccurrence(inside, item, isWanted, isCondition);
        element.state = Combine(element.inside, isWanted ? SnQuantor::Some : SnQuantor::All);
    }

    // The statement, the condition and the search are only referred to and must outlive the
    // evaluator.
    const SnStatement& statement_;
    const std::optional<SnCondition>& condition_;
    const SnSearch& search_;
    const SnPath subject_;
    const SnItem judged_;
};

}  // namespace

// The result tells whether the rule could be evaluated, not whether the message keeps it: a broken
// rule also returns true, with its findings added to the list.
bool EvaluateSnRule(const SnRule& rule, const SnMessage& message, WorkLimit& work,
                    std::vector<Finding>& found) {
    try {
        const SnSearch search(message, work);
        const SnElements elements = Evaluator(rule, search).Judge();
        // The reporter is created only for a broken rule, so the text of a rule that is kept is
        // never written.
        if (std::ranges::find(elements, SnState::Violated, &SnElement::state) != elements.end())
            Reporter(rule, message, found).Report(elements, nullptr);
        return true;
    } catch (const SnFailure&) {
        return false;
    }
}

}  // namespace Legacy
