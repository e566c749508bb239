#include "zireru4/message/parsed_message.h"

namespace Zireru4 {

NodeLocation NodeLocations::Find(const Dunex::Engine::MtfNode* node) {
    const Entry* entry = FindEntry(node);
    return entry ? entry->location : NodeLocation();
}

bool NodeLocations::IsAccepted(const Dunex::Engine::MtfNode* node) {
    const Entry* entry = FindEntry(node);
    return entry && entry->accepted;
}

const NodeLocations::Entry* NodeLocations::FindEntry(const Dunex::Engine::MtfNode* node) {
    if (byNode_.empty()) {
        for (std::size_t i = current_; i < entries_.size(); ++i) {
            if (entries_[i].node != node) continue;
            current_ = i;
            return &entries_[i];
        }
        for (const Entry& entry : entries_) byNode_.emplace(entry.node, &entry);
    }
    const auto found = byNode_.find(node);
    return found == byNode_.end() ? nullptr : found->second;
}

}  // namespace Zireru4
