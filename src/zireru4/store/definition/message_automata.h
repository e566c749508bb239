#pragma once

#include <deque>
#include <list>
#include <unordered_map>
#include <vector>

#include "zireru4/store/definition/message_format.h"

namespace Zireru4::Definition {

/// Accepts the sequences of sets and segments that a message format allows. Lives in process memory.
class MessageAutomata {
public:
    struct State;

    struct Transition {
        const SegmentComponent* label = nullptr;  ///< null: an empty move
        const State* target = nullptr;
        bool isSegmentEnd = false;  ///< leaves one occurrence of the segment that is its label
        bool isSkip = false;        ///< an empty move past an optional piece

        bool IsEpsilon() const { return !label; }
        bool Accepts(const SegmentComponent* component) const;
    };

    struct State {
        int serial;                           ///< its place in GetStates(); decides ties
        std::vector<Transition> transitions;  ///< in the order of construction, on which users rely

        bool IsFinal() const { return transitions.empty(); }
    };

    explicit MessageAutomata(const MessageFormat& format);

    const State& GetStartState() const { return *start_; }
    const std::deque<State>& GetStates() const { return states_; }

    /// The unrecognised lines, amplifications and narratives that may stand behind a set. Each is a place of
    /// its own: what may come next depends on the set before it.
    using Followers = std::list<SetFormatPosition>;
    const Followers& FollowersOf(const SetFormatPosition& position) const { return followers_.at(&position); }

private:
    std::unordered_map<const SetFormatPosition*, Followers> followers_;
    std::deque<State> states_;
    const State* start_ = nullptr;
};

}  // namespace Zireru4::Definition
