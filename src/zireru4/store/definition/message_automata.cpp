#include "zireru4/store/definition/message_automata.h"

#include <string>

#include "runtime/report.h"
#include "runtime/source_location.h"

namespace Zireru4::Definition {

// The automaton is put together out of fragments, one for each set, choice and segment, joined by empty
// moves. Readers of messages try the transitions of a state one after the other and prefer states with a low
// serial number, so the order in which states and transitions are made decides how an ambiguous message is
// read.

namespace {

using State = MessageAutomata::State;
using Transition = MessageAutomata::Transition;

/// A part of the automaton with one way in and one way out.
struct Fragment {
    State* start;
    State* end;
};

using AllFollowers = std::unordered_map<const SetFormatPosition*, MessageAutomata::Followers>;

class Builder {
public:
    Builder(const MessageFormat& format, std::deque<State>& states, AllFollowers& allFollowers)
        : format_(format), states_(states), allFollowers_(allFollowers) {}

    Fragment AddMessage() {
        const Fragment message = NewFragment();
        AddMove(AddAlternatives(message.start, *format_.mainStructure), message.end);
        return message;
    }

private:
    Fragment AddSegment(const SegmentStructure& segment, bool required, bool repeatable) {
        const Fragment whole = NewFragment();
        const Fragment entry = NewFragment();
        entry.start->transitions.push_back({.label = &segment, .target = entry.end});
        AddMove(whole.start, entry.start);

        State* const last = AddAlternatives(entry.end, segment);

        const Fragment exit = NewFragment();
        exit.start->transitions.push_back({.label = &segment, .target = exit.end, .isSegmentEnd = true});
        if (repeatable || segment.IsRepeatable()) AddMove(exit.end, entry.start);
        AddMove(last, exit.start);
        AddMove(exit.end, whole.end);
        if (!required) AddSkip(whole);
        return whole;
    }

    /// Answers the state behind the last alternative.
    State* AddAlternatives(State* last, const SegmentStructure& segment) {
        for (const Ref<Alternative>& alternative : segment.alternatives) {
            last = Append(last, AddAlternative(*alternative));
        }
        return last;
    }

    Fragment AddAlternative(const Alternative& alternative) {
        if (alternative.components.empty()) {
            const Fragment nothing = NewFragment();
            AddMove(nothing.start, nothing.end);
            return nothing;
        }
        switch (alternative.kind) {
        case AlternativeKind::Plain:
            return AddComponent(*alternative.components.front(), alternative.IsRequired(), false);
        case AlternativeKind::OneRequired:
            return AddChoice(alternative);
        case AlternativeKind::AtLeastOneRequired:
            return AddSequenceOfSome(alternative);
        case AlternativeKind::NoneRequired:
            break;
        case AlternativeKind::Unknown:
            ReportError(Here(), "Choice of unknown kind, read as none required, in message format: " +
                                    std::string(format_.name));
        }
        const Fragment choice = AddChoice(alternative);
        AddSkip(choice);
        return choice;
    }

    /// Exactly one of the components.
    Fragment AddChoice(const Alternative& alternative) {
        const Fragment choice = NewFragment();
        for (const Ref<SegmentComponent>& component : alternative.components) {
            const Fragment branch = AddComponent(*component, true, false);
            AddMove(choice.start, branch.start);
            AddMove(branch.end, choice.end);
        }
        return choice;
    }

    /// One or more of the components in their order, each as often as one likes. Built from behind: each
    /// leads to those that exist already.
    Fragment AddSequenceOfSome(const Alternative& alternative) {
        const Fragment whole = NewFragment();
        std::vector<Fragment> later;
        for (auto component = alternative.components.rbegin(); component != alternative.components.rend();
             ++component) {
            const Fragment branch = AddComponent(**component, true, true);
            AddMove(whole.start, branch.start);
            AddMove(branch.end, whole.end);
            for (const Fragment& next : later) AddMove(branch.end, next.start);
            later.push_back(branch);
        }
        return whole;
    }

    Fragment AddComponent(const SegmentComponent& component, bool required, bool repeatable) {
        if (const SegmentStructure* segment = component.AsSegment()) {
            return AddSegment(*segment, required, repeatable);
        }
        return AddSet(*component.AsSetPosition(), required, repeatable);
    }

    Fragment AddSet(const SetFormatPosition& position, bool required, bool repeatable) {
        Fragment set = AddSetOnce(position);
        if (repeatable || position.IsRepeatable()) set = Repeat(set);
        if (!required && !position.required) AddSkip(set);
        return set;
    }

    /// One set with the special sets that may follow it.
    Fragment AddSetOnce(const SetFormatPosition& position) {
        const Fragment set = NewFragment();
        MessageAutomata::Followers& places = allFollowers_[&position];
        if (position.hasFollowers || !position.setFormat->IsFreeText()) MakeFollowers(position, places);
        if (places.empty()) {
            set.start->transitions.push_back({.label = &position, .target = set.end});
            return set;
        }
        const Fragment followers = AddFollowers(places);
        set.start->transitions.push_back({.label = &position, .target = followers.start});
        AddMove(followers.end, set.end);
        AddMove(followers.start, set.end);
        return set;
    }

    /// They are no components of the alternative, but stand where it stands.
    void MakeFollowers(const SetFormatPosition& position, MessageAutomata::Followers& followers) const {
        for (const Ref<Alternative>& special : format_.specialStructure->alternatives) {
            const SetFormatPosition& place = *special->components.front()->AsSetPosition();
            SetFormatPosition& follower = followers.emplace_back(nullptr);
            follower.alternative = position.alternative;
            follower.setFormat = place.setFormat;
            follower.setSequenceNumber = place.setSequenceNumber;
            follower.automatNumber = place.automatNumber;
            follower.maximumRepeatability = kUnbounded;
        }
    }

    Fragment AddFollowers(const MessageAutomata::Followers& places) {
        const Fragment followers = NewFragment();
        State* last = followers.start;
        for (const SetFormatPosition& place : places) last = Append(last, AddSet(place, false, false));
        AddMove(last, followers.end);
        return followers;
    }

    Fragment Repeat(const Fragment& once) {
        AddMove(once.end, once.start);
        const Fragment repeated = NewFragment();
        AddMove(repeated.start, once.start);
        AddMove(once.end, repeated.end);
        return repeated;
    }

    Fragment NewFragment() {
        State* const end = NewState();  // before the start: the way out wins a tie
        return {.start = NewState(), .end = end};
    }

    State* NewState() {
        states_.push_back({.serial = static_cast<int>(states_.size()), .transitions = {}});
        return &states_.back();
    }

    static State* Append(State* last, const Fragment& next) {
        AddMove(last, next.start);
        return next.end;
    }
    static void AddMove(State* from, const State* to) { from->transitions.push_back({.target = to}); }
    static void AddSkip(const Fragment& optional) {
        optional.start->transitions.push_back({.target = optional.end, .isSkip = true});
    }

    const MessageFormat& format_;
    std::deque<State>& states_;
    AllFollowers& allFollowers_;
};

}  // namespace

MessageAutomata::MessageAutomata(const MessageFormat& format)
    : start_(Builder(format, states_, followers_).AddMessage().start) {}

bool MessageAutomata::Transition::Accepts(const SegmentComponent* component) const {
    if (isSegmentEnd) return false;
    if (!label || !component) return label == component;
    return label->automatNumber == component->automatNumber;
}

}  // namespace Zireru4::Definition
