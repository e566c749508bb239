#pragma once

#include "api/tree/owned_tree.h"
#include "legacy/message/text/parsed_message.h"

namespace Legacy {

/// Makes the tree of a message whose sets have their places, in the order of the text. Empty when there are
/// no sets.
///
/// Sets that are not accepted are marked as invalid, and so are the segments around them. Fields that the
/// text does not have get nodes, too, which are marked as absent. With `buildComponents` composite fields
/// have components.
Dunex::Engine::OwnedTree BuildTree(const MessageGrammar& grammar, const ParsedMessage& message,
                                   bool buildComponents);

}  // namespace Legacy
