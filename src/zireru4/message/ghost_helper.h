#pragma once

#include <unordered_map>
#include <vector>

#include <dunex/plain_types.h>

#include "api/tree/mtf_visitor.h"
#include "zireru4/message/node_structure.h"

namespace Zireru4 {

/// Finds out what could be inserted into a message tree, and where. It walks through the tree and the
/// structure of the message side by side; what the structure passes between two nodes of the tree is missing
/// there. One helper serves one call.
class MtfGhostHelper : private Dunex::Engine::MtfVisitor {
public:
    using Node = Dunex::Engine::MtfNode;

    explicit MtfGhostHelper(const MessageIndex& index) : index_(index), structure_(index) {}

    /// For null what an empty message could hold. Release it with F_GHOST_ITEM_T.
    GHOST_ITEM_T* GetGhosts(const Node* tree);

private:
    using Component = Definition::SegmentComponent;
    struct Numbers {
        int first, last;
    };
    struct Item {
        int position;
        Numbers numbers;
        /// Not 0: the last number of a segment that cannot come again. The item is there for its content.
        int segmentEnd = 0;
        std::vector<Item> children;
    };
    /// The message or an open segment.
    struct Level {
        std::vector<Item>& items;
        int position = 0;                               ///< how many nodes were passed
        std::unordered_map<int, std::uint32_t> counts;  ///< how often each component stands here
    };

    void VisitMessage(const Node* tree) override;
    void VisitSegment(const Node* segment) override;
    void VisitSet(const Node* set) override;

    Level Enter(std::vector<Item>& items, const Node* first) const;
    void ListGap(const Component* next, bool isRepeatable);
    void ListPassed(const MtfNodeStructure::Path& passed, const Component* next, bool isRepeatable);
    Numbers NumbersOf(const MtfNodeStructure::Path& passed) const;
    void MoveBehindRemark();
    void Add(int position, Numbers numbers);
    bool MayComeAgain(const Component& component) const;

    static GHOST_ITEM_T* Export(const std::vector<Item>& items);

    const MessageIndex& index_;
    MtfNodeStructure structure_;
    const Component* lastFound_ = nullptr;
    Level* level_ = nullptr;
};

}  // namespace Zireru4
