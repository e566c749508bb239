#include "zireru4/message/structure.h"

#include <utility>

namespace Zireru4 {

void MtfStructure::Reset() {
    current_ = states_->Start();
    previous_ = 0;
}

bool MtfStructure::Closure() {
    current_ = states_->Closure(current_);
    return current_ != 0;
}

bool MtfStructure::Step(const Component* component) {
    if (component) previous_ = states_->Step(current_, *component);
    std::swap(current_, previous_);
    return component && current_ != 0;
}

void MtfStructure::Undo() {
    std::swap(current_, previous_);
}

void MtfStructure::Resync(const Component& component) {
    previous_ = std::exchange(current_, states_->Resync(component));
}

bool MtfStructure::Advance(const Component* component) {
    if (Closure() && Step(component)) return true;
    Undo();
    return false;
}

bool MtfStructure::Repair(const Component* component, Path& path, bool noSkip) {
    path.clear();
    const Path* way = states_->FindPath(current_, component, noSkip);
    if (way) path = *way;
    if (!way || !component) return false;
    // Special sets may stand behind every set, all under the same numbers. The way leads behind one of them.
    previous_ = std::exchange(current_, states_->Behind(*component));
    return current_ != 0;
}

bool MtfStructure::IsNextWithoutGap(const Component* component) {
    const Path* way = states_->FindPath(current_, component, true);
    return !way || way->empty() || (way->size() == 1 && way->front()->label == component);
}

}  // namespace Zireru4
