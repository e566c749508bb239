#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "zireru4/store/definition/message_automata.h"

namespace Zireru4 {

/// Sets of automaton states as numbers. A move is worked out once and looked up from then on, so a walker is
/// a few numbers, and copying, undoing and comparing one costs nothing.
class AutomatonMoves {
public:
    using Id = std::uint32_t;  ///< 0 is the set without states
    using Component = Definition::SegmentComponent;
    using State = Definition::MessageAutomata::State;
    using Transition = Definition::MessageAutomata::Transition;
    using States = std::vector<const State*>;  ///< by serial number
    using Path = std::vector<const Transition*>;

    /// Which moves consume nothing: a segment has a node in a tree, and none in a list of sets.
    enum class Walk { Nodes, Sets };

    AutomatonMoves(const Definition::MessageAutomata& automaton, Walk walk);
    ~AutomatonMoves();

    /// Starts anew when too much is remembered. Call it between two operations: numbers handed out before are
    /// void.
    void LimitMemory();

    bool IsPassable(const Transition& transition) const;

    Id Start();
    Id Closure(Id set);                           ///< with all that is reached without consuming anything
    Id Step(Id set, const Component& component);  ///< over every place with the component's number
    Id Resync(const Component& component);        ///< all states from which such a place may come next
    bool HasEnd(Id set) const;                    ///< the message may be over; `set` is closed
    Id Behind(const Component& component);        ///< behind this very place, wherever the walk was before

    /// The labelled moves on the shortest way to where `target` itself is next; for null to the end of the
    /// message. `noSkip` keeps the way from passing by optional pieces. Null when there is none. Holds until
    /// the next question.
    const Path* FindPath(Id set, const Component* target, bool noSkip);

    const States& StatesOf(Id set) const;

private:
    struct Memory;

    Id IdOf(States states);
    void FindResyncs();
    bool IsWaypoint(const State& state) const;
    bool SearchPath(Id set, const Component* target, bool noSkip, Path& path) const;

    const Definition::MessageAutomata& automaton_;
    Walk walk_;
    std::unique_ptr<Memory> memory_;
};

}  // namespace Zireru4
