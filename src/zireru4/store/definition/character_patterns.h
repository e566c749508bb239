#pragma once

#include <set>
#include <string>
#include <string_view>

#include "zireru4/store/stored.h"

// Which characters a field may hold. Standards do not say so; it follows from the patterns for whole values:
// "[A-Z]{2}-[0-9]" gives "[A-Z]|[0-9]|[\-]", which matches each of these characters alone.

namespace Zireru4 {

/// The pattern for single characters that an XSD pattern can use.
std::string AdaptRegularExpression(std::string_view xsdPattern);

/// Whether such a pattern names the line feed, and does not only leave it in, as [^/] and [\s\S] do.
bool NamesLineFeed(std::string_view characterPattern, bool countsWhiteSpace);

/// The characters of a UTF-8 text, each once, in the order of their codes.
std::set<std::string_view> DistinctCharacters(std::string_view text);

/// One pattern for all that these allow.
std::string JoinPatterns(const List<Text>& patterns);

/// The characters of the value that no pattern allows, each once, with blanks between them.
std::string IllegalCharactersText(std::string_view value, const List<Text>& characterPatterns);

}  // namespace Zireru4
