#pragma once

#include <string>
#include <string_view>

#include "runtime/error_handler.h"
#include "zireru4/store/heap.h"

namespace Zireru4 {

/// Matches values against the patterns of field formats. Each pattern is compiled once in a process.
class MtfRegularExpression {
public:
    /// The whole value matches. A faulty pattern is reported and accepts everything.
    static bool Match(std::string_view value, std::string_view pattern, ErrorHandler::IErrorHandler& errors);
    static bool MatchCharacter(char character, std::string_view pattern, ErrorHandler::IErrorHandler& errors);
};

bool IsInvalidFreeText(std::string_view value);
std::string JoinPatterns(const List<Text>& patterns);
std::string IllegalCharactersText(std::string_view value, const List<Text>& characterPatterns);
/// The pattern for single characters that an XSD pattern can use.
std::string AdaptRegularExpression(std::string_view xsdPattern);

}  // namespace Zireru4
