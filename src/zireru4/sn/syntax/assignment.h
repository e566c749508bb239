#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "zireru4/sn/syntax/syntax_tree.h"

namespace Zireru4::SN {

/// A value that a rule gives to a field of a set in every case.
struct Assignment {
    std::int32_t setNumber;  ///< set sequence number; "^" is -1
    std::uint32_t fieldNumber;
    std::string value;  ///< without its slashes
};

/// None for a rule that assigns nothing, or only sometimes.
std::optional<Assignment> ExtractAssignment(const Rule& rule);

}  // namespace Zireru4::SN
