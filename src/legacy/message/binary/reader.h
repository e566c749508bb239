#pragma once

#include <functional>
#include <string_view>

#include "api/tree/growing_tree.h"
#include "legacy/message/binary/binary_layout.h"

namespace Legacy {

/// Reads binary messages into a tree. BinaryWriter has its functions in the same order: what stands at a
/// place in one stands there in the other.
class BinaryReader {
public:
    /// Decides between fields that may stand at the same position.
    using IsLegal = std::function<bool(const Shared::FieldAlternative&, std::string_view value)>;

    BinaryReader(const BinaryLayout& layout, IsLegal isLegal, BitReader& bits,
                 Dunex::Engine::GrowingTree& tree)
        : layout_(layout), isLegal_(std::move(isLegal)), bits_(bits), tree_(tree) {}

    /// Appends what the rows `first` to `last` hold, up to the first one with a fault.
    BinaryFault Read(int first, int last, Dunex::Engine::GrowingTree::Level& level);

private:
    using Level = Dunex::Engine::GrowingTree::Level;

    BinaryFault ReadRow(const Shared::IndexedSet& row, Level& level);
    BinaryFault ReadContent(const Shared::IndexedSet& row, Level& children);
    BinaryFault ReadField(int row, const BinarySet& set, int position, Level& fields);
    BinaryFault ReadOccurrence(int row, const BinarySet& set, int number, Level& fields);
    BinaryFault ReadAlternative(int row, const BinarySet& set, int number, Level& fields);
    void AddAbsentField(int row, const BinaryField& field, int number, Level& fields);

    const BinaryLayout& layout_;
    IsLegal isLegal_;
    BitReader& bits_;
    Dunex::Engine::GrowingTree& tree_;
};

}  // namespace Legacy
