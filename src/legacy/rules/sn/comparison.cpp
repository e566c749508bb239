#include "legacy/rules/sn/comparison.h"

#include <algorithm>
#include <string>
#include <utility>

#include "legacy/rules/sn/values.h"

namespace Legacy {

namespace {

/// What elements say together that stand at the first of the steps: all must fit. With ",N" one is enough,
/// also of what stands around; with ",0" none may.
SnState CombineBySubscript(SnElements& list, SnSteps steps) {
    const SnSubscriptKind own = steps.front().subscript.kind;
    if (own == SnSubscriptKind::Zero) {
        for (SnElement& element : list) {
            element.state = Not(element.state);
            if (element.item.level != SnLevel::FieldGroup) continue;
            for (SnElement& field : element.inside) field.state = Not(field.state);
        }
    }
    const auto first = std::ranges::find_if(steps, [](const SnStep& step) { return !!step.subscript; });
    const bool isSome = first != steps.end() && first->subscript.kind == SnSubscriptKind::Some;
    return Combine(list, isSome ? SnQuantor::Some : SnQuantor::All);
}

/// Judges each element of an item in a tree, and combines what is found up to its root. `steps` lead on from
/// the root.
template <class Judge>
SnState JudgeEach(SnElement& root, SnSteps steps, const SnItem& item, const Judge& judge) {
    if (root.item == item) return root.state = judge(root);
    if (root.inside.empty()) return root.state = SnState::Undecided;
    for (SnElement& element : root.inside) JudgeEach(element, steps.subspan(1), item, judge);
    return root.state = CombineBySubscript(root.inside, steps);
}

void RefuseSubscripts(const SnPath& path) {
    if (std::ranges::any_of(path, [](const SnStep& step) { return !!step.subscript; }))
        Refuse("illegal use of subscript");
}

/// The number of an occurrence, ",T", is asked for at the end of a path; what is named behind it adds
/// nothing. True when it is. With a field behind it, ",T" only says which value is meant.
bool EndWithThis(SnPath& right, bool counts) {
    const SnStep* const step = FindStep(right, SnSubscriptKind::This);
    const bool isField = right.back().item.level == SnLevel::Field;
    if (step && step != &right.back() && isField == counts) {
        Refuse(counts ? "illegal use of this subscript, it shall always be at the last component"
                      : "illegal use of the this subscript,  it should be used at the last component");
    }
    if (!step || isField) return false;
    right.resize(static_cast<std::size_t>(step - right.data()) + 1);
    return true;
}

/// Two operands that are compared. The right one has no path when it is a constant.
class Comparer {
public:
    Comparer(SnPath left, SnPath right, SnComparison comparison, const SnSearch& search)
        : left_(std::move(left)), right_(std::move(right)), counts_(ComparesCounts(comparison)),
          comparison_(comparison), search_(search), index_(search.index) {
        if (const SnStep* letter = FindLetter(left_)) letter_ = *letter;
    }

    /// With one value in each place.
    template <class ValueIn> SnAnswer WithValue(const SnItem& meeting, const ValueIn& valueIn) const {
        return JudgePlaces(meeting, [&](SnElement& place) { return JudgeWith(place, valueIn(place)); });
    }

    /// How often the right item occurs in a place.
    int CountIn(const SnElement& place) const {
        const SnSteps steps = StepsInside(right_, place.item);
        SnElements found = search_.Inside(place, steps);
        // Messages pass or fail by that: what has no place counts as one.
        const auto named = std::ranges::find(steps, true, &SnStep::isNamed);
        if (counts_ && (named == steps.end() || ElementsOf(named->item, found).empty())) return 1;
        const SnItem& item = right_.back().item;
        return static_cast<int>(std::ranges::count_if(ElementsOf(item, found), [&](const SnElement* element) {
            return search_.Presence(*element, item) == SnPresence::Present;
        }));
    }

    /// With the values of fields, or with the numbers of occurrences when the path ends with ",T".
    SnAnswer WithElements(const SnItem& meeting, bool isCondition) {
        if (!counts_ && IsField()) CheckLetters();
        const SnStep* const previous = FindStep(right_, SnSubscriptKind::Previous);
        const SnStep* const letter = FindLetter(right_);
        if (counts_ && previous && !Encloses(previous->item, meeting, index_))
            Refuse("meaningless use of previous subscript");
        if (letter && !FindLetter(left_)) {
            const SnStep alone = *letter;
            MakeOneEnough();
            if (isCondition && !previous) return AnswerByLetter(alone, meeting);
            if (!counts_ && !previous) return JudgeByLetter(alone, meeting);
        } else if (!letter && !previous && !counts_ && IsField() && !PairRows(meeting)) {
            RefuseSeveral(meeting);
        }
        return JudgePlaces(
            meeting,
            [&](SnElement& place) {
                SnElement others = RightIn(place);
                if (counts_ && !IsField()) {
                    const std::size_t count = ElementsOf(right_.back().item, others.inside).size();
                    if (count > 1) Refuse("this subscript used on a repeatable component");
                    if (count == 0 && place.item != right_.back().item) return JudgeWith(place, SnValue(0));
                }
                return Match(place, LeftIn(place), others, StepsInside(right_, place.item));
            },
            previous);
    }

private:
    bool IsField() const { return right_.back().item.level == SnLevel::Field; }
    SnSteps LeftIn(const SnElement& place) const { return StepsInside(left_, place.item); }

    SnElement RightIn(const SnElement& place) const {
        SnElement others{place.item, place.occurrence, place.firstSet, place.lastSet};
        others.inside = search_.Inside(place, StepsInside(right_, place.item));
        return others;
    }

    /// Judges all elements of an item, each with the left operand inside of it. `previous` is a step of the
    /// right operand with ",P". The one before must stand in the same element: that is judged as a whole.
    template <class Judge>
    SnAnswer JudgePlaces(const SnItem& item, const Judge& judge, const SnStep* previous = nullptr) const {
        const SnItem judged = previous ? AroundBoth(item, Around(previous->item, index_), index_) : item;
        const SnStep* const ofLeft = FindStep(left_, SnSubscriptKind::Previous);
        const SnItem outer = ofLeft ? AroundBoth(judged, ofLeft->item, index_) : judged;
        SnAnswer answer{outer, search_.All(outer), SnState::Undecided, letter_};
        for (SnElement& place : answer.elements) {
            place.inside = search_.Inside(place, LeftIn(place));
            JudgeEach(place, LeftIn(place), judged, judge);
        }
        if (ofLeft) answer = TakeFromPrevious(ofLeft->item, std::move(answer));
        return Encloses(answer.item, item, index_) ? AnswerAt(item, std::move(answer)) : answer;
    }

    /// Lets `against` compare what the left operand gives in a place: the value of each field, or how often
    /// it occurs in each element.
    template <class Against>
    SnState JudgeLeft(SnElement& place, SnSteps steps, const Against& against) const {
        if (counts_) {
            JudgeCounts(place, against);
            return place.state;
        }
        return JudgeEach(place, steps, left_.back().item, [&](const SnElement& element) {
            const SnField* field = search_.FieldOf(element);
            if (!field || field->isFaulty) return SnState::Undecided;
            return against(SnValue(field->value, field->definition->fieldId), element);
        });
    }

    SnState JudgeWith(SnElement& place, const SnValue& right) const {
        return JudgeLeft(place, LeftIn(place), [&](const SnValue& left, const SnElement& element) {
            return With(left, element, right);
        });
    }

    template <class Against> int JudgeCounts(SnElement& element, const Against& against) const {
        int count = search_.Presence(element, left_.back().item) == SnPresence::Present;
        for (SnElement& inside : element.inside) count += JudgeCounts(inside, against);
        element.state = against(SnValue(count), element);
        return count;
    }

    SnState With(const SnValue& left, const SnElement& element, const SnValue& right) const {
        search_.work.Count();
        if (comparison_ != SnComparison::Shorter) return CompareValues(left, comparison_, right, index_);
        if (right.kind == SnOperandKind::Item) return SnState::Undecided;
        return FitsOnLine(element, right.offset, search_.message);
    }

    /// Compares what stands in two elements: the partners that letters or ",P" give, or each with each.
    SnState Match(SnElement& left, SnSteps ofLeft, SnElement& right, SnSteps ofRight) const {
        const SnStep* const previous = FindStep(ofRight, SnSubscriptKind::Previous);
        const SnStep *const letter = FindLetter(ofLeft), *const partner = FindLetter(ofRight);
        if (!previous && !(letter && partner)) {
            return JudgeLeft(left, ofLeft, [&](const SnValue& value, const SnElement& element) {
                return JudgeEach(right, ofRight, right_.back().item,
                                 [&](const SnElement& other) { return WithElement(value, element, other); });
            });
        }
        // A value has one before it only where a letter says which.
        if (previous && !counts_ && !letter) return SnState::Undecided;
        const auto [leftItem, rightItem] =
            previous ? WithPrevious(ofLeft, previous->item, letter) : OutermostPair(ofLeft, ofRight);

        const std::vector<SnElement*> others = ElementsOf(rightItem, right.inside);
        std::size_t rank = previous ? static_cast<std::size_t>(-1) : 0;  // the first one has none before it
        return JudgeEach(left, ofLeft, leftItem, [&](SnElement& element) {
            const std::size_t own = rank++;
            if (own >= others.size()) return SnState::Undecided;
            return Match(element, StepsInside(ofLeft, leftItem), *others[own],
                         StepsInside(ofRight, rightItem));
        });
    }

    std::pair<SnItem, SnItem> WithPrevious(SnSteps ofLeft, const SnItem& previous,
                                           const SnStep* letter) const {
        const bool isShared = std::ranges::find(ofLeft, previous, &SnStep::item) != ofLeft.end();
        if (counts_ && !isShared) Refuse("meaningless use of previous subscript");
        return {isShared ? previous : letter->item, previous};
    }

    /// The same letter pairs the outermost items of one level first, such as the sets in which two fields
    /// stand.
    static std::pair<SnItem, SnItem> OutermostPair(SnSteps ofLeft, SnSteps ofRight) {
        const SnStep *const letter = FindLetter(ofLeft), *const partner = FindLetter(ofRight);
        const SnSteps around(ofRight.data(), partner);
        for (const SnStep& left : SnSteps(ofLeft.data(), letter)) {
            const auto right = std::ranges::find_if(
                around, [&](const SnStep& step) { return step.item.level == left.item.level; });
            if (right != around.end()) return {left.item, right->item};
        }
        return {letter->item, partner->item};
    }

    /// With the value of a field; ",T" means the number of its occurrence, or of that of a set or segment.
    SnState WithElement(const SnValue& value, const SnElement& element, const SnElement& other) const {
        const SnField* field = search_.FieldOf(other);
        if (!field) return With(value, element, SnValue(other.occurrence));
        if (field->isFaulty || field == search_.FieldOf(element)) return SnState::Undecided;
        // The number of a field is compared like its value, as text.
        const std::string ownNumber = NumberOf(left_, element), otherNumber = NumberOf(right_, other);
        return With(ownNumber.empty() ? value : SnValue(ownNumber, {}), element,
                    SnValue(otherNumber.empty() ? field->value : otherNumber, {}));
    }

    static std::string NumberOf(const SnPath& path, const SnElement& element) {
        const bool isAskedFor = path.back().subscript.kind == SnSubscriptKind::This;
        return isAskedFor ? std::to_string(element.occurrence) : std::string();
    }

    /// The right operand in a place. Those with the letter hold that fit all of the left operand.
    SnElement ByLetter(const SnStep& letter, const SnElement& place) const {
        const SnSteps ofLeft = LeftIn(place), ofRight = StepsInside(right_, place.item);
        SnElement lefts{place.item, place.occurrence, place.firstSet, place.lastSet}, others = RightIn(place);
        lefts.inside = search_.Inside(place, ofLeft);
        JudgeEach(others, ofRight, letter.item, [&](SnElement& other) {
            return Match(lefts, ofLeft, other, StepsInside(ofRight, letter.item));
        });
        return others;
    }

    /// For a condition: another one may name the same occurrences.
    SnAnswer AnswerByLetter(const SnStep& letter, const SnItem& meeting) const {
        SnAnswer answer{meeting, search_.All(meeting), SnState::Undecided, letter, true};
        for (SnElement& place : answer.elements) place = ByLetter(letter, place);
        return answer;
    }

    /// For a statement: all that can be compared stands or falls with the one occurrence.
    SnAnswer JudgeByLetter(const SnStep& letter, const SnItem& meeting) const {
        return JudgePlaces(meeting, [&](SnElement& place) {
            SnElement others = ByLetter(letter, place);
            const SnState state = others.state;
            Match(place, LeftIn(place), others, StepsInside(right_, place.item));
            return JudgeLeft(place, LeftIn(place), [&](const SnValue&, const SnElement& element) {
                return element.state == SnState::Undecided ? element.state : state;
            });
        });
    }

    /// Each letter on the right must stand on the left, too.
    void CheckLetters() const {
        const SnStep *const ofLeft = FindLetter(left_), *const ofRight = FindLetter(right_);
        if (!ofRight) return;
        if (ofLeft && ofLeft->subscript != ofRight->subscript) Refuse("corresponding subscript do not match");
        if (FindLetter(StepsInside(right_, ofRight->item)))
            Refuse("more than one corresponding supscript on an operand");
    }

    /// A letter without a partner: one occurrence that fits is enough.
    void MakeOneEnough() {
        for (SnStep& step : right_)
            if (step.subscript.IsLetter()) step.subscript = {SnSubscriptKind::Some};
        if (!right_.back().subscript) right_.back().subscript = {SnSubscriptKind::Some};
    }

    /// The fields of a table are compared row by row, as if each had a letter. "FG,1" chooses among the rows,
    /// but not "F1,1".
    bool PairRows(const SnItem& meeting) {
        const SnItem rows{SnLevel::FieldGroup, right_.back().item.row};
        const auto leavesOpen = [&](const SnPath& path) {
            const auto row = std::ranges::find(path, rows, &SnStep::item);
            return row != path.end() && (!row->subscript || row->isNamed) && !path.back().subscript;
        };
        if (meeting == rows || !leavesOpen(left_) || !leavesOpen(right_) || !IsTable(rows.row)) return false;
        for (SnStep& step : left_)
            if (step.subscript.IsLetter()) step.subscript = {};
        left_.back().subscript = right_.back().subscript = {SnSubscriptKind::A};
        return true;
    }

    bool IsTable(int row) const {
        const Shared::SetDefinition* set = index_.FindSet(row)->definition;
        return set && set->IsColumnar();
    }

    /// Several values are not compared with several when nothing says which is meant.
    void RefuseSeveral(const SnItem& meeting) const {
        if (meeting.level == SnLevel::FieldGroup) return;
        const auto maybeSeveral = [&](const SnPath& path) {
            const auto leavesOpen = [&](const SnStep& step) {
                if (step.subscript) return false;
                if (step.item.level == SnLevel::Segment) return step.isNamed;
                return step.item.level == SnLevel::Set && index_.FindSet(step.item.row)->repeatable;
            };
            return std::ranges::any_of(StepsInside(path, meeting), leavesOpen) ||
                   Around(path.back().item, index_).level == SnLevel::FieldGroup;
        };
        for (const SnPath* path : {&left_, &right_}) {
            using enum SnSubscriptKind;
            if (FindStep(*path, Some) || FindStep(*path, Zero) || FindStep(*path, Previous)) return;
        }
        if (maybeSeveral(left_) && maybeSeveral(right_))
            Refuse("meaningless rule -comparing two repeatable components");
    }

    SnPath left_, right_;
    SnStep letter_ = {};  ///< of the left operand
    const bool counts_;
    const SnComparison comparison_;
    const SnSearch& search_;
    const Shared::DefinitionIndex& index_;
};

}  // namespace

SnAnswer Compare(const SnPath& left, SnComparison comparison, const SnOperand& right, int ownSet,
                 bool isCondition, const SnSearch& search) {
    const bool counts = ComparesCounts(comparison);
    if (counts) RefuseSubscripts(left);
    if (right.kind != SnOperandKind::Item) {
        if (counts && right.kind != SnOperandKind::Number) return {};
        return Comparer(left, {}, comparison, search)
            .WithValue(ConditionItem(left, comparison, search.index),
                       [&](const SnElement&) { return SnValue(right); });
    }

    SnPath path = PathTo(right, ownSet, search.index);
    const SnItem leftItem = StatementItem(left, comparison, search.index),
                 rightItem = StatementItem(path, comparison, search.index);
    if (leftItem.level == SnLevel::Field && leftItem == rightItem)
        Refuse("a field cannot be compared with itself");
    const bool isCount = !EndWithThis(path, counts) && path.back().item.level != SnLevel::Field;
    if (isCount && counts) RefuseSubscripts(path);
    const SnItem meeting = AroundBoth(leftItem, rightItem, search.index);
    if (search.All(leftItem).empty() || search.All(rightItem).empty()) return {meeting};
    Comparer comparer(left, std::move(path), comparison, search);
    if (!isCount) return comparer.WithElements(meeting, isCondition);
    return comparer.WithValue(meeting,
                              [&](const SnElement& place) { return SnValue(comparer.CountIn(place)); });
}

}  // namespace Legacy
