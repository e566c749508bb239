#pragma once

#include <dunex/mtf_node.h>

namespace Dunex::Engine {

/// True for a field of a set; with `checkValue` only when it says something, so neither nothing nor "-".
bool IsFieldWithValue(const MtfNode* node, bool checkValue);

// Reading leaves an empty field for each position that a message does not have, and an empty group where a
// list has no rows. A host may add others beside them, in front or behind, also one for each format of a
// position. Then the empty ones say nothing.

/// True for an empty field when its position `isThere` already, or when a field follows that belongs there or
/// before it. `end` is the first number behind the position.
bool IsSpareField(const MtfNode& field, int end, bool isThere);

/// True for a group that reading has left, behind another one or in front of what belongs there or before it.
/// One that a host has emptied counts.
bool IsSpareGroup(const MtfNode& group, bool isBehindOther);

/// The last row with a value, of those that begin here: an empty one in front of it keeps its place. Null
/// when there is none.
const MtfNode* FindLastFilled(const MtfNode& first);

/// Of a set with one position the field with a value, if any has one. Null when there is none at all.
const MtfNode* OnlyField(const MtfNode& set);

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
