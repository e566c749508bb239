#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "zireru4/message/processing.h"
#include "zireru4/message/structure.h"

namespace Zireru4 {

/// Makes the tree of a message whose sets all have their places.
class TreeBuilder {
public:
    /// Findings about fields get their nodes.
    TreeBuilder(const MessageIndex& index, const ParsedMessage& message, ValidationErrors& errors)
        : structure_(index), message_(message), errors_(errors) {}

    /// The tree and the places of its nodes.
    ParseResult Build();

private:
    /// The children of a node, or the top level of the tree.
    struct Children {
        Dunex::Engine::MtfNode* parent = nullptr;
        Dunex::Engine::MtfNode* last = nullptr;
    };

    bool MoveTo(const ParsedSet& set);
    void OpenSegment(const Definition::SegmentComponent& segment, NodeLocation location);
    void CloseSegment();
    void AddSet(const ParsedSet& set, bool isInPlace);
    std::size_t AddGroup(std::size_t begin, std::size_t end, int production, Children& siblings);
    void AddField(std::size_t index, int production, Children& siblings);
    void Add(Dunex::Engine::MtfNode* node, Children& siblings, NodeLocation location, bool accepted = false);

    MtfNodeStructure structure_;
    MtfStructure::Path path_;
    const ParsedMessage& message_;
    ValidationErrors& errors_;
    ParseResult result_;
    std::vector<Children> segments_{1};  ///< the message and the open segments, from the outermost on
    std::size_t nextFieldError_ = 0;
    std::string value_;  ///< gives each value its zero byte at the end
};

}  // namespace Zireru4
