#pragma once

#include <string>

#include "runtime/source_location.h"

/// Writes to the log what went wrong at a place of the code: ReportError(Here(), "...").
void ReportError(const SourceLocation& place, const std::string& text);

/// Also throws it, as ZOLT::Exception.
[[noreturn]] void ReportAndThrow(const SourceLocation& place, const std::string& text);
