#pragma once

#include "zireru4/message/message_index.h"

namespace Zireru4 {

/// Walks over the automaton of a message, component by component.
class MtfStructure {
public:
    using Component = StateSets::Component;
    using Path = StateSets::Path;

    explicit MtfStructure(StateSets& states) : states_(&states), current_(states.Start()) {}

    void Reset();
    bool Closure();
    bool Step(const Component* component);
    void Undo();
    void Resync(const Component& component);
    bool Advance(const Component* component);  ///< Closure and Step; stays where it was when that fails

    /// Moves to the component by the shortest way, whose labelled transitions it answers; null: to the end of
    /// the message. False when the component cannot come after the present place; the walk goes on behind it
    /// all the same.
    bool Repair(const Component* component, Path& path, bool noSkip);

    /// True when nothing lies between the present place and the component.
    bool IsNextWithoutGap(const Component* component);

    StateSets& States() const { return *states_; }
    StateSets::Id Current() const { return current_; }

private:
    StateSets* states_;
    StateSets::Id current_;
    StateSets::Id previous_ = 0;
    bool stepped_ = false;
};

/// The walker for message trees.
class MtfNodeStructure : public MtfStructure {
public:
    explicit MtfNodeStructure(const MessageIndex& index) : MtfStructure(index.NodeStates()) {}
};

}  // namespace Zireru4
