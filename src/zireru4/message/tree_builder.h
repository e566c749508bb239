#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "api/tree/growing_tree.h"
#include "zireru4/message/node_structure.h"
#include "zireru4/message/parsed_message.h"
#include "zireru4/message/processing.h"

// The last stage of reading a text: sets with places become a tree.
//
// Segments have no text of their own. They follow from the way that the automaton of the message takes from
// one set to the next: what it enters is opened, what it leaves is closed. Where there is no such way, the
// set is out of order: the way begins anew, and the set and its segment are marked as invalid.

namespace Zireru4 {

/// Makes the tree of a message whose sets all have their places.
class TreeBuilder {
public:
    /// Findings about fields get their nodes. Takes the message apart, since its memory serves the tree: both
    /// are many times as large as the text.
    TreeBuilder(const MessageIndex& index, ParsedMessage& message, ValidationErrors& errors)
        : structure_(index), message_(message), errors_(errors) {}

    /// The tree and the places of its nodes.
    ParseResult Build();

private:
    using Level = Dunex::Engine::GrowingTree::Level;

    bool MoveTo(const ParsedSet& set);
    void OpenSegment(const Definition::SegmentComponent& segment, NodeLocation location);
    void CloseSegment();
    void AddSet(const ParsedSet& set, bool isInPlace);
    std::uint32_t AddGroup(std::uint32_t fieldsOfSet, int production, Level& level);
    void AddNextField(int production, Level& level);

    MtfNodeStructure structure_;
    MtfNodeStructure::Path path_;
    ParsedMessage& message_;
    ValidationErrors& errors_;
    Dunex::Engine::GrowingTree tree_;
    std::unique_ptr<NodeLocations> locations_ = std::make_unique<NodeLocations>();
    std::vector<Level> segments_{1};  ///< the message and the open segments, from the outermost on
    std::size_t fieldCount_ = 0;      ///< of fields in the tree
    std::size_t nextFieldError_ = 0;
};

}  // namespace Zireru4
