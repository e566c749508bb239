#include "zireru4/message/place_search.h"

#include <utility>

namespace Zireru4 {
namespace {

/// A search that turns back more often counts as one that finds no way. The one that bears with any number of
/// errors never has to turn back.
constexpr std::size_t MostTurnsBack(std::size_t steps) {
    return 10'000 + 50 * steps;
}

/// Of two ways that are compared an answer is remembered at every such step.
constexpr std::uint32_t kStepsBetweenAnswers = 16;

std::uint32_t AddSkips(std::uint32_t left, std::uint32_t right) {
    return right > kUnboundedSkips - left ? kUnboundedSkips : left + right;
}

/// A place without a number goes behind all others.
std::uint32_t OrderOf(const PlaceEntry& place) {
    return static_cast<std::uint32_t>(place.setSequenceNumber);
}

}  // namespace

const PlaceWay& PlaceSearch::Run(const KnownSets& beginning, std::uint32_t mostErrors) {
    mostErrors_ = mostErrors;
    turnsBack_ = 0;
    ways_.clear();
    comparisons_.clear();
    known_.assign(steps_.size(), nullptr);
    errorsAhead_.assign(steps_.size(), 0);
    for (std::size_t i = steps_.size(); i-- > 1;) {
        errorsAhead_[i - 1] = errorsAhead_[i] + steps_[i - 1].following.errors;
    }

    const PlaceWay* result = Ask(0, beginning.end, beginning.errors);
    while (!visits_.empty()) {
        Visit& visit = visits_.back();
        if (visit.candidate == visit.candidates->places.size()) {
            visits_.pop_back();
        } else if (visit.next) {
            Finish(visit);
        } else {
            GoOn(visit);
        }
        if (turnsBack_ > MostTurnsBack(steps_.size())) {
            visits_.clear();
            return noWay_;
        }
    }
    return *result;
}

/// The answer is complete when the search comes back to the question that asks.
PlaceWay* PlaceSearch::Ask(std::uint32_t step, AutomatonMoves::Id states, std::uint32_t errors) {
    if (step == steps_.size()) {
        return isWholeMessage_ && !moves_.HasEnd(states) ? &earlyEnd_ : &endOfMessage_;
    }
    if (mostErrors_ == kAnyErrors) {
        errors = 0;  // they make no difference to what follows
    } else if (errors + errorsAhead_[step] > mostErrors_) {
        return &noWay_;
    }
    if (PlaceWay* known = FindKnown(step, states, errors)) return known;

    const PlaceCandidates& candidates = candidates_.Find(states, steps_[step].question);
    PlaceWay& way = AddKnown(step, states, errors);
    way.isLastResort = candidates.isLastResort;
    visits_.push_back({.candidates = &candidates,
                       .best = &way,
                       .step = step,
                       .errors = errors + (candidates.isLastResort ? 1 : 0),
                       .states = states});
    return &way;
}

/// Begins behind the way that was found last: the same ones are often asked for in the same order.
PlaceWay* PlaceSearch::FindKnown(std::uint32_t step, AutomatonMoves::Id states, std::uint32_t errors) {
    PlaceWay* const last = known_[step];
    if (!last) return nullptr;
    PlaceWay* way = last;
    do {
        way = way->sibling;
        if (way->states == states && way->errorsBefore == errors) return known_[step] = way;
    } while (way != last);
    return nullptr;
}

PlaceWay& PlaceSearch::AddKnown(std::uint32_t step, AutomatonMoves::Id states, std::uint32_t errors) {
    PlaceWay& way = ways_.emplace_back();
    way.states = states;
    way.errorsBefore = errors;
    way.sibling = known_[step] ? std::exchange(known_[step]->sibling, &way) : &way;
    return *(known_[step] = &way);
}

/// Takes the candidate, passes the known sets behind it and asks the next question.
void PlaceSearch::GoOn(Visit& visit) {
    const Definition::SegmentComponent& place = *visit.candidates->places[visit.candidate].place->component;
    const AutomatonMoves::Id before = visit.candidates->isOutOfTurn ? moves_.Resync(place) : visit.states;
    AutomatonMoves::Id states = moves_.Closure(moves_.Step(before, place));
    if (states == 0) {
        ++visit.candidate;
        return;
    }
    visit.errorsBehind = visit.gaps = 0;
    const KnownSets& following = steps_[visit.step].following;
    if (following.first) {
        const bool isOutOfOrder = candidates_.IsOutOfOrder(states, *following.first, false);
        visit.errorsBehind = following.errors + (isOutOfOrder ? 1 : 0);
        visit.gaps = moves_.Step(states, *following.first->component) == 0 ? 1 : 0;
        states = following.end;
    }
    visit.next = Ask(visit.step + 1, states, visit.errors + visit.errorsBehind);
}

void PlaceSearch::Finish(Visit& visit) {
    const auto& places = visit.candidates->places;
    const PlaceCandidate& candidate = places[visit.candidate++];
    PlaceWay& next = *std::exchange(visit.next, nullptr);
    if (!next.exists) {
        ++turnsBack_;
        return;
    }
    PlaceWay way = *visit.best;
    way.exists = true;
    way.errors = next.errors + visit.errorsBehind + (way.isLastResort ? 1 : 0);
    way.skips = AddSkips(next.skips, candidate.skips);
    way.gaps = next.gaps + visit.gaps;
    way.misfit = next.misfit + candidate.misfit;
    way.place = candidate.place;
    way.next = &next;
    if (IsBetter(way, *visit.best, visit.step)) *visit.best = way;
    // Places of one number lead to the same states, those that come later over more others.
    while (visit.candidate < places.size() &&
           places[visit.candidate].place->automatNumber == candidate.place->automatNumber) {
        ++visit.candidate;
    }
}

bool PlaceSearch::IsBetter(const PlaceWay& way, const PlaceWay& best, std::uint32_t step) {
    if (!best.exists) return true;
    if (way.errors != best.errors) return way.errors < best.errors;
    if (way.next->isLastResort) return false;  // also when the best way goes on with one: the first stays
    if (way.skips != best.skips) return way.skips < best.skips;
    if (way.gaps != best.gaps) return way.gaps < best.gaps;
    if (way.misfit != best.misfit) return way.misfit < best.misfit;
    return HasEarlierPlace(way.next, best.next, step + 1);
}

/// True when there is a question, from `step` on, for which the way has an earlier place than the other. Most
/// ways soon differ or become one. For those that run side by side the answer is remembered now and then:
/// none is followed far, and few answers are kept.
bool PlaceSearch::HasEarlierPlace(PlaceWay* way, PlaceWay* other, std::uint32_t step) {
    const std::size_t firstNew = comparisons_.size();
    bool result = false;
    for (; way != other && way->place && !result; way = way->next, other = other->next, ++step) {
        if (step % kStepsBetweenAnswers == 0) {
            const PlaceWay::Comparison* known = way->comparisons;
            while (known && known->other != other) known = known->next;
            if (known) {
                result = known->hasEarlierPlace;
                break;
            }
            way->comparisons =
                &comparisons_.emplace_back(PlaceWay::Comparison{other, false, way->comparisons});
        }
        result = OrderOf(*way->place) < OrderOf(*other->place);
    }
    for (std::size_t i = firstNew; i < comparisons_.size(); ++i) comparisons_[i].hasEarlierPlace = result;
    return result;
}

}  // namespace Zireru4
