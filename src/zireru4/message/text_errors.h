#pragma once

#include <cstdint>

/// What reading a message text finds, by the codes of ValidationError.
namespace Zireru4::TextError {

enum : std::uint32_t {
    SetNotTerminated = 1,
    TextBehindSet = 2,
    BlanksBehindSet = 3,
    EmptyLine = 4,
    NoFieldMarker = 5,  ///< where a line goes on with a set
    EmptyField = 6,
    NoIdentifier = 7,  ///< where a line begins a set
    UnknownSet = 8,
    SetOutOfPlace = 10,
    WrongColumnHeader = 12,
    WrongDescriptor = 24,
    NotLeftJustified = 27,
    LineTooLong = 30,
    TooManyFields = 31,
    NotRightJustified = 32,
};

}  // namespace Zireru4::TextError
