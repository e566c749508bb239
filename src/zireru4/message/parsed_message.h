#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <dunex/mtf_node.h>

#include "zireru4/message/message_index.h"
#include "zireru4/message/node_notes.h"

namespace Zireru4 {

/// Where something stands in the text of a message.
struct NodeLocation {
    std::uint32_t line = 0;
    std::uint32_t column = 0;
    std::uint32_t length = 0;
};

struct ParsedField {
    const FieldEntry* position;
    std::string_view value;
    std::uint16_t format;  ///< index among the position's formats
    bool absent;
    bool accepted;  ///< the format's check has accepted just this value
    NodeLocation location;
};

struct ParsedSet {
    const SetEntry* format;
    const PlaceEntry* place;  ///< null until it is known
    std::uint32_t firstField;
    std::uint32_t fieldCount;
    std::string_view text;  ///< identifier of an unrecognised set
    NodeLocation location;
};

/// The sets and fields of a text, in their order there, which is also the order in which a tree is visited.
struct ParsedMessage {
    std::deque<ParsedSet> sets;
    std::deque<ParsedField> fields;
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

/// Where the nodes of a tree stand in the text that it was read from. Quick for questions in the order in
/// which a tree is visited.
class NodeLocations {
public:
    /// Takes the nodes in that order. `accepted`: the value was found right while it was read.
    void Add(const Dunex::Engine::MtfNode* node, NodeLocation location, bool accepted = false) {
        notes_.Add(node, {location, accepted});
    }

    /// Zeros for an unknown node.
    NodeLocation Find(const Dunex::Engine::MtfNode* node) {
        const Note* note = notes_.Find(node);
        return note ? note->location : NodeLocation();
    }
    bool IsAccepted(const Dunex::Engine::MtfNode* node) {
        const Note* note = notes_.Find(node);
        return note && note->accepted;
    }

private:
    struct Note {
        NodeLocation location;
        bool accepted;
    };
    NodeNotes<Note> notes_;
};

}  // namespace Zireru4
