#include "zireru4/message/set_placement.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "zireru4/message/place_search.h"

namespace Zireru4 {
namespace {

/// A message with more sets out of order gets the places of a second search, which tries all ways.
constexpr std::uint32_t kMostErrorsAtFirst = 1;

/// A field without a value breaks no rule, but a GENTEXT needs its subject.
Misfit MisfitOf(const ParsedSet& set, const PlaceEntry& place) {
    Misfit result = kAnyValue;
    for (const auto& [field, wanted] : place.setPosition->assignedValues) {
        const std::string_view value = set.ValueOf(field).value_or("");
        if (value == wanted.View()) {
            result = kWantedValue;
        } else if (!value.empty() || set.format->shape == SetShape::Gentext) {
            return kWrongValue;
        }
    }
    return result;
}

/// Null when several places want the value that a set has, or none.
const PlaceEntry* FindWantingPlace(const ParsedSet& set) {
    if (set.format->format->specialSetNumber != 0) return nullptr;  // it may follow every other set
    const auto wants = [&](const PlaceEntry* place) { return MisfitOf(set, *place) == kWantedValue; };
    const auto& places = set.format->places;
    return std::ranges::count_if(places, wants) == 1 ? *std::ranges::find_if(places, wants) : nullptr;
}

std::vector<const PlaceEntry*> Sorted(std::vector<const PlaceEntry*> places) {
    std::ranges::sort(places);
    return places;
}

class SetPlacement {
public:
    SetPlacement(const MessageIndex& index, SetWindow window, std::vector<ParsedSet>& sets)
        : moves_(index.SetMoves()), candidates_(index, window), sets_(sets),
          isWholeMessage_(window.IsWholeMessage()) {}

    bool Match(std::size_t& stopped);

private:
    bool CollectSteps(std::size_t& stopped);
    bool GoByValues(const PlaceWay& first);
    bool PassKnownSet(const ParsedSet& set, bool isFirst);
    PlaceQuestion QuestionOf(std::size_t set);
    bool HasPlaceInStructure(const SetEntry& set) const;
    void TakePlaces(const PlaceWay& first);

    AutomatonMoves& moves_;
    CandidateFinder candidates_;
    std::vector<ParsedSet>& sets_;
    const bool isWholeMessage_;
    KnownSets beginning_;
    std::vector<PlaceStep> steps_;
    std::set<Misfits> misfits_;  ///< that questions refer to
};

bool SetPlacement::Match(std::size_t& stopped) {
    if (!CollectSteps(stopped)) return false;
    if (steps_.empty()) return true;

    PlaceSearch search(moves_, candidates_, steps_, isWholeMessage_);
    const PlaceWay* way = &search.Run(beginning_, kMostErrorsAtFirst);
    if (!way->exists) way = &search.Run(beginning_, PlaceSearch::kAnyErrors);
    if (!way->exists) {
        stopped = 0;  // only the window can rule out all places of a set, and it binds the first one
        return false;
    }
    if (isWholeMessage_ && GoByValues(*way)) return Match(stopped);
    TakePlaces(*way);
    return true;
}

/// Unless the message is right, a set stands at the one place that wants its very value: so what is missing
/// is told. Sets that would only change places with each other leave none missing, and stay. False when no
/// place becomes known.
bool SetPlacement::GoByValues(const PlaceWay& first) {
    bool isRight = first.errors == 0 && first.skips == 0 && first.gaps == 0;
    std::vector<ParsedSet*> sets;
    std::vector<const PlaceEntry*> found, wanted;  // of these sets
    std::set<const PlaceEntry*> taken;
    const PlaceWay* way = &first;
    for (ParsedSet& set : sets_) {
        if (set.place) continue;
        const PlaceEntry& place = *std::exchange(way, way->next)->place;
        const bool isFirstThere = taken.insert(&place).second;  // most rules ask for no further one
        const PlaceEntry* const wanting = FindWantingPlace(set);
        if (!wanting) continue;
        sets.push_back(&set);
        found.push_back(&place);
        wanted.push_back(wanting);
        if (isFirstThere && MisfitOf(set, place) == kWrongValue) isRight = false;
    }
    if (isRight) return false;
    const auto& places = Sorted(found) == Sorted(wanted) ? found : wanted;
    for (std::size_t i = 0; i < sets.size(); ++i) sets[i]->place = places[i];
    return !sets.empty();
}

/// False when a set has no place in the structure at all.
bool SetPlacement::CollectSteps(std::size_t& stopped) {
    beginning_ = {};
    steps_.clear();
    beginning_.end = moves_.Closure(moves_.Start());
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        const ParsedSet& set = sets_[i];
        if (!set.place) steps_.push_back({QuestionOf(i), {}});
        if (set.place ? !PassKnownSet(set, i == 0) : !HasPlaceInStructure(*set.format)) {
            stopped = i;
            return false;
        }
    }
    return true;
}

bool SetPlacement::PassKnownSet(const ParsedSet& set, bool isFirst) {
    KnownSets& known = steps_.empty() ? beginning_ : steps_.back().following;
    if (steps_.empty() || known.first) {
        if (candidates_.IsOutOfOrder(known.end, *set.place, isFirst)) ++known.errors;
    } else {
        known.first = set.place;
    }
    const AutomatonMoves::Component& component = *set.place->component;
    known.end = moves_.Closure(moves_.Step(moves_.Resync(component), component));
    return known.end != 0;
}

PlaceQuestion SetPlacement::QuestionOf(std::size_t index) {
    const ParsedSet& set = sets_[index];
    Misfits misfits;
    for (const PlaceEntry* place : set.format->places) {
        if (!place->setPosition->assignedValues.empty()) misfits.emplace_back(place, MisfitOf(set, *place));
    }
    return {set.format, &*misfits_.insert(std::move(misfits)).first, index == 0};
}

bool SetPlacement::HasPlaceInStructure(const SetEntry& set) const {
    return std::any_of(set.places.begin(), set.places.end(),
                       [this](const PlaceEntry* place) { return moves_.Resync(*place->component) != 0; });
}

void SetPlacement::TakePlaces(const PlaceWay& first) {
    const PlaceWay* way = &first;
    for (ParsedSet& set : sets_) {
        if (set.place) continue;
        set.place = way->place;
        way = way->next;
    }
}

}  // namespace

bool PlaceSets(const MessageIndex& index, SetWindow window, std::vector<ParsedSet>& sets,
               std::size_t& stopped) {
    return SetPlacement(index, window, sets).Match(stopped);
}

}  // namespace Zireru4
