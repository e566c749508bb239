#pragma once

#include <string_view>

#include "zireru4/message/parsed_message.h"
#include "zireru4/message/text_tokenizer.h"

// What does a field say, and in which of the formats that its position allows? There are two ways to find
// out:
//
// - the short way, for values that are right, without blanks around them, and can have one format only:
//   nearly all. It asks one quick question, and the validator need not look at the value again.
// - the full way, for all others. It compares formats, takes blanks away, and reports what is wrong.
//
// The full way would find the same for all values. Whoever changes it sees to it that the short way keeps
// out of what becomes different.

namespace Zireru4 {

/// What stands behind a field marker; the column is counted from 0.
struct FieldText {
    std::string_view text;
    NodeLocation location;
};

/// Finds the values of the fields of a message, and their formats. Values stay views of the text wherever
/// they can.
class MtfValueParser {
public:
    MtfValueParser(ParsedMessage& message, ValidationErrors& errors) : message_(message), errors_(errors) {}

    /// The next field of the message. `mode` is that in which its text was read.
    ParsedField Parse(const FieldEntry& entry, const FieldText& field, ScanMode mode, bool isInTable);

    /// A value cannot hold all characters of a text. Free text keeps its lines, with line feeds for all kinds
    /// of line ends; other values have only been cut there.
    std::string_view WithoutControls(std::string_view text, bool keepsLines);

private:
    bool TakeShortWay(ScanMode mode, bool isInTable, ParsedField& field) const;
    void TakeFullWay(NodeLocation location, ScanMode mode, bool isInTable, ParsedField& field);

    const Definition::AssignedFieldFormat* Match(NodeLocation location, bool ignoreDescriptors,
                                                 ParsedField& field);
    void CheckDescriptor(std::string_view text, NodeLocation location, ParsedField& field);
    void Report(ErrorCode code, NodeLocation location) { AddLineError(errors_, code, location); }

    ParsedMessage& message_;
    ValidationErrors& errors_;
};

}  // namespace Zireru4
