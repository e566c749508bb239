#pragma once

#include <stdexcept>

namespace Legacy {

/// What is wrong with a mission file. Thrown by whoever reads or loads one, logged by the import.
class MissionFileError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

}  // namespace Legacy
