#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "legacy/message/grammar/message_grammar.h"

enum class ErrorCode : int;

// A text on its way to a tree. `set_lines` cuts it into sets, `set_parser` and `field_placement` cut these
// into fields, and `set_placement` says where each set stands. The texts are parts of the message text, or of
// `joined` where they had to be put together.

namespace Legacy {

/// A field of a set, in the order of the text. `set_parser` makes it, `field_placement` fills in the second
/// half.
struct ParsedField {
    std::string_view descriptor;  ///< without its marker; empty when there is none
    std::string_view value;       ///< as written, blanks included. The lines of a long one are joined by "\n"
    int line = 0;                 ///< of its first character, from 1
    int column = 0;               ///< the same, in bytes from 1

    int entry = 0;                             ///< of the set's grammar; 0 when none was tried
    bool isFaulty = false;                     ///< its own contents are wrong
    std::vector<std::string_view> components;  ///< of a composite or template value that could be cut
};

/// One occurrence of a segment in the message. Sets are named by their ordinals.
struct Segment {
    int start = 0;  ///< its "(START)" row
    int firstSet = 0, lastSet = 0;
    const Segment* parent = nullptr;
};

/// Where a set stands in the message definition.
struct Place {
    int row = 0;  ///< 995 to 998 outside the rows
    bool accepted = false;
    const Segment* segment = nullptr;  ///< the innermost one
};

/// A set of the text, or lines that are no set.
struct SetLine {
    std::string_view identifier;      ///< as written; empty when the line has none
    const KnownSet* set = nullptr;    ///< "UNRECOG" for an unknown set that is kept; null when it drops out
    int ordinal = 0;                  ///< counts the sets that take part, from 1; 0 for one that drops out
    int firstLine = 0, lastLine = 0;  ///< from 1
    /// Its lines, from the identifier on, with the end-of-set marker and what follows.
    std::string_view text;

    ErrorCode error{};  ///< what is wrong with its lines; of several faults the last
    int errorLine = 0;

    std::vector<ParsedField> fields;
    Place place;
};

struct ParsedMessage {
    std::vector<SetLine> sets;
    std::deque<std::string> joined;  ///< texts that the message does not have in one piece
    std::deque<Segment> segments;
};

}  // namespace Legacy
