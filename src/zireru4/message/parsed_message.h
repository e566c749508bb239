#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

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

struct ParsedField {
    const FieldEntry* position;
    std::string_view value;
    std::uint16_t format;  ///< index among the position's formats
    bool absent;
    bool accepted;  ///< the value is right for its format
    NodeLocation location;
};

struct ParsedSet {
    const SetEntry* format;
    const PlaceEntry* place;  ///< null until it is known
    std::uint32_t firstField;
    std::uint32_t fieldCount;
    bool accepted;          ///< all values are right, and none is missing
    std::string_view text;  ///< identifier of an unrecognised set
    NodeLocation location;
};

/// The sets and fields of a text, in their order there, which is also the order in which a tree is visited.
struct ParsedMessage {
    LongList<ParsedSet> sets;
    LongList<ParsedField> fields;
    std::deque<std::string> changedValues;  ///< texts that differ from those in the message

    /// A finding that gets the node of its field when there is a tree.
    struct FieldError {
        std::size_t error;
        std::size_t field;
    };
    std::vector<FieldError> fieldErrors;  ///< in the order of the fields

    /// Keeps a text that is not part of the message.
    std::string_view Keep(std::string text) { return changedValues.emplace_back(std::move(text)); }
};

}  // namespace Zireru4
