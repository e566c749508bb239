#pragma once

#include <unordered_set>
#include <vector>

#include "api/tree/owned_tree.h"
#include "legacy/message/grammar/message_grammar.h"

namespace Legacy {

/// Whether this node, one behind it or one inside of them has a value.
bool HasValue(const Dunex::Engine::MtfNode* node);

/// How many sets the node is: a segment has those that are inside.
int CountSets(const Dunex::Engine::MtfNode& node);

/// A tree without its empty parts.
struct FilledTree {
    Dunex::Engine::OwnedTree tree;
    std::vector<int> numbers;  ///< of its sets in the whole tree, from 1
};

/// The segments and sets of a tree that count as if they were not there: they have no value, and the message
/// can do without them. The tree itself is never changed.
class EmptyParts {
public:
    EmptyParts(const MessageGrammar& message, const Dunex::Engine::MtfNode* tree) : message_(message) {
        FindInLevel(tree, true);
    }

    bool HasAny() const { return !parts_.empty(); }
    bool Contains(const Dunex::Engine::MtfNode* node) const { return parts_.contains(node); }

    /// A copy of the tree without them. When the message has no value at all, its first node stays.
    FilledTree CopyOthers(const Dunex::Engine::MtfNode* tree) const;

private:
    bool FindInLevel(const Dunex::Engine::MtfNode* first, bool isTop);

    const MessageGrammar& message_;
    std::unordered_set<const Dunex::Engine::MtfNode*> parts_;
};

}  // namespace Legacy
