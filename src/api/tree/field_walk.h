#pragma once

#include <dunex/mtf_node.h>

namespace Dunex::Engine {

/// True for a field of a set; with `checkValue` only when it says something, so neither nothing nor "-".
bool IsFieldWithValue(const MtfNode* node, bool checkValue);

/// A position with several formats has a number for each, from `first` to before `end`, and a host may make a
/// node for each of them. An empty one says nothing beside another: before it, when `isThere`, or behind it.
bool IsSpareField(const MtfNode& field, int first, int end, bool isThere);

/// Walks the fields of a set in message order, those of its field groups included.
///
///     for (MtfFieldIterator field(set->GetFirstChild()); !field.AtEnd(); field.Next()) ...
class MtfFieldIterator {
public:
    /// Starts at the first field that counts: any, or only those with a value.
    explicit MtfFieldIterator(const MtfNode* firstChild, bool onlyWithValue = false);

    bool AtEnd() const { return current == nullptr; }
    void Next();

    const MtfNode* current;
    const MtfNode* group = nullptr;  ///< that `current` stands in; null outside of groups

private:
    void FindField();

    bool onlyWithValue_;
};

}  // namespace Dunex::Engine
