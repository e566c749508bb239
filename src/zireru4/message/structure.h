#pragma once

#include "zireru4/message/message_index.h"

namespace Zireru4 {

/// Walks over the automaton of a message, component by component. It is small; copy it to try a way.
class MtfStructure {
public:
    using Component = StateSets::Component;
    using Path = StateSets::Path;

    explicit MtfStructure(StateSets& states) : states_(&states), current_(states.Start()) {}

    void Reset();
    bool Closure();                            ///< passes all that consumes nothing; false when it is nowhere
    bool Step(const Component* component);     ///< null: back to the place before, and false
    void Undo();                               ///< back to the place before the last step
    void Resync(const Component& component);   ///< to where the component comes next
    bool Advance(const Component* component);  ///< Closure and Step; the step is undone when it fails

    /// Moves behind the component by the shortest way, whose labelled transitions it answers. False when the
    /// component cannot come after the present place, and always for null, the end of the message: then it
    /// stays there, and the path is that to the end.
    bool Repair(const Component* component, Path& path, bool noSkip);

    /// True when nothing lies between the present place and the component.
    bool IsNextWithoutGap(const Component* component);

    StateSets& States() const { return *states_; }
    StateSets::Id Current() const { return current_; }

private:
    StateSets* states_;
    StateSets::Id current_;
    StateSets::Id previous_ = 0;
};

/// The walker for message trees.
class MtfNodeStructure : public MtfStructure {
public:
    explicit MtfNodeStructure(const MessageIndex& index) : MtfStructure(index.NodeStates()) {}
};

}  // namespace Zireru4
