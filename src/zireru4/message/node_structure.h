#pragma once

#include "zireru4/message/message_index.h"

namespace Zireru4 {

/// Walks over the automaton of a message as its tree is visited, set by set and segment by segment.
class MtfNodeStructure {
public:
    using Component = StateSets::Component;
    using Path = StateSets::Path;

    explicit MtfNodeStructure(const MessageIndex& index)
        : states_(index.NodeStates()), current_(states_.Start()) {}

    void Reset() { current_ = states_.Start(); }
    void Resync(const Component& component);  ///< to where the component comes next, if there is such a place

    /// Moves behind the component when it is next. Else, and for null, it stays where it is: false.
    bool Advance(const Component* component);

    /// Moves behind the component by the shortest way, whose labelled transitions it answers. False when the
    /// component cannot come after the present place, and always for null, the end of the message: then it
    /// stays there, and the path is that to the end.
    bool Repair(const Component* component, Path& path, bool noSkip);

    /// True when nothing lies between the present place and the component.
    bool IsNextWithoutGap(const Component* component);

private:
    StateSets& states_;
    StateSets::Id current_;
};

}  // namespace Zireru4
