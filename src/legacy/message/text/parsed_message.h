#pragma once

#include <deque>
#include <list>
#include <string>
#include <string_view>
#include <vector>

#include "legacy/message/grammar/message_grammar.h"
#include "legacy/message/text/lines.h"
#include "legacy/text/legacy_text.h"

enum class ErrorCode : int;

// A text on its way to a tree. `set_lines` cuts it into sets, `set_parser` and `field_placement` cut these
// into fields, and `set_placement` says where each set stands. The texts are parts of the message text, or of
// `joined` where they had to be put together.

namespace Legacy {

/// A field of a set, in the order of the text. `set_parser` makes it, `field_placement` fills in the second
/// half.
struct ParsedField {
    /// Without its marker; empty when there is none. Both stand in memory in front of each value.
    std::string_view descriptor;
    std::string_view value;  ///< as written, blanks included
    /// Of a value that meets the end of a line: without that and blanks in front, which only free text keeps.
    std::string_view valueInOneLine;
    int line = 0;    ///< of its first character, from 1
    int column = 0;  ///< the same, in bytes from 1

    bool IsEmpty() const { return value.empty() && descriptor.empty(); }
    /// The value as a field of this kind has it.
    std::string_view ValueAs(char kind) const {
        return valueInOneLine.empty() || IsFreeTextField(kind) ? value : valueInOneLine;
    }

    /// How much stands in front of the values.
    std::size_t DescriptorLength() const { return descriptor.empty() ? 0 : descriptor.size() + 1; }
    /// Makes what looks like a descriptor a part of the value, as in "08:00".
    void TakeDescriptorIntoValue() {
        const auto withDescriptor = [length = DescriptorLength()](std::string_view text) {
            return std::string_view(text.data() - length, text.size() + length);
        };
        value = withDescriptor(value);
        if (!valueInOneLine.empty()) valueInOneLine = withDescriptor(valueInOneLine);
        descriptor = {};
    }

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
    std::string_view text;            ///< between the identifier and the end-of-set marker
    TextPlace start;                  ///< where that begins

    /// What is wrong with its lines. Of several faults the last one counts, but first those that are not
    /// only about the layout.
    ErrorCode error{};
    int errorLine = 0;
    bool isAboutLayout = false;

    std::vector<ParsedField> fields;
    Place place;
};

struct ParsedMessage {
    std::vector<SetLine> sets;
    std::list<std::string> joined;  ///< texts that the message does not have in one piece
    std::deque<Segment> segments;
};

}  // namespace Legacy
