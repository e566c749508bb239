#pragma once

#include <cstdint>

#include "zireru4/store/definition/entries.h"

namespace Zireru4 {

/// What a finding says: the codes of ValidationError. A wrong value has that of its ValueResult. Hosts get
/// numbers of their own, see convert/errors.cpp.
namespace ErrorCode {

enum : std::uint32_t {
    SetNotTerminated = 1,  ///< the text ends inside it
    TextBehindSet = 2,
    BlanksBehindSet = 3,
    EmptyLine = 4,      ///< behind a set
    NoFieldMarker = 5,  ///< where a line goes on with a set
    EmptyField = 6,     ///< a field marker that nothing follows, or a required field without a value
    NoIdentifier = 7,   ///< where a line begins a set
    NarrativeOutOfPlace = 7,
    UnknownSet = 8,
    SetOutOfPlace = 10,
    SegmentOutOfPlace = 11,
    WrongColumnHeader = 12,
    MissingSet = 13,
    MissingSetOfChoice = 14,  ///< none of several is there
    MissingSegment = 15,
    MissingSegmentOfChoice = 16,
    AssignedValueMissing = 19,  ///< "-" where the message fixes a value
    FieldBehindLast = 22,       ///< of its set
    WrongDescriptor = 24,
    NotLeftJustified = 27,
    BrokenRule = 28,
    LineTooLong = 30,
    TooManyFields = 31,
    NotRightJustified = 32,
    TooManyGroups = 33,  ///< of fields
    TooFewGroups = 34,
    TooManySets = 35,
    TooFewSets = 36,
    TooManySegments = 37,
    TooFewSegments = 38,
    EmptyGroup = 39,
    NoInitialSet = 40,  ///< the segment does not begin with its first set
    LeadingBlank = 41,  ///< of a value
    TrailingBlank = 42,
    UnrecognisedSet = 43,  ///< a line that was kept though no set of the message fits it
};

}  // namespace ErrorCode

constexpr std::uint32_t CodeOf(Definition::ValueResult result) {
    return static_cast<std::uint32_t>(result);
}

}  // namespace Zireru4
