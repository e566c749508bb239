#pragma once

#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

#include "zireru4/message/parsed_message.h"

namespace Zireru4 {

/// How badly a set fits a place by its values. Best is where rules want the very value that it has, then
/// where they want none. A single wrong value is worse than any number of sets that stand where they want
/// none.
using Misfit = std::uint64_t;
constexpr Misfit kWantedValue = 0;
constexpr Misfit kAnyValue = 1;
constexpr Misfit kWrongValue = Misfit{1} << 32;

/// Of a set, for each of its places where rules want a value.
using Misfits = std::vector<std::pair<const PlaceEntry*, Misfit>>;

/// A set that could stand at several places.
struct PlaceQuestion {
    const SetEntry* set;
    const Misfits* misfits;
    bool isFirst;  ///< of the message, and so bound to the window

    bool operator==(const PlaceQuestion&) const = default;
};

constexpr std::uint32_t kUnboundedSkips = 0xFFFFFFFF;

/// A place that a set could take.
struct PlaceCandidate {
    const PlaceEntry* place;
    std::uint32_t skips;  ///< how many places the message would pass over to get there
    Misfit misfit = 0;
};

struct PlaceCandidates {
    std::vector<PlaceCandidate> places;  ///< in the order in which they are tried
    bool isOutOfTurn = false;            ///< none of them is next
    bool isLastResort = false;           ///< none of them comes later either: these are all there are
};

/// Lists where a set could stand, seen from a place of the message. Each list is made once.
class CandidateFinder {
public:
    CandidateFinder(const MessageIndex& index, SetWindow window) : index_(index), window_(window) {}

    /// `states` are closed. The answer stays valid.
    const PlaceCandidates& Find(AutomatonMoves::Id states, const PlaceQuestion& question);

    /// True for a set at a known place that is not next, when no optional place for such a set comes later.
    bool IsOutOfOrder(AutomatonMoves::Id states, const PlaceEntry& place, bool isFirst);

private:
    struct Key {
        AutomatonMoves::Id states;
        PlaceQuestion question;

        bool operator==(const Key&) const = default;
    };
    struct KeyHash {
        std::size_t operator()(const Key& key) const;
    };
    using Places = std::vector<PlaceCandidate>;

    PlaceCandidates Collect(AutomatonMoves::Id states, const PlaceQuestion& question) const;
    Places CollectNext(AutomatonMoves::Id states, const PlaceQuestion& question, bool ignoreValues) const;
    Places CollectLater(AutomatonMoves::Id states, const SetEntry& set, bool isFirst,
                        bool withRequired) const;
    Places CollectAll(const PlaceQuestion& question) const;
    bool MayStandAt(const PlaceEntry& place, bool isFirst) const;

    const MessageIndex& index_;
    SetWindow window_;
    std::unordered_map<Key, PlaceCandidates, KeyHash> candidates_;
    std::unordered_map<Key, bool, KeyHash> comeLater_;
};

}  // namespace Zireru4
