#pragma once

#include <string>
#include <vector>

#include <dunex/mtf_node.h>

#include "legacy/message/binary/binary_layout.h"
#include "shared/message_view/message_view.h"

namespace Legacy {

/// Writes a tree as a binary message. BinaryReader has its functions in the same order: what stands at a
/// place in one stands there in the other.
class BinaryWriter {
public:
    /// `split` answers nothing for a composite value that cannot be cut.
    BinaryWriter(const BinaryLayout& layout, Shared::CompositeSplitter split, BitWriter& bits)
        : layout_(layout), split_(std::move(split)), bits_(bits) {}

    /// Writes the rows `first` to `last` from the nodes that begin at `node`, up to the first fault. Leaves
    /// `node` at the first one that belongs to none of them.
    BinaryFault Write(int first, int last, const Dunex::Engine::MtfNode*& node);

private:
    using Node = Dunex::Engine::MtfNode;
    /// The values of an elemental field, or of the components of a composite one.
    using Parts = std::vector<std::string>;

    BinaryFault WriteRow(const Shared::IndexedSet& row, const Node* node);
    BinaryFault WriteContent(const Shared::IndexedSet& row, const Node* node);
    BinaryFault WriteField(const BinarySet& set, const BinaryField& field, const Node* node);
    std::optional<Parts> PartsOf(const BinaryField& field, const Node* node) const;

    const BinaryLayout& layout_;
    Shared::CompositeSplitter split_;
    BitWriter& bits_;
};

}  // namespace Legacy
