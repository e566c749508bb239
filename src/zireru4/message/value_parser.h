#pragma once

#include <string>
#include <string_view>

#include "zireru4/message/message_index.h"
#include "zireru4/message/validation_error.h"

// What does a field say, and in which of the formats that its position allows? There are two ways to find
// out:
//
// - the short way, for values that are right, without blanks around them, and can have one format only:
//   nearly all. It asks one quick question, and the validator need not look at the value again.
// - the full way, for all others. It compares formats, takes blanks away, and reports what is wrong.
//
// The full way would find the same for all values. Whoever changes it sees to it that the short way keeps
// out of what becomes different.
//
// A word in front of a colon may be a descriptor, or the colon belongs to the value, as in "12:30". The first
// of these that holds decides:
//
// 1. a format of the position has the word as its descriptor;
// 2. a format without a descriptor allows the whole text: it is the value;
// 3. a format allows what stands behind the colon: a single word that begins with a letter is a wrong
//    descriptor;
// 4. the whole text is the value, and a wrong one.

namespace Zireru4 {

/// What stands behind a field marker; the column is counted from 0.
struct FieldText {
    std::string_view text;
    NodeLocation location;
};

struct ParsedField {
    std::string_view value;
    NodeLocation location;
    std::size_t format = 0;              ///< index among the position's formats
    bool accepted = false;               ///< the value is right for its format
    ValidationError* finding = nullptr;  ///< it is to get the node of the field
};

/// Finds the values of the fields of a message, and their formats. A value holds until the next question:
/// it is a view of the text, unless it had to be changed.
class ValueParser {
public:
    explicit ValueParser(ValidationErrors& errors) : errors_(errors) {}

    /// `mode` is that in which the text of the field was read.
    ParsedField Parse(const FieldEntry& entry, const FieldText& field, ScanMode mode, bool isInTable);

    /// A value cannot hold all characters of a text. One that keeps its lines has line feeds for all kinds of
    /// line ends; others have only been cut there, and of the blanks around a line end one stays.
    std::string_view WithoutControls(std::string_view text, bool keepsLines);

private:
    using Position = Definition::FieldFormatPosition;

    void TakeFullWay(const FieldEntry& entry, NodeLocation location, ScanMode mode, bool isInTable,
                     ParsedField& field);
    const Definition::AssignedFieldFormat& FindFormat(const FieldEntry& entry, NodeLocation location,
                                                      ParsedField& field);
    const Definition::AssignedFieldFormat* Match(const Position& position, NodeLocation location,
                                                 std::string_view descriptor, bool ignoreDescriptors,
                                                 ParsedField& field);
    void Report(ErrorCode code, NodeLocation location) { AddLineError(errors_, code, location); }
    std::string_view WithWholeDescriptor(const FieldEntry& entry, std::string_view text);
    std::string_view Keep(std::string text) { return changed_ = std::move(text); }

    ValidationErrors& errors_;
    std::string changed_;  ///< a value that differs from the text
};

}  // namespace Zireru4
