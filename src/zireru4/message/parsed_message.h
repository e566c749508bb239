#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "api/tree/growing_tree.h"
#include "zireru4/message/message_index.h"
#include "zireru4/message/node_locations.h"

namespace Zireru4 {

/// The part of a message that is read, by set sequence numbers.
struct SetWindow {
    int first = 0;
    int last = 0;  ///< one of them 0: all of the message

    bool IsWholeMessage() const { return first == 0 || last == 0; }
    bool Contains(const PlaceEntry& place) const {
        if (IsWholeMessage()) return true;
        return first <= place.setSequenceNumber && place.setSequenceNumber <= last;
    }
};

struct ParsedSet {
    /// What a field says, counted from 1 over all rows. None when there are not so many.
    std::optional<std::string_view> ValueOf(std::size_t field) const;

    const SetEntry* format;
    const PlaceEntry* place;  ///< null until it is known
    Dunex::Engine::MtfNode* node;
};

/// What a text holds: sets with the nodes of their fields, one after the other. Segments are made when all
/// sets have their places.
struct ParsedMessage {
    std::vector<ParsedSet> sets;
    Dunex::Engine::GrowingTree tree;
    std::unique_ptr<NodeLocations> locations = std::make_unique<NodeLocations>();
};

}  // namespace Zireru4
