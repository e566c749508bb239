#include "zireru4/message/node_structure.h"

namespace Zireru4 {

void MtfNodeStructure::Resync(const Component& component) {
    if (const StateSets::Id place = states_.Resync(component)) current_ = place;
}

bool MtfNodeStructure::Advance(const Component* component) {
    current_ = states_.Closure(current_);
    const StateSets::Id behind = component ? states_.Step(current_, *component) : 0;
    if (behind != 0) current_ = behind;
    return behind != 0;
}

bool MtfNodeStructure::Repair(const Component* component, Path& path, bool noSkip) {
    path.clear();
    const Path* way = states_.FindPath(current_, component, noSkip);
    if (way) path = *way;
    if (!way || !component) return false;
    // Special sets may stand behind every set, all under the same numbers. The way leads behind one of them.
    current_ = states_.Behind(*component);
    return true;
}

bool MtfNodeStructure::IsNextWithoutGap(const Component* component) {
    const Path* way = states_.FindPath(current_, component, true);
    return !way || way->empty() || (way->size() == 1 && way->front()->label == component);
}

}  // namespace Zireru4
