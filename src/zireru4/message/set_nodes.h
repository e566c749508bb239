#pragma once

#include <cstdint>

#include "zireru4/message/parsed_message.h"
#include "zireru4/message/value_parser.h"

namespace Zireru4 {

/// Adds sets to a message while they are read: the nodes of their fields and rows, and where these stand in
/// the text.
class SetNodes {
public:
    explicit SetNodes(ParsedMessage& message) : message_(message) {}

    void BeginSet(const SetEntry& format);
    void BeginRow() { row_ = {}; }
    void AddField(const FieldEntry& entry, const ParsedField& field);
    void AddAbsentField(const FieldEntry& entry);  ///< the text does not have it
    void EndSet(std::uint32_t firstLine);

private:
    using Level = Dunex::Engine::GrowingTree::Level;

    Level& LevelOf(const FieldEntry& entry);
    void Locate(const Dunex::Engine::MtfNode* field, NodeLocation location, bool accepted);

    ParsedMessage& message_;
    Level sets_;

    // Of the present set:
    int production_ = 0;
    Level fields_, row_;  ///< without a parent when no row is open
    NodeLocations::Note* set_ = nullptr;
    NodeLocation* rowLocation_ = nullptr;
    std::uint32_t line_ = 0, lineLength_ = 0;  ///< up to the last field
};

}  // namespace Zireru4
