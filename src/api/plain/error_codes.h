#pragma once

#include <string>

#include "api/plain/ownership.h"

/// What a finding about a message says: the numbers that hosts get in MSG_ERRORCODE_LIST_T, for both
/// back-ends. Several names for one number tell a reader of the code what was found.
enum class ErrorCode : int {
    None = 0,

    EmptyLine = 1,
    LineTooLong = 2,
    TextBehindSet = 3,  ///< or lines that are no sets
    UnknownSet = 4,     ///< no definition has it
    SetNotTerminated = 5,
    BlanksBehindSet = 6,
    IllegalCharacter = 7,
    NoFieldMarker = 8,  ///< where a line goes on with a set
    FieldMarkerAtLineEnd = 9,
    WrongFieldMarker = 10,

    TooManyFields = 11,
    EmptyField = 12,       ///< a field marker that nothing follows, or a required field without a value
    FieldBehindLast = 12,  ///< of its set
    NoFormat = 12,         ///< a composite value that lacks parts
    WrongDescriptor = 13,
    WrongValue = 14,
    FieldTooShort = 15,
    FieldTooLong = 16,
    WrongFieldLength = 17,
    IllegalCombination = 18,  ///< of characters
    ValueOutOfRange = 19,
    IllegalValue = 20,
    AssignedValueMissing = 20,  ///< "-" where the message fixes a value
    IllegalCompositeValue = 21,

    WrongFirstColumnLine = 22,
    WrongColumnHeader = 23,
    WrongColumnLayout = 24,
    NotLeftJustified = 25,
    NotRightJustified = 26,
    NotJustified = 27,  ///< neither left nor right

    SetNotInMessage = 28,  ///< the definition of the message does not have it
    NoInitialSet = 29,     ///< the segment does not begin with its first set
    MissingSet = 30,
    MissingSetOfChoice = 31,  ///< none of several is there
    MissingSegment = 32,
    MissingSegmentOfChoice = 33,
    SetOutOfPlace = 34,
    SegmentOutOfPlace = 34,
    NarrativeOutOfPlace = 34,
    NoIdentifier = 34,       ///< where a line begins a set
    ElementOutOfPlace = 34,  ///< of an XML document, or a text in it

    BrokenRule = 35,
    BrokenAcnRule = 36,
    UndecidedAcnRule = 37,

    NoMatch = 38,  ///< of a value with the pattern of its field
    NotOnSameLine = 39,
    NotOnNextLine = 40,
    IllegalSegment = 41,
    SegmentExpected = 42,
    WrongFieldSequence = 43,
    IllegalField = 44,
    IllegalGroup = 45,  ///< of fields
    GroupExpected = 46,
    EndsTooEarly = 47,       ///< the message text
    ReadingEndedEarly = 48,  ///< some bits are left, or an XML document is broken
    TooManyLines = 49,
    WrongChecksum = 50,

    TooManyGroups = 51,
    TooFewGroups = 52,
    TooFewSets = 53,
    TooManySets = 54,
    TooFewSegments = 55,
    TooManySegments = 56,
    EmptyGroup = 57,
    LeadingBlank = 58,  ///< of a value
    TrailingBlank = 59,
    UnrecognisedSet = 60,  ///< a line that was kept though no set of the message fits it

    NumberOutOfRange = 61,
    NotInList = 62,
    LengthOutOfBounds = 63,
    WrongFixedLength = 64,
    OnlyUpperCaseMatches = 65,
    IllegalCharacters = 66,
};

/// An error of a message, with the members that MSG_ERRORCODE_LIST_T has under the same names.
struct Finding {
    ErrorCode code = ErrorCode::None;
    int line = 0;
    int column = 0;
    int end_column = 0;
    std::string segment_name = {};
    std::string set_name = {};
    std::string element_name = {};
    int missing_set = 0;
    int segment = 0;
    int set_ordinal = 0;
    int field_number = 0;
    int component_number = 0;
    std::string condition = {};  ///< the rule, when one is broken
    int set_number = 0;
    std::string detail = {};
    int min_length = 0;
    int max_length = 0;
    std::string lower_bound = {};
    std::string upper_bound = {};
    std::string invalid_characters = {};

    /// The text is cut or joined, and its reader goes on. No member of the record.
    bool isAboutLayout = false;
};

/// Names are cut to the width that records have for them. Empty texts become null, but a broken rule always
/// has a condition.
void AppendFinding(ListBuilder<MSG_ERRORCODE_LIST_T>& records, const Finding& finding);

/// What an operation tells its host about the layout of a text.
enum class LayoutFindings { None, Blanks, All };

constexpr bool Includes(LayoutFindings kept, ErrorCode code) {
    const bool isBlank = code == ErrorCode::BlanksBehindSet || code == ErrorCode::EmptyLine;
    return kept == LayoutFindings::All || (isBlank && kept == LayoutFindings::Blanks);
}
