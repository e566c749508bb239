#pragma once

#include <string_view>

#include "zireru4/message/parsed_message.h"
#include "zireru4/message/validation_error.h"

// The second stage of reading a text: tokens become sets and fields.
//
// The word that opens a line names the format of its set. From then on the parser goes through the text and
// through the positions of the format side by side: the format tells the tokenizer where free text begins and
// whether lines are rows, and says which formats the next value may have. Fields go into the nodes of their
// sets. These stay in one list: a set that could stand at several places of the message finds its own only
// when all sets are known. What a field says is the matter of value_parser.h.

namespace Zireru4 {

/// Adds the sets and fields of a text to a message. False when a part of the text became no set, so that
/// there can be no tree. A line that opens no set of the message is such a part, unless it is accepted as an
/// unrecognised set.
bool ParseSets(const MessageIndex& index, std::string_view text, bool acceptUnrecognised,
               ParsedMessage& message, ValidationErrors& errors);

}  // namespace Zireru4
