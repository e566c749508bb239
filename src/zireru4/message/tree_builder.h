#pragma once

#include "zireru4/message/parsed_message.h"

// The last stage of reading a text: sets with places become a tree.
//
// Segments have no text of their own. They follow from the way that the automaton of the message takes from
// one set to the next: what it enters is opened, what it leaves is closed. Where there is no such way, the
// set is out of order: the way begins anew, and the set and its segment are marked as invalid.

namespace Zireru4 {

/// Makes the tree of a message whose sets all have their places. Their nodes go into it.
Dunex::Engine::OwnedTree BuildTree(const MessageIndex& index, ParsedMessage& message);

}  // namespace Zireru4
