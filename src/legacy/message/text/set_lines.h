#pragma once

#include <string_view>

#include "legacy/message/text/parsed_message.h"

namespace Legacy {

/// Cuts a message text into sets, line by line.
///
/// A set begins with a line whose first field names a set of the message or its class. It ends with the
/// end-of-set marker, or, in classes without one, where the next line does not go on with it. What is wrong
/// with its lines is noted in the set; one that cannot take part in the message has neither `set` nor
/// ordinal. Fields come later.
void ReadSetLines(const MessageGrammar& message, std::string_view text, bool keepUnrecognised,
                  ParsedMessage& result);

}  // namespace Legacy
