#pragma once

#include <vector>

#include "zireru4/message/node_structure.h"
#include "zireru4/message/parsed_message.h"

// The last stage of reading a text: sets with places become a tree.
//
// Segments have no text of their own. They follow from the way that the automaton of the message takes from
// one set to the next: what it enters is opened, what it leaves is closed. Where there is no such way, the
// set is out of order: the way begins anew, and the set and its segment are marked as invalid.

namespace Zireru4 {

/// Makes the tree of a message whose sets all have their places.
class TreeBuilder {
public:
    explicit TreeBuilder(const MessageIndex& index) : structure_(index) {}

    Dunex::Engine::OwnedTree Build(ParsedMessage& message);

private:
    using Level = Dunex::Engine::GrowingTree::Level;

    bool MoveTo(const PlaceEntry& place);
    void CloseSegment();

    MtfNodeStructure structure_;
    MtfNodeStructure::Path path_;
    Dunex::Engine::GrowingTree tree_;
    std::vector<Level> segments_{1};  ///< the message and the open segments, from the outermost on
};

}  // namespace Zireru4
