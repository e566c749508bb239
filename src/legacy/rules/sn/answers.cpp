/*
 * Carries what was found for some elements of a message over to others, and joins such answers
 * with "&" and "/". StatesAt does the carrying: Bring fills a fresh list of elements with it, and
 * Join lays a second answer over the first. JoinedAnswers gathers answers in run_ and closes the
 * run into all_ once something other than "&" follows, so such a Connect must come between the
 * last Add and Take, which reads all_ alone. Lists of elements have to be in message order,
 * because they are walked side by side by cursors that do not go back.
 */
#include "legacy/rules/sn/answers.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

namespace Legacy {

namespace {

using Position = std::pair<int, int>;  // of a set, and of a field in it

Position Begin(const SnElement& element) {
    return {element.firstSet, element.firstField};
}

// Above the level of field groups an element reaches to the end of its last set, so the largest
// field number takes in whatever stands there.
Position End(const SnElement& element) {
    const bool isInSet = element.item.level >= SnLevel::FieldGroup;
    return {element.lastSet, isInSet ? element.lastField : std::numeric_limits<int>::max()};
}

/// Goes on in a list up to the end of an element, and visits what stands in it.
template <class Visit>
void ForEachIn(const SnElement& around, const SnElements& list, std::size_t& next, const Visit& visit) {
    // The caller keeps `next` between calls, so one pass over the list serves a whole row of
    // surrounding elements. What begins before `around` is passed over for good.
    for (; next < list.size() && Begin(list[next]) <= End(around); ++next) {
        if (Begin(list[next]) >= Begin(around)) visit(next);
    }
}

// Relies on the order of the enumerators of SnState: "&" takes the lower state, "/" the higher.
SnState Joint(SnState one, SnConnector connector, SnState other) {
    return connector == SnConnector::And ? std::min(one, other) : std::max(one, other);
}

}  // namespace

SnAnswer AnswerAt(const SnItem& item, SnAnswer answer) {
    if (answer.item == item) return answer;
    SnElements elements;
    // The pointers lead into answer.elements, so the hits are moved to a list of their own before
    // that one is replaced.
    for (SnElement* element : ElementsOf(item, answer.elements)) elements.push_back(std::move(*element));
    answer.item = item;
    answer.elements = std::move(elements);
    return answer;
}

std::vector<SnState> StatesAt(const SnElements& elements, const SnAnswer& answer, const SnSearch& search) {
    std::vector<SnState> states(elements.size(), answer.otherwise);
    if (elements.empty() || answer.elements.empty()) return states;
    std::size_t source = 0, target = 0;
    for (const SnElement& around : search.All(AroundBoth(answer.item, elements.front().item, search.index))) {
        std::optional<SnState> said;
        ForEachIn(around, answer.elements, source, [&](std::size_t i) {
            const SnState next = answer.elements[i].state;
            // A violation sticks, and an undecided state replaces nothing: undecided, violated,
            // undecided gives violated.
            if (!said || (*said != SnState::Violated && next != SnState::Undecided)) said = next;
        });
        // `otherwise` applies only where the answer has no element at all; elements that are all
        // undecided give Undecided instead.
        ForEachIn(around, elements, target,
                  [&](std::size_t i) { states[i] = said.value_or(answer.otherwise); });
    }
    return states;
}

SnAnswer Bring(const SnAnswer& answer, const SnItem& item, const SnSearch& search) {
    // The letter and isOfRight are not carried over, so the result can no longer be joined by
    // letter.
    SnAnswer brought{item, search.All(item), answer.otherwise};
    const std::vector<SnState> states = StatesAt(brought.elements, answer, search);
    for (std::size_t i = 0; i < states.size(); ++i) brought.elements[i].state = states[i];
    return brought;
}

// Stops at the first state that settles the matter: a violated one for All, a fulfilled one for
// Some. Until then the last decided state is kept, so an empty or wholly undecided list gives
// Undecided.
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
    answer.otherwise = SnState::Undecided;
    // Works on a copy, because the answer itself is returned when it holds no element of the item.
    SnAnswer each = AnswerAt(item, answer);
    SnElements& list = each.elements;
    if (list.empty()) {
        for (SnElement& element : answer.elements) element.state = SnState::Undecided;
        return answer;
    }
    // Runs from the back so that each state is read before it is overwritten: states a, b, c
    // become Undecided, a, b. The elements keep their own positions.
    for (std::size_t i = list.size(); i-- > 0;) {
        list[i].state = i ? list[i - 1].state : SnState::Undecided;
        list[i].inside = i ? std::move(list[i - 1].inside) : SnElements();
    }
    return each;
}

void JoinedAnswers::Connect(SnConnector connector) {
    // After "&" the run simply goes on with the next Add.
    if (connector == SnConnector::And || run_.empty()) return;
    Put(all_, JoinAll(run_, SnConnector::And), SnConnector::Or);
}

/// Joins an answer with the part that it meets elsewhere, or with the one that is about what is judged
/// already.
void JoinedAnswers::Put(Parts& parts, SnAnswer answer, SnConnector connector) const {
    const auto isHere = [&](const SnAnswer& one) {
        return !one.isOfRight && Encloses(one.item, judged_, search_.index);
    };
    for (SnAnswer& part : parts) {
        const bool isSameLetter = part.letter.subscript && part.letter.subscript == answer.letter.subscript;
        const SnItem both = AroundBoth(part.item, answer.item, search_.index);
        // The first part that fits takes the answer in. The letter is tried first, since a join by
        // place would lose which occurrence was meant.
        if (isSameLetter && (part.isOfRight || answer.isOfRight)) {
            part = JoinByLetter(std::move(part), std::move(answer), connector);
        } else if (!Encloses(both, judged_, search_.index)) {
            part = Join(both, part, answer, connector);
        } else if (isHere(part) && isHere(answer)) {
            part = Join(judged_, part, answer, connector);
        } else {
            // The two meet only at or around the judged item, and one of them is not about it, so
            // they stay apart until JoinAll.
            continue;
        }
        return;
    }
    parts.push_back(std::move(answer));
}

SnAnswer JoinedAnswers::JoinAll(Parts& parts, SnConnector connector) const {
    if (parts.empty()) return {};
    // A single part is returned as it is, still at its own item; only further parts force a join
    // at the judged one.
    SnAnswer all = std::move(parts.front());
    for (std::size_t i = 1; i < parts.size(); ++i) all = Join(judged_, all, parts[i], connector);
    parts.clear();
    return all;
}

SnAnswer JoinedAnswers::Join(const SnItem& place, const SnAnswer& one, const SnAnswer& other,
                             SnConnector connector) const {
    SnAnswer joined = Bring(one, place, search_);
    const std::vector<SnState> states = StatesAt(joined.elements, other, search_);
    for (std::size_t i = 0; i < states.size(); ++i) {
        SnState& state = joined.elements[i].state;
        state = Joint(state, connector, states[i]);
    }
    joined.otherwise = Joint(one.otherwise, connector, other.otherwise);
    return joined;
}

/// The same letter means the same occurrence: one for which both answers hold together is enough.
SnAnswer JoinedAnswers::JoinByLetter(SnAnswer one, SnAnswer other, SnConnector connector) const {
    const SnItem place = AroundBoth(one.item, other.item, search_.index);
    SnAnswer joined{place, search_.All(place), SnState::Undecided, one.letter, true};
    const SnElements ofOne = AnswerAt(one.letter.item, std::move(one)).elements,
                     ofOther = AnswerAt(other.letter.item, std::move(other)).elements;
    std::size_t next = 0, nextOther = 0;
    for (SnElement& element : joined.elements) {
        ForEachIn(element, ofOne, next, [&](std::size_t i) { element.inside.push_back(ofOne[i]); });
        std::size_t rank = 0;
        // Partners are found by rank within the place: the second of one goes with the second of
        // the other. Surplus elements of the other are ignored.
        ForEachIn(element, ofOther, nextOther, [&](std::size_t i) {
            if (rank == element.inside.size()) return;
            SnState& state = element.inside[rank++].state;
            state = Joint(state, connector, ofOther[i].state);
        });
        // Joining pairs before combining matters: if one answer holds only for the first
        // occurrence and the other only for the second, "&" fails here, though each alone would
        // hold.
        element.state = Combine(element.inside, SnQuantor::Some);
    }
    return joined;
}

}  // namespace Legacy
