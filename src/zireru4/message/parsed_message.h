#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <dunex/mtf_node.h>

#include "zireru4/message/message_index.h"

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
    Dunex::Engine::MtfNode* node;  ///< null until the tree is built
};

struct ParsedSet {
    const SetEntry* format;
    const PlaceEntry* place;  ///< null until it is known
    std::uint32_t firstField;
    std::uint32_t fieldCount;
    std::uint32_t line;
    std::uint32_t column;
    std::string_view text;  ///< identifier of an unrecognised set
    NodeLocation location;  ///< known with the tree
    Dunex::Engine::MtfNode* node;
};

/// The sets and fields of a text, in their order there, which is also the order in which a tree is visited.
struct ParsedMessage {
    std::vector<ParsedSet> sets;
    std::vector<ParsedField> fields;
    std::deque<std::string> changedValues;  ///< texts that differ from those in the message

    /// Keeps a text that is not part of the message.
    std::string_view Keep(std::string text) { return changedValues.emplace_back(std::move(text)); }
};

/// The places of nodes in the text that a tree was read from. Quick for questions in the order of a visit.
class NodeLocations {
public:
    virtual ~NodeLocations() = default;
    virtual NodeLocation Find(const Dunex::Engine::MtfNode* node) = 0;  ///< zeros for an unknown node

    /// True when reading has already found the value of the field right.
    virtual bool IsAccepted(const Dunex::Engine::MtfNode* node) = 0;
};

}  // namespace Zireru4
