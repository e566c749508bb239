#pragma once

#include <unordered_set>

#include "api/tree/owned_tree.h"
#include "shared/message_view/definition_index.h"

namespace Legacy {

/// The segments and sets of a tree that count as if they were not there: they have no value, and the message
/// can do without them. The tree itself is never changed.
class EmptyParts {
public:
    /// The first node of the message always counts.
    EmptyParts(const Shared::DefinitionIndex& index, const Dunex::Engine::MtfNode* tree) : index_(index) {
        FindInLevel(tree, true);
    }

    bool Contains(const Dunex::Engine::MtfNode* node) const { return parts_.contains(node); }

    /// A copy of the tree without them.
    Dunex::Engine::OwnedTree CopyOthers(const Dunex::Engine::MtfNode* tree) const;

private:
    bool FindInLevel(const Dunex::Engine::MtfNode* first, bool keepFirst);

    const Shared::DefinitionIndex& index_;
    std::unordered_set<const Dunex::Engine::MtfNode*> parts_;
};

}  // namespace Legacy
