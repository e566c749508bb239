#pragma once

#include <string>

#include <dunex/internal_exception.h>

/// What the system says about a failed call.
struct ErrorSource {
    std::string text;

    static ErrorSource FromErrno(int number);
    static ErrorSource FromErrno();  ///< the current error number
};

/// Throws for a failed system call: the not-found kind, the permission kind, or ZOLT::IOException.
[[noreturn]] void ThrowSystemError(const SourceLocation& place, const std::string& message, int errorNumber);
