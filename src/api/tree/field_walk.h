#pragma once

#include <dunex/mtf_node.h>

namespace Dunex::Engine {

/// True for a field of a set; with `checkValue` only when it says something, so neither nothing nor "-".
bool IsFieldWithValue(const MtfNode* node, bool checkValue);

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

    /// Counts the fields that the set may have, from 0. Each field group starts where the first one did.
    int position = 0;

private:
    void FindField();

    const MtfNode* group_ = nullptr;  // the one that `current` stands in
    int groupStart_ = -1;
    bool onlyWithValue_;
};

}  // namespace Dunex::Engine
