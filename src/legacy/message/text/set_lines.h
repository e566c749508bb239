#pragma once

#include <string_view>

#include "legacy/message/text/parsed_message.h"

namespace Legacy {

struct SetLineOptions {
    bool keepUnrecognised = false;  ///< lines that name no set of the message become sets, too
    /// Text that names no set, where one could begin, belongs to the set before it.
    bool joinsUnknown = true;
};

/// Cuts a message text into sets, line by line.
///
/// A set begins with a word that names one of the message or its class. It ends with the end-of-set marker,
/// or, in classes without one, where the next line does not go on with it. The text may have been cut and
/// joined anywhere: what follows a line end or a marker tells whether the set goes on there, and blanks
/// around a line mean nothing. What is wrong with its lines is noted in the set; one that cannot take part in
/// the message has neither `set` nor ordinal. Fields come later.
void ReadSetLines(const MessageGrammar& message, std::string_view text, const SetLineOptions& options,
                  ParsedMessage& result);

}  // namespace Legacy
