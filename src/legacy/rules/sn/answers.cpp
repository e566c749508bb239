#include "legacy/rules/sn/answers.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace Legacy {

namespace {

using Position = std::pair<int, int>;  // of a set, and of a field in it

Position Begin(const SnElement& element) {
    return {element.firstSet, element.firstField};
}

Position End(const SnElement& element) {
    const bool isInSet = element.item.level >= SnLevel::FieldGroup;
    return {element.lastSet, isInSet ? element.lastField : std::numeric_limits<int>::max()};
}

/// Goes on in a list up to the end of an element, and visits what stands in it.
template <class Visit>
void ForEachIn(const SnElement& around, const SnElements& list, std::size_t& next, const Visit& visit) {
    for (; next < list.size() && Begin(list[next]) <= End(around); ++next) {
        if (Begin(list[next]) >= Begin(around)) visit(next);
    }
}

SnState Joint(SnState one, SnConnector connector, SnState other) {
    return connector == SnConnector::And ? std::min(one, other) : std::max(one, other);
}

}  // namespace

SnAnswer AnswerAt(const SnItem& item, SnAnswer answer) {
    if (answer.item == item) return answer;
    SnElements elements;
    for (SnElement* element : ElementsOf(item, answer.elements)) elements.push_back(std::move(*element));
    answer.item = item;
    answer.elements = std::move(elements);
    return answer;
}

std::vector<SnState> StatesAt(const SnElements& elements, const SnAnswer& answer, const SnSearch& search) {
    std::vector<SnState> states(elements.size(), SnState::Undecided);
    if (elements.empty() || answer.elements.empty()) return states;
    std::size_t source = 0, target = 0;
    for (const SnElement& around : search.All(AroundBoth(answer.item, elements.front().item, search.index))) {
        SnState state = SnState::Undecided;
        ForEachIn(around, answer.elements, source, [&](std::size_t i) {
            const SnState said = answer.elements[i].state;
            if (state != SnState::Violated && said != SnState::Undecided) state = said;
        });
        ForEachIn(around, elements, target, [&](std::size_t i) { states[i] = state; });
    }
    return states;
}

SnAnswer Bring(const SnAnswer& answer, const SnItem& item, const SnSearch& search) {
    SnAnswer brought{item, item, search.All(item)};
    const std::vector<SnState> states = StatesAt(brought.elements, answer, search);
    for (std::size_t i = 0; i < states.size(); ++i) brought.elements[i].state = states[i];
    return brought;
}

SnState Combine(const SnElements& list, SnQuantor quantor) {
    const SnState decides = StateOf(quantor == SnQuantor::Some);
    SnState state = SnState::Undecided;
    for (const SnElement& element : list) {
        if (element.state != SnState::Undecided) state = element.state;
        if (state == decides) break;
    }
    return state;
}

SnAnswer TakeFromPrevious(const SnItem& item, SnAnswer answer) {
    SnAnswer each = AnswerAt(item, answer);
    SnElements& list = each.elements;
    if (list.empty()) {
        for (SnElement& element : answer.elements) element.state = SnState::Undecided;
        return answer;
    }
    for (std::size_t i = list.size(); i-- > 0;) {
        list[i].state = i ? list[i - 1].state : SnState::Undecided;
        list[i].inside = i ? std::move(list[i - 1].inside) : SnElements();
    }
    return each;
}

void JoinedAnswers::Add(SnAnswer answer, SnConnector connector) {
    run_ = Join(std::move(run_), std::move(answer), SnConnector::And);
    if (connector != SnConnector::And) all_ = Join(std::move(all_), std::exchange(run_, {}), SnConnector::Or);
}

/// An answer without elements says nothing.
SnAnswer JoinedAnswers::Join(SnAnswer one, SnAnswer other, SnConnector connector) const {
    if (one.elements.empty()) return other;
    if (other.elements.empty()) return one;
    const bool isSameLetter = one.letter.subscript && one.letter.subscript == other.letter.subscript;
    if (isSameLetter && (one.isOfRight || other.isOfRight))
        return JoinByLetter(std::move(one), std::move(other), connector);
    const SnItem place = BringTogether(one, other);
    SnAnswer joined = Bring(one, place, search_);
    const std::vector<SnState> states = StatesAt(joined.elements, other, search_);
    for (std::size_t i = 0; i < states.size(); ++i) {
        SnState& state = joined.elements[i].state;
        state = Joint(state, connector, states[i]);
    }
    return joined;
}

/// The same letter means the same occurrence: one for which both answers hold together is enough.
SnAnswer JoinedAnswers::JoinByLetter(SnAnswer one, SnAnswer other, SnConnector connector) const {
    const SnItem place = AroundBoth(one.item, other.item, search_.index);
    SnAnswer joined{place, one.letter.item, search_.All(place), one.letter, true};
    const SnElements ofOne = AnswerAt(one.letter.item, std::move(one)).elements,
                     ofOther = AnswerAt(other.letter.item, std::move(other)).elements;
    std::size_t next = 0, nextOther = 0;
    for (SnElement& element : joined.elements) {
        ForEachIn(element, ofOne, next, [&](std::size_t i) { element.inside.push_back(ofOne[i]); });
        std::size_t rank = 0;
        ForEachIn(element, ofOther, nextOther, [&](std::size_t i) {
            if (rank == element.inside.size()) return;
            SnState& state = element.inside[rank++].state;
            state = Joint(state, connector, ofOther[i].state);
        });
        element.state = Combine(element.inside, SnQuantor::Some);
    }
    return joined;
}

/// Where two answers meet. One about something close to what the statement judges goes there first: elsewhere
/// it says nothing.
SnItem JoinedAnswers::BringTogether(SnAnswer& one, SnAnswer& other) const {
    const Shared::DefinitionIndex& index = search_.index;
    const SnItem both = AroundBoth(one.innermost, other.item, index);
    for (const auto& [close, far] : {std::pair(&one, &other), std::pair(&other, &one)}) {
        const SnItem item = AroundBoth(close->innermost, judged_, index);
        if (!Encloses(both, item, index)) continue;
        *close = Bring(*close, item, search_);
        return AroundBoth(far->innermost, item, index);
    }
    return both;
}

}  // namespace Legacy
