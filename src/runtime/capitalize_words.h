#pragma once

#include <string>
#include <string_view>

// Names and sentences for people, in the letters of any language and whatever the locale of the host.

std::string UpperCase(std::string_view text);

/// "NORTH-EAST" becomes "North-east".
std::string SentenceCase(std::string_view text);

/// MSGID becomes Msgid, GEN TEXT becomes Gen Text, 1AIR becomes 1Air. First letters stay as they are.
std::string TitleCase(std::string_view text);

/// MessageIdentifier becomes Message Identifier.
std::string SplitWords(std::string_view name);
