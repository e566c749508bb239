#pragma once

#include <string>

#include <dunex/internal_exception.h>

/// A coded error that an exception carries.
struct ErrorSource {
    const char* category;  ///< "ERRNO" or "STATUS_T"
    int code;
    std::string text;

    static ErrorSource FromErrno(int number);
    static ErrorSource FromErrno();  ///< the current error number
    static ErrorSource FromStatus(int status);
};

/// Throws for a failed system call: the not-found kind, the permission kind, or a plain ZOLT::Exception.
[[noreturn]] void ThrowSystemError(const SourceLocation& place, const std::string& message, int errorNumber);
