#include "zireru4/message/automaton_walk.h"

namespace Zireru4 {

void AutomatonWalk::Resync(const Component& component) {
    if (const AutomatonMoves::Id place = moves_.Resync(component)) current_ = place;
}

bool AutomatonWalk::Advance(const Component* component) {
    current_ = moves_.Closure(current_);
    const AutomatonMoves::Id behind = component ? moves_.Step(current_, *component) : 0;
    if (behind != 0) current_ = behind;
    return behind != 0;
}

bool AutomatonWalk::JumpBehind(const Component* component, Path& path, bool noSkip) {
    path.clear();
    const Path* way = moves_.FindPath(current_, component, noSkip);
    if (way) path = *way;
    if (!way || !component) return false;
    // Special sets may stand behind every set, all under the same numbers. The way leads behind one of them.
    current_ = moves_.Behind(*component);
    return true;
}

bool AutomatonWalk::IsNextWithoutGap(const Component* component) {
    const Path* way = moves_.FindPath(current_, component, true);
    return !way || way->empty() || (way->size() == 1 && way->front()->label == component);
}

bool AutomatonWalk::Excludes(const Component& component, const Component& other) {
    return moves_.FindPath(current_, &other, false) &&
           !moves_.FindPath(moves_.Behind(component), &other, false);
}

}  // namespace Zireru4
