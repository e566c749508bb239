#pragma once

#include "zireru4/message/message_index.h"

namespace Zireru4 {

/// Walks over the automaton of a message as its tree is visited, set by set and segment by segment.
class AutomatonWalk {
public:
    using Component = AutomatonMoves::Component;
    using Path = AutomatonMoves::Path;

    explicit AutomatonWalk(const MessageIndex& index) : moves_(index.NodeMoves()), current_(moves_.Start()) {}

    void Reset() { current_ = moves_.Start(); }
    void Resync(const Component& component);  ///< to where the component comes next, if there is such a place

    /// Moves behind the component when it is next. Else, and for null, it stays where it is: false.
    bool Advance(const Component* component);

    /// Moves behind the component by the shortest way, whose labelled transitions it answers. False when the
    /// component cannot come after the present place, and always for null, the end of the message: then it
    /// stays there, and the path is that to the end.
    bool JumpBehind(const Component* component, Path& path, bool noSkip);

    /// True when nothing lies between the present place and the component.
    bool IsNextWithoutGap(const Component* component);

    /// Whether the other component can come after the present place, but not behind this one.
    bool Excludes(const Component& component, const Component& other);

    AutomatonMoves::Id Place() const { return current_; }
    void GoTo(AutomatonMoves::Id place) { current_ = place; }

private:
    AutomatonMoves& moves_;
    AutomatonMoves::Id current_;
};

}  // namespace Zireru4
