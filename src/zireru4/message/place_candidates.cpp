#include "zireru4/message/place_candidates.h"

#include <algorithm>
#include <tuple>

#include <boost/container_hash/hash.hpp>

namespace Zireru4 {
namespace {

using State = AutomatonMoves::State;
using Transition = AutomatonMoves::Transition;

Misfit MisfitAt(const PlaceEntry& place, const PlaceQuestion& question) {
    for (const auto& [wanting, misfit] : *question.misfits) {
        if (wanting == &place) return misfit;
    }
    return kAnyValue;
}

}  // namespace

std::size_t CandidateFinder::KeyHash::operator()(const Key& key) const {
    std::size_t hash = key.states;
    boost::hash_combine(hash, key.question.set);
    boost::hash_combine(hash, key.question.misfits);
    return hash;
}

const PlaceCandidates& CandidateFinder::Find(AutomatonMoves::Id states, const PlaceQuestion& question) {
    const auto [known, isNew] = candidates_.try_emplace({states, question});
    if (isNew) known->second = Collect(states, question);
    return known->second;
}

bool CandidateFinder::IsOutOfOrder(AutomatonMoves::Id states, const PlaceEntry& place, bool isFirst) {
    if (index_.SetMoves().Step(states, *place.component) != 0) return false;
    const auto [known, isNew] = comeLater_.try_emplace({states, {place.set, nullptr, isFirst}});
    if (isNew) known->second = !CollectLater(states, *place.set, isFirst, false).empty();
    return !known->second;
}

/// What is next goes before what comes later, and that before places that are behind.
PlaceCandidates CandidateFinder::Collect(AutomatonMoves::Id states, const PlaceQuestion& question) const {
    PlaceCandidates result{.places = CollectNext(states, question, false)};
    if (result.places.empty()) result.places = CollectNext(states, question, true);
    if (result.places.empty()) {
        result.isOutOfTurn = true;
        result.places = CollectLater(states, *question.set, question.isFirst, true);
    }
    if (result.places.empty()) {
        result.isLastResort = true;
        result.places = CollectAll(question);
    }
    for (PlaceCandidate& candidate : result.places) {
        candidate.misfit = MisfitAt(*candidate.place, question);
    }
    const auto orderOf = [](const PlaceCandidate& candidate) {
        return std::tuple(static_cast<std::uint32_t>(candidate.place->setSequenceNumber),
                          candidate.place->automatNumber, candidate.skips);
    };
    std::stable_sort(result.places.begin(), result.places.end(),
                     [&](const PlaceCandidate& left, const PlaceCandidate& right) {
                         return orderOf(left) < orderOf(right);
                     });
    return result;
}

CandidateFinder::Places CandidateFinder::CollectNext(AutomatonMoves::Id states, const PlaceQuestion& question,
                                                     bool ignoreValues) const {
    Places result;
    for (const State* state : index_.SetMoves().StatesOf(states)) {
        for (const Transition& transition : state->transitions) {
            if (index_.SetMoves().IsPassable(transition)) continue;
            const PlaceEntry* place = index_.PlaceOf(*transition.label);
            if (place->set != question.set || !MayStandAt(*place, question.isFirst)) continue;
            if (!ignoreValues && question.set->shape == SetShape::Gentext &&
                MisfitAt(*place, question) == kWrongValue)
                continue;
            result.push_back({place, 0});
        }
    }
    return result;
}

/// Places that come up when one or more others are passed over.
CandidateFinder::Places CandidateFinder::CollectLater(AutomatonMoves::Id states, const SetEntry& set,
                                                      bool isFirst, bool withRequired) const {
    const AutomatonMoves& moves = index_.SetMoves();
    constexpr std::uint32_t kNotReached = 0xFFFFFFFF;
    std::vector<std::uint32_t> skips(index_.Format().GetAutomaton().GetStates().size(), kNotReached);
    const auto skipsTo = [&](const State* state) -> std::uint32_t& {
        return skips[static_cast<std::size_t>(state->serial)];
    };
    AutomatonMoves::States queue = moves.StatesOf(states);
    for (const State* state : queue) skipsTo(state) = 0;

    Places result;
    for (std::size_t i = 0; i < queue.size(); ++i) {
        const State* state = queue[i];
        for (const Transition& transition : state->transitions) {
            if (!moves.IsPassable(transition) && (withRequired || !transition.label->required)) {
                const PlaceEntry* place = index_.PlaceOf(*transition.label);
                if (place->set == &set && skipsTo(state) != 0 && MayStandAt(*place, isFirst)) {
                    result.push_back({place, skipsTo(state)});
                }
            }
            if (skipsTo(transition.target) != kNotReached) continue;
            // Of two transitions between the same states the first one tells: an optional set counts.
            skipsTo(transition.target) = skipsTo(state) + (moves.IsPassable(transition) ? 0 : 1);
            queue.push_back(transition.target);
        }
    }
    return result;
}

CandidateFinder::Places CandidateFinder::CollectAll(const PlaceQuestion& question) const {
    Places result;
    for (const PlaceEntry* place : question.set->places) {
        if (MayStandAt(*place, question.isFirst)) result.push_back({place, kUnboundedSkips});
    }
    return result;
}

/// Only the first set is bound to the window.
bool CandidateFinder::MayStandAt(const PlaceEntry& place, bool isFirst) const {
    return !isFirst || window_.Contains(place);
}

}  // namespace Zireru4
