#include "zireru4/message/automaton_moves.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include <boost/container_hash/hash.hpp>

namespace Zireru4 {
namespace {

constexpr AutomatonMoves::Id kUnknown = 0xFFFFFFFF;

/// Together the remembered states, moves and ways of one message format take some 50 MB at most.
constexpr std::size_t kMostRemembered = 4'000'000;

struct PathKey {
    AutomatonMoves::Id set;
    const AutomatonMoves::Component* target;
    bool noSkip;

    bool operator==(const PathKey&) const = default;
};

struct KeyHash {
    std::size_t operator()(const AutomatonMoves::States& states) const { return boost::hash_value(states); }
    std::size_t operator()(const PathKey& key) const {
        std::size_t hash = key.noSkip;
        boost::hash_combine(hash, key.set);
        boost::hash_combine(hash, key.target);
        return hash;
    }
};

struct KnownPath {
    bool exists;
    AutomatonMoves::Path path;
};

/// In the order and without the doubles that sets of states have.
void MakeSet(AutomatonMoves::States& states) {
    const auto bySerial = [](const auto* left, const auto* right) { return left->serial < right->serial; };
    std::sort(states.begin(), states.end(), bySerial);
    states.erase(std::unique(states.begin(), states.end()), states.end());
}

}  // namespace

struct AutomatonMoves::Memory {
    std::unordered_map<States, Id, KeyHash> ids;
    std::vector<const States*> sets;  ///< by number; the keys of `ids`
    std::vector<Id> closures;
    std::unordered_map<std::uint64_t, Id> steps;  ///< by set and automaton number
    std::unordered_map<int, Id> resyncs;          ///< by automaton number
    std::unordered_map<const Component*, Id> behind;
    std::unordered_map<PathKey, KnownPath, KeyHash> paths;
    std::size_t stateCount = 0, pathLength = 0;
};

AutomatonMoves::AutomatonMoves(const Definition::MessageAutomata& automaton, Walk walk)
    : automaton_(automaton), walk_(walk), memory_(std::make_unique<Memory>()) {
    IdOf({});
}

AutomatonMoves::~AutomatonMoves() = default;

void AutomatonMoves::LimitMemory() {
    if (memory_->stateCount + memory_->steps.size() < kMostRemembered) return;
    memory_ = std::make_unique<Memory>();
    IdOf({});
}

bool AutomatonMoves::IsPassable(const Transition& transition) const {
    if (transition.IsEpsilon() || transition.isSegmentEnd) return true;
    return walk_ == Walk::Sets && transition.label->IsSegmentStructure();
}

AutomatonMoves::Id AutomatonMoves::Start() {
    return IdOf({&automaton_.GetStartState()});
}

AutomatonMoves::Id AutomatonMoves::Closure(Id set) {
    if (const Id known = memory_->closures[set]; known != kUnknown) return known;

    States result = StatesOf(set);
    States reached = result;
    std::vector<bool> isReached(automaton_.GetStates().size());
    for (const State* state : reached) isReached[static_cast<std::size_t>(state->serial)] = true;
    for (std::size_t i = 0; i < reached.size(); ++i) {
        for (const Transition& transition : reached[i]->transitions) {
            if (!IsPassable(transition)) continue;
            auto isKnown = isReached[static_cast<std::size_t>(transition.target->serial)];
            if (isKnown) continue;
            isKnown = true;
            reached.push_back(transition.target);
            if (!IsWaypoint(*transition.target)) result.push_back(transition.target);
        }
    }
    const Id closure = IdOf(std::move(result));
    memory_->closures[set] = closure;
    return closure;
}

bool AutomatonMoves::HasEnd(Id set) const {
    return std::ranges::any_of(StatesOf(set), &State::IsFinal);
}

/// A state that only leads on to others. Sets of states do without them.
bool AutomatonMoves::IsWaypoint(const State& state) const {
    return !state.IsFinal() &&
           std::all_of(state.transitions.begin(), state.transitions.end(),
                       [this](const Transition& transition) { return IsPassable(transition); });
}

AutomatonMoves::Id AutomatonMoves::Step(Id set, const Component& component) {
    const auto number = static_cast<std::uint32_t>(component.automatNumber);
    const auto [known, isNew] = memory_->steps.try_emplace(std::uint64_t{set} << 32 | number, 0);
    if (!isNew) return known->second;

    States result;
    for (const State* state : StatesOf(set)) {
        for (const Transition& transition : state->transitions) {
            if (!IsPassable(transition) && transition.Accepts(&component))
                result.push_back(transition.target);
        }
    }
    return known->second = IdOf(std::move(result));
}

AutomatonMoves::Id AutomatonMoves::Resync(const Component& component) {
    if (memory_->resyncs.empty()) FindResyncs();
    const auto known = memory_->resyncs.find(component.automatNumber);
    return known == memory_->resyncs.end() ? 0 : known->second;
}

void AutomatonMoves::FindResyncs() {
    std::map<int, States> beginnings;
    for (const State& state : automaton_.GetStates()) {
        for (const Transition& transition : state.transitions) {
            if (transition.label && !transition.isSegmentEnd)
                beginnings[transition.label->automatNumber].push_back(&state);
        }
    }
    for (auto& [number, states] : beginnings) memory_->resyncs[number] = IdOf(std::move(states));
}

AutomatonMoves::Id AutomatonMoves::Behind(const Component& component) {
    const auto [known, isNew] = memory_->behind.try_emplace(&component, 0);
    if (!isNew) return known->second;

    States result;
    for (const State* state : StatesOf(Resync(component))) {
        for (const Transition& transition : state->transitions) {
            if (transition.label == &component && !IsPassable(transition))
                result.push_back(transition.target);
        }
    }
    return known->second = IdOf(std::move(result));
}

const AutomatonMoves::Path* AutomatonMoves::FindPath(Id set, const Component* target, bool noSkip) {
    if (memory_->pathLength + memory_->paths.size() > kMostRemembered) {
        memory_->paths.clear();
        memory_->pathLength = 0;
    }
    const auto [known, isNew] = memory_->paths.try_emplace({set, target, noSkip});
    KnownPath& way = known->second;
    if (isNew) {
        way.exists = SearchPath(set, target, noSkip, way.path);
        memory_->pathLength += way.path.size();
    }
    return way.exists ? &way.path : nullptr;
}

/// Breadth first. Among equally short ways the one wins that comes first by serial numbers and the order of
/// the transitions.
bool AutomatonMoves::SearchPath(Id set, const Component* target, bool noSkip, Path& path) const {
    // The end of a segment that does not repeat counts as its beginning. Who is inside of it and asks for it
    // wants to know what may still come there.
    const bool isSingleSegment = target && target->IsSegmentStructure() && target->maximumRepeatability == 1;
    const auto isReached = [&](const Transition& transition) {
        if (!IsPassable(transition)) return transition.label == target;
        if (!target) return transition.target->IsFinal();
        return isSingleSegment && transition.isSegmentEnd &&
               transition.label->automatNumber == target->automatNumber;
    };

    States queue = StatesOf(set);
    const auto isFinal = [](const State* state) { return state->IsFinal(); };
    if (!target && std::any_of(queue.begin(), queue.end(), isFinal)) return true;
    std::vector<const State*> previous(automaton_.GetStates().size());
    std::vector<bool> isKnown(previous.size());
    const auto indexOf = [](const State* state) { return static_cast<std::size_t>(state->serial); };
    for (const State* state : queue) isKnown[indexOf(state)] = true;

    for (std::size_t i = 0; i < queue.size(); ++i) {
        const State* state = queue[i];
        for (const Transition& transition : state->transitions) {
            if (noSkip && transition.isSkip) continue;
            if (isReached(transition)) {
                for (const State* from; (from = previous[indexOf(state)]); state = from) {
                    for (const Transition& passed : from->transitions) {
                        if (passed.target == state && !passed.IsEpsilon()) path.push_back(&passed);
                    }
                }
                std::reverse(path.begin(), path.end());
                return true;
            }
            if (isKnown[indexOf(transition.target)]) continue;
            isKnown[indexOf(transition.target)] = true;
            previous[indexOf(transition.target)] = state;
            queue.push_back(transition.target);
        }
    }
    return false;
}

const AutomatonMoves::States& AutomatonMoves::StatesOf(Id set) const {
    return *memory_->sets[set];
}

AutomatonMoves::Id AutomatonMoves::IdOf(States states) {
    MakeSet(states);
    const auto [known, isNew] =
        memory_->ids.try_emplace(std::move(states), static_cast<Id>(memory_->sets.size()));
    if (isNew) {
        memory_->sets.push_back(&known->first);
        memory_->closures.push_back(kUnknown);
        memory_->stateCount += known->first.size();
    }
    return known->second;
}

}  // namespace Zireru4
