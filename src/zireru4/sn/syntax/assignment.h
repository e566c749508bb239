#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/error_handler.h"

namespace Zireru4::SN {

/// A value that a rule gives to a field of a set in every case.
struct Assignment {
    std::int32_t setNumber;  ///< set sequence number; "^" is -1
    std::uint32_t fieldNumber;
    std::string value;  ///< without its slashes
};

/// None for a rule that assigns nothing, or only sometimes. A text that is no rule is reported and gives
/// none.
std::optional<Assignment> ExtractAssignments(std::string_view rule, ErrorHandler::IErrorHandler& errors);

}  // namespace Zireru4::SN
