#include "zireru4/message/place_search.h"

#include <boost/container_hash/hash.hpp>

namespace Zireru4 {
namespace {

constexpr PlaceWay kEndOfMessage{.exists = true};
constexpr PlaceWay kNoWay{};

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
    known_.clear();
    errorsAhead_.assign(steps_.size(), 0);
    for (std::size_t i = steps_.size(); i-- > 1;) {
        errorsAhead_[i - 1] = errorsAhead_[i] + steps_[i - 1].following.errors;
    }

    const PlaceWay* result = Ask(0, beginning.end, beginning.errors, false);
    while (!visits_.empty()) {
        Visit& visit = visits_.back();
        if (visit.candidate == visit.candidates->places.size()) {
            visits_.pop_back();
        } else if (visit.next) {
            Finish(visit);
        } else {
            GoOn(visit);
        }
    }
    return *result;
}

/// The answer is complete when the search comes back to the question that asks.
const PlaceWay* PlaceSearch::Ask(std::uint32_t step, StateSets::Id states, std::uint32_t errors,
                                 bool mayComeAgain) {
    if (step == steps_.size()) return &kEndOfMessage;
    if (mostErrors_ != kAnyErrors && errors + errorsAhead_[step] > mostErrors_) return &kNoWay;

    const PlaceWay** known = nullptr;
    if (mayComeAgain) {
        known = &known_[{step, states, mostErrors_ == kAnyErrors ? 0 : errors}];
        if (*known) return *known;
    }
    const PlaceCandidates& candidates = candidates_.Find(states, steps_[step].question);
    PlaceWay& way = ways_.emplace_back();
    way.isLastResort = candidates.isLastResort;
    if (known) *known = &way;
    visits_.push_back({.candidates = &candidates,
                       .best = &way,
                       .step = step,
                       .errors = errors + (candidates.isLastResort ? 1 : 0),
                       .states = states,
                       .mayComeAgain = mayComeAgain});
    return &way;
}

/// Takes the candidate, passes the known sets behind it and asks the next question.
void PlaceSearch::GoOn(Visit& visit) {
    const Definition::SegmentComponent& place = *visit.candidates->places[visit.candidate].place->component;
    const StateSets::Id before = visit.candidates->isOutOfTurn ? moves_.Resync(place) : visit.states;
    StateSets::Id states = moves_.Closure(moves_.Step(before, place));
    if (states == 0) {
        ++visit.candidate;
        return;
    }
    visit.errorsBehind = 0;
    const KnownSets& following = steps_[visit.step].following;
    if (following.first) {
        const bool isOutOfOrder = candidates_.IsOutOfOrder(states, *following.first, false);
        visit.errorsBehind = following.errors + (isOutOfOrder ? 1 : 0);
        states = following.end;
    }
    const bool hasOtherWays = visit.mayComeAgain || visit.candidate + 1 < visit.candidates->places.size();
    visit.next = Ask(visit.step + 1, states, visit.errors + visit.errorsBehind, hasOtherWays);
}

void PlaceSearch::Finish(Visit& visit) {
    const auto& places = visit.candidates->places;
    const PlaceCandidate& candidate = places[visit.candidate++];
    const PlaceWay& next = *std::exchange(visit.next, nullptr);
    if (!next.exists) {
        visit.states = moves_.WithoutFirst(visit.states);
        return;
    }
    const PlaceWay way{.exists = true,
                       .isLastResort = visit.best->isLastResort,
                       .errors = next.errors + visit.errorsBehind + (visit.best->isLastResort ? 1 : 0),
                       .skips = AddSkips(next.skips, candidate.skips),
                       .place = candidate.place,
                       .next = &next};
    if (IsBetter(way, *visit.best)) *visit.best = way;
    // Places of one number lead to the same states, those that come later over more others.
    while (visit.candidate < places.size() &&
           places[visit.candidate].place->automatonNumber == candidate.place->automatonNumber) {
        ++visit.candidate;
    }
}

bool PlaceSearch::IsBetter(const PlaceWay& way, const PlaceWay& best) {
    if (!best.exists) return true;
    if (way.errors != best.errors) return way.errors < best.errors;
    if (way.next->isLastResort) return false;  // also when the best way goes on with one: the first stays
    if (way.skips != best.skips) return way.skips < best.skips;
    return HasEarlierPlace(way.next, best.next);
}

/// True when there is a question for which the way has an earlier place than the other. Ways soon become one,
/// or have been compared from some question on.
bool PlaceSearch::HasEarlierPlace(const PlaceWay* way, const PlaceWay* other) {
    std::vector<bool*> compared;
    bool result = false;
    for (; way != other && !result; way = way->next, other = other->next) {
        const auto [known, isNew] = comparisons_.try_emplace({way, other}, false);
        if (!isNew) {
            result = known->second;
            break;
        }
        compared.push_back(&known->second);
        result = OrderOf(*way->place) < OrderOf(*other->place);
    }
    if (result) {
        for (bool* const answer : compared) *answer = true;
    }
    return result;
}

std::size_t PlaceSearch::Hash::operator()(const Situation& situation) const {
    std::size_t hash = situation.step;
    boost::hash_combine(hash, situation.states);
    boost::hash_combine(hash, situation.errors);
    return hash;
}

std::size_t PlaceSearch::Hash::operator()(const Pair& ways) const {
    return boost::hash_value(ways);
}

}  // namespace Zireru4
