#pragma once

#include <string_view>

#include "runtime/error_handler.h"

namespace Zireru4 {

/// Matches values against the patterns of field formats. Each pattern is compiled once in a process.
class MtfRegularExpression {
public:
    /// The whole value matches. A faulty pattern is reported and accepts everything.
    static bool Match(std::string_view value, std::string_view pattern, ErrorHandler::IErrorHandler& errors);
    static bool MatchCharacter(char character, std::string_view pattern, ErrorHandler::IErrorHandler& errors);
};

/// True for a text that would end its field or its set: with a "/" at one of its ends, or with "//" other
/// than in "://".
bool IsInvalidFreeText(std::string_view value);

/// The bracket or brace expression with which the pattern begins; empty when there is none, or it does not
/// close.
std::string_view BracketsAtBeginning(std::string_view pattern);

}  // namespace Zireru4
