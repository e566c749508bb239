#pragma once

#include <cstdint>

namespace Zireru4 {

/// What checking a message tree finds, by the codes of ValidationError. text_errors.h has those of reading a
/// text; value checks answer theirs as ValueResult.
namespace TreeError {

enum : std::uint32_t {
    EmptyField = 6,           ///< a required one
    NarrativeOutOfPlace = 7,  ///< where none may stand
    UnknownSet = 8,
    SetOutOfPlace = 10,
    SegmentOutOfPlace = 11,
    MissingSet = 13,
    MissingSetOfChoice = 14,
    MissingSegment = 15,
    MissingSegmentOfChoice = 16,
    AssignedValueMissing = 19,
    FieldBehindLast = 22,
    BrokenRule = 28,
    TooManyGroups = 33,
    TooFewGroups = 34,
    TooManySets = 35,
    TooFewSets = 36,
    TooManySegments = 37,
    TooFewSegments = 38,
    EmptyGroup = 39,
    NoInitialSet = 40,  ///< of a segment
    LeadingBlank = 41,
    TrailingBlank = 42,
    UnrecognisedSet = 43,  ///< one that was read as a line of its own
};

}  // namespace TreeError

struct ExportedCode {
    std::uint32_t code;
    int exported;  ///< as in MSG_ERRORCODE_LIST_T
};

inline constexpr ExportedCode kExportedCodes[] = {
    {1, 5},    // the text ends inside a set
    {2, 3},    // text behind the end of a set
    {3, 6},    // blanks behind the end of a set
    {4, 1},    // an empty line behind a set
    {5, 8},    // a line goes on with a set, but not with a field marker
    {6, 12},   // a required field has no value
    {7, 34},   // a line does not begin with an identifier; a narrative set where none may stand
    {8, 4},    // an unknown set
    {9, 4},    //
    {10, 34},  // a set that may not stand here
    {11, 34},  // a segment that may not stand here
    {12, 23},  // column headers that the set does not have
    {13, 30},  // a required set is missing
    {14, 31},  // none of several sets is there
    {15, 32},  // a required segment is missing
    {16, 33},  // none of several segments is there
    {17, 34},  //
    {18, 38},  // a value that no pattern allows
    {19, 20},  // "-" where the message fixes a value
    {20, 16},  // a composite value is too long
    {21, 15},  // a composite value is too short
    {22, 12},  // a field behind the last one of its set
    {23, 12},  // a field without format
    {24, 13},  // an unknown field descriptor
    {25, 20},  //
    {26, 20},  //
    {27, 25},  // a value must stand at the left of its column
    {28, 35},  // a rule of the message is broken
    {30, 2},   // a line is too long
    {31, 11},  // a set has too many fields
    {32, 26},  // a value must stand at the right of its column
    {33, 51},  // too many groups of fields
    {34, 52},  // too few groups of fields
    {35, 54},  // a set comes too often
    {36, 53},  // a set does not come often enough
    {37, 56},  // a segment comes too often
    {38, 55},  // a segment does not come often enough
    {39, 57},  // an empty group of fields
    {40, 29},  // a segment does not begin with its first set
    {41, 58},  // a value begins with a blank
    {42, 59},  // a value ends with a blank
    {43, 60},  // a line that was kept though no set of the message fits it
    {44, 61},  // a number out of its range
    {45, 62},  // a value that is not in the list
    {46, 63},  // a value is too short or too long
    {47, 64},  // a value does not have its fixed length
    {48, 65},  // a value must be written in capitals
    {49, 66},  // a value with characters that it may not have
};

}  // namespace Zireru4
