#pragma once

#include <source_location>

#include <dunex/internal_exception.h>

/// The place of the call: Here().
inline SourceLocation Here(const std::source_location& place = std::source_location::current()) {
    return {place.file_name(), "$Revision: 5.7.1 $", static_cast<int>(place.line())};
}
