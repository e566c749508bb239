#pragma once

#include <string>

#include "runtime/source_location.h"

/// Writes to the log what went wrong at a place of the code: ReportError(Here(), "...").
void ReportError(const SourceLocation& place, const std::string& text);

/// Also throws it, as ZOLT::Exception.
[[noreturn]] void ReportAndThrow(const SourceLocation& place, const std::string& text);

/// Throws for a failed system call, without a line in the log: the not-found kind, the permission kind, or
/// ZOLT::IOException. Its text ends with what the system says about the error.
[[noreturn]] void ThrowSystemError(const SourceLocation& place, const std::string& message, int errorNumber);
