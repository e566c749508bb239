#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <vector>

#include "zireru4/message/place_candidates.h"

namespace Zireru4 {

/// Sets with known places. Behind the first of them the walk is the same whatever came before.
struct KnownSets {
    const PlaceEntry* first = nullptr;  ///< null when there is none
    std::uint32_t errors = 0;           ///< how many of the others are out of order
    AutomatonMoves::Id end = 0;         ///< closed, behind the last one
};

/// A set whose place is asked for, and the known ones up to the next such set.
struct PlaceStep {
    PlaceQuestion question;
    KnownSets following;
};

/// The best way from one question on to the end of the message.
struct PlaceWay {
    bool exists = false;
    bool isLastResort = false;  ///< its first place is one
    std::uint32_t errors = 0;   ///< sets out of order
    std::uint32_t skips = 0;    ///< places passed over
    std::uint32_t gaps = 0;     ///< where required sets are missing, before known ones and at the end
    Misfit misfit = 0;          ///< of all its sets together
    const PlaceEntry* place = nullptr;
    PlaceWay* next = nullptr;  ///< from the next question on

    // What the search remembers with it, first the situation in which it is the best way.
    AutomatonMoves::Id states = 0;
    std::uint32_t errorsBefore = 0;
    PlaceWay* sibling = nullptr;  ///< from the same question on; they form a ring
    struct Comparison {
        const PlaceWay* other;
        bool hasEarlierPlace;
        Comparison* next;
    };
    Comparison* comparisons = nullptr;
};

/// Tries all places that each set could take, with all places of the sets behind it. The best way is that
/// with the fewest errors, then with the fewest places passed over, then with the fewest gaps: a set that is
/// required stands at its place, and not at an optional one before it. Among ways that are equal so far the
/// values of the sets decide.
///
/// What comes of a try depends on few things: the set, the states of the automaton, and the errors counted so
/// far. So every outcome is remembered, and the work, which would double with each set, grows with their
/// number. There is no recursion: a long text would need a deep one.
class PlaceSearch {
public:
    static constexpr std::uint32_t kAnyErrors = 0xFFFFFFFF;

    /// Only in a whole message something can be missing at the end.
    PlaceSearch(AutomatonMoves& moves, CandidateFinder& candidates, const std::vector<PlaceStep>& steps,
                bool isWholeMessage)
        : moves_(moves), candidates_(candidates), steps_(steps), isWholeMessage_(isWholeMessage) {}

    /// Gives up a way where a question comes behind more than `mostErrors`. The answer holds until the next
    /// run.
    const PlaceWay& Run(const KnownSets& beginning, std::uint32_t mostErrors);

private:
    /// A question on the way that is being tried.
    struct Visit {
        const PlaceCandidates* candidates;
        PlaceWay* best;
        std::uint32_t step;
        std::uint32_t errors;  ///< up to the candidate, if it is out of order with it
        AutomatonMoves::Id states;
        std::uint32_t candidate = 0;     ///< the one that is being tried
        std::uint32_t errorsBehind = 0;  ///< between it and the next question
        std::uint32_t gaps = 0;          ///< there
        PlaceWay* next = nullptr;        ///< from there; null before it has been asked for
    };

    PlaceWay* Ask(std::uint32_t step, AutomatonMoves::Id states, std::uint32_t errors);
    PlaceWay* FindKnown(std::uint32_t step, AutomatonMoves::Id states, std::uint32_t errors);
    PlaceWay& AddKnown(std::uint32_t step, AutomatonMoves::Id states, std::uint32_t errors);
    void GoOn(Visit& visit);
    void Finish(Visit& visit);
    bool IsBetter(const PlaceWay& way, const PlaceWay& best, std::uint32_t step);
    bool HasEarlierPlace(PlaceWay* way, PlaceWay* other, std::uint32_t step);

    AutomatonMoves& moves_;
    CandidateFinder& candidates_;
    const std::vector<PlaceStep>& steps_;
    const bool isWholeMessage_;
    std::vector<std::uint32_t> errorsAhead_;  ///< by step: up to the last one, whatever the way
    std::uint32_t mostErrors_ = kAnyErrors;

    std::size_t turnsBack_ = 0;
    std::deque<Visit> visits_;
    // These lie in memory as the search comes by, so that a long message is searched as fast as a short one.
    std::deque<PlaceWay> ways_;
    std::vector<PlaceWay*> known_;  ///< by step: the one found last
    std::deque<PlaceWay::Comparison> comparisons_;
    PlaceWay endOfMessage_{.exists = true};
    PlaceWay earlyEnd_{.exists = true, .gaps = 1};
    PlaceWay noWay_;
};

}  // namespace Zireru4
