#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "zireru4/message/parsed_message.h"
#include "zireru4/message/set_placement.h"

namespace Zireru4 {

/// Places sets as PlaceSets does, in the plain way: sets of states as they are, and recursion over all ways.
/// Its time doubles with each set, so it gives up when it would take too long.
class PlainPlacement {
public:
    PlainPlacement(const MessageIndex& index, SetWindow window, std::vector<ParsedSet> sets)
        : index_(index), window_(window), sets_(std::move(sets)) {}

    bool HasGivenUp() const { return tries_ > kMostTries; }

    /// Empty when there is no way.
    std::vector<const PlaceEntry*> Match() {
        for (const bool cutsErrors : {true, false}) {
            cutsErrors_ = cutsErrors;
            current_ = {&index_.Format().GetAutomaton().GetStartState()};
            beginning_.reset();
            Candidate best;
            if (!Search(0, best)) continue;
            const std::vector<const PlaceEntry*> places = TakePlaces(best);
            return window_.IsWholeMessage() && HoldByValues(best, places) ? Match() : places;
        }
        return {};
    }

private:
    using State = Definition::MessageAutomata::State;
    using Transition = Definition::MessageAutomata::Transition;
    struct BySerial {
        bool operator()(const State* left, const State* right) const { return left->serial < right->serial; }
    };
    using States = std::set<const State*, BySerial>;

    struct Candidate {
        std::deque<const PlaceEntry*> path = {};
        std::uint32_t errors = 0, skips = 0, recoveries = 0, gaps = 0;
        std::uint32_t wrongValues = 0, wantedValues = 0;
    };
    struct Choice {
        const PlaceEntry* place;
        std::uint32_t cost;
    };
    static constexpr std::uint32_t kUnbounded = 0xFFFFFFFF;

    std::vector<const PlaceEntry*> TakePlaces(const Candidate& best) const {
        std::vector<const PlaceEntry*> result;
        std::size_t next = 0;
        for (const ParsedSet& set : sets_) {
            result.push_back(set.place ? set.place : best.path[next++]);
        }
        return result;
    }

    /// Unless the message is right.
    bool HoldByValues(const Candidate& best, const std::vector<const PlaceEntry*>& places) {
        if (!beginning_) return false;
        bool isRight = best.errors == beginning_->errors && best.skips == 0 && best.gaps == 0;
        std::vector<ParsedSet> moved = sets_, held = sets_;
        std::multiset<const PlaceEntry*> left, entered;
        std::set<const PlaceEntry*> taken;
        for (std::size_t i = 0; i < sets_.size(); ++i) {
            if (sets_[i].place) continue;
            const bool repeats = !taken.insert(places[i]).second;
            std::vector<const PlaceEntry*> wanting;
            for (const PlaceEntry* place : sets_[i].format->places) {
                if (FitOf(sets_[i], *place) == Fit::Wanted) wanting.push_back(place);
            }
            if (wanting.size() != 1) continue;
            left.insert(held[i].place = places[i]);
            entered.insert(moved[i].place = wanting.front());
            if (!repeats && FitOf(sets_[i], *places[i]) == Fit::Wrong) isRight = false;
        }
        if (isRight || left.empty()) return false;
        sets_ = left == entered ? held : moved;
        return true;
    }

    bool Search(std::size_t i, Candidate& candidate) {
        if (++tries_ > kMostTries) return false;
        for (; i < sets_.size(); ++i) {
            if (!Closure()) return false;
            const PlaceEntry* place = sets_[i].place;
            if (!place) {
                if (!beginning_) beginning_ = candidate;
                return (!cutsErrors_ || candidate.errors <= 1) && SearchUnassigned(i, candidate);
            }
            const States before = current_;
            if (Step(*place)) continue;
            current_ = before;
            if (CollectLater(*sets_[i].format, false, i == 0).empty()) ++candidate.errors;
            if (i != 0 && !sets_[i - 1].place)
                ++candidate.gaps;  // between known places it makes no difference
            Resync(*place);
            if (!Step(*place)) return false;
        }
        const auto isFinal = [](const State* state) { return state->IsFinal(); };
        if (!Closure()) return false;
        if (window_.IsWholeMessage() && std::none_of(current_.begin(), current_.end(), isFinal)) {
            ++candidate.gaps;
        }
        return true;
    }

    bool SearchUnassigned(std::size_t i, Candidate& result) {
        const SetEntry& set = *sets_[i].format;
        bool isRecovery = false;
        std::vector<Choice> choices = CollectNext(i, false);
        if (choices.empty()) choices = CollectNext(i, true);
        if (choices.empty()) {
            isRecovery = true;
            choices = CollectLater(set, true, i == 0);
        }
        if (choices.empty()) {
            for (const PlaceEntry* place : set.places) {
                if (i != 0 || window_.Contains(*place)) choices.push_back({place, kUnbounded});
            }
            if (choices.empty()) return false;
            ++result.errors;
            ++result.recoveries;
        }
        std::stable_sort(choices.begin(), choices.end(), [](const Choice& left, const Choice& right) {
            const auto order = [](const Choice& choice) {
                return std::tuple(static_cast<std::uint32_t>(choice.place->setSequenceNumber),
                                  choice.place->automatNumber, choice.cost);
            };
            return order(left) < order(right);
        });

        const States before = current_;
        Candidate best{.errors = kUnbounded};
        const PlaceEntry* bestPlace = nullptr;
        for (const Choice& choice : choices) {
            const Fit fit = FitOf(sets_[i], *choice.place);
            if (isRecovery) Resync(*choice.place);
            if (Step(*choice.place)) {
                Candidate sub{.errors = result.errors};
                if (Search(i + 1, sub)) {
                    if (sub.skips != kUnbounded) {
                        sub.skips = choice.cost == kUnbounded ? kUnbounded : sub.skips + choice.cost;
                    }
                    if (fit == Fit::Wrong) ++sub.wrongValues;
                    if (fit == Fit::Wanted) ++sub.wantedValues;
                    if (IsBetter(sub, best)) {
                        bestPlace = choice.place;
                        best.path = sub.path;
                        best.errors = sub.errors;
                        best.skips = sub.skips;
                        best.gaps = sub.gaps;
                        best.wrongValues = sub.wrongValues;
                        best.wantedValues = sub.wantedValues;
                    }
                }
            }
            current_ = before;
        }
        result.path = best.path;
        result.errors = best.errors;
        result.skips = best.skips;
        result.gaps += best.gaps;
        result.wrongValues = best.wrongValues;
        result.wantedValues = best.wantedValues;
        if (bestPlace) result.path.push_front(bestPlace);
        return !result.path.empty();
    }

    static bool IsBetter(const Candidate& sub, const Candidate& best) {
        if (sub.errors != best.errors) return sub.errors < best.errors;
        if (sub.recoveries != best.recoveries) return sub.recoveries < best.recoveries;
        if (sub.skips != best.skips) return sub.skips < best.skips;
        if (sub.path.size() != best.path.size()) return sub.path.size() > best.path.size();
        if (sub.gaps != best.gaps) return sub.gaps < best.gaps;
        if (sub.wrongValues != best.wrongValues) return sub.wrongValues < best.wrongValues;
        if (sub.wantedValues != best.wantedValues) return sub.wantedValues > best.wantedValues;
        for (std::size_t i = 0; i < sub.path.size(); ++i) {
            if (static_cast<std::uint32_t>(sub.path[i]->setSequenceNumber) <
                static_cast<std::uint32_t>(best.path[i]->setSequenceNumber))
                return true;
        }
        return false;
    }

    enum class Fit { Wrong, Any, Wanted };

    static Fit FitOf(const ParsedSet& set, const PlaceEntry& place) {
        bool isWanted = false;
        for (const auto& [field, wanted] : place.setPosition->assignedValues) {
            const std::string_view value = set.ValueOf(field).value_or("");
            const bool isGentext = set.format->shape == SetShape::Gentext;
            if (value != wanted.View() && (isGentext || !value.empty())) return Fit::Wrong;
            if (value == wanted.View()) isWanted = true;
        }
        return isWanted ? Fit::Wanted : Fit::Any;
    }

    std::vector<Choice> CollectNext(std::size_t i, bool relaxed) const {
        const ParsedSet& set = sets_[i];
        std::vector<Choice> result;
        for (const State* state : current_) {
            for (const Transition& transition : state->transitions) {
                if (IsPassable(transition)) continue;
                const PlaceEntry* place = index_.PlaceOf(*transition.label);
                if (place->set != set.format || (i == 0 && !window_.Contains(*place))) continue;
                const bool isGentext = set.format->shape == SetShape::Gentext;
                if (!relaxed && isGentext && FitOf(set, *place) == Fit::Wrong) continue;
                result.push_back({place, 0});
            }
        }
        return result;
    }

    std::vector<Choice> CollectLater(const SetEntry& set, bool relaxed, bool isFirst) const {
        std::deque<const State*> queue(current_.begin(), current_.end());
        std::map<const State*, const State*> previous;
        for (const State* state : queue) previous[state] = nullptr;
        std::vector<Choice> result;
        for (; !queue.empty(); queue.pop_front()) {
            const State* state = queue.front();
            for (const Transition& transition : state->transitions) {
                if (!IsPassable(transition) && (relaxed || !transition.label->required)) {
                    const PlaceEntry* place = index_.PlaceOf(*transition.label);
                    std::uint32_t count = 0;
                    for (const State* child = state; previous[child]; child = previous[child]) {
                        const auto& passed = previous[child]->transitions;
                        const auto first = std::find_if(passed.begin(), passed.end(), [&](const auto& move) {
                            return move.target == child;
                        });
                        if (first == passed.end() || !IsPassable(*first)) ++count;
                    }
                    if (place->set == &set && count != 0 && (!isFirst || window_.Contains(*place))) {
                        result.push_back({place, count});
                    }
                }
                if (previous.emplace(transition.target, state).second) queue.push_back(transition.target);
            }
        }
        return result;
    }

    // The walk.

    static bool IsPassable(const Transition& transition) {
        return transition.IsEpsilon() || transition.label->IsSegmentStructure();
    }
    bool Closure() {
        std::vector<const State*> reached(current_.begin(), current_.end());
        std::set<const State*> known(reached.begin(), reached.end());
        for (std::size_t i = 0; i < reached.size(); ++i) {
            for (const Transition& transition : reached[i]->transitions) {
                const State* target = transition.target;
                if (!IsPassable(transition)) continue;
                const auto& moves = target->transitions;
                if (moves.empty() || !std::all_of(moves.begin(), moves.end(), IsPassable)) {
                    current_.insert(target);
                }
                if (known.insert(target).second) reached.push_back(target);
            }
        }
        return !current_.empty();
    }
    bool Step(const PlaceEntry& place) {
        States next;
        for (const State* state : current_) {
            for (const Transition& transition : state->transitions) {
                if (!IsPassable(transition) && transition.Accepts(place.component))
                    next.insert(transition.target);
            }
        }
        current_ = next;
        return !current_.empty();
    }
    void Resync(const PlaceEntry& place) {
        current_.clear();
        for (const State& state : index_.Format().GetAutomaton().GetStates()) {
            for (const Transition& transition : state.transitions) {
                if (transition.Accepts(place.component)) current_.insert(&state);
            }
        }
    }

    const MessageIndex& index_;
    SetWindow window_;
    std::vector<ParsedSet> sets_;
    static constexpr int kMostTries = 300;
    int tries_ = 0;
    bool cutsErrors_ = true;
    States current_;
    std::optional<Candidate> beginning_;  ///< before the first set without a place
};

}  // namespace Zireru4
