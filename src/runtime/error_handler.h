#pragma once

#include <cstdlib>
#include <string>

#include <dunex/internal_exception.h>

#include "runtime/source_location.h"

namespace ErrorHandler {

/// Where code reports errors that it does not decide about itself.
class IErrorHandler {
public:
    /// Reports; the caller goes on.
    virtual void Error(const SourceLocation& place, const std::string& message) = 0;

    /// Reports and does not return.
    [[noreturn]] virtual void Fatal(const SourceLocation& place, const std::string& message) = 0;

    void ErrorAt(const std::string& file, const std::string& revision, int line, const std::string& message) {
        Error({file.c_str(), revision.c_str(), line}, message);
    }
    [[noreturn]] void FatalAt(const std::string& file, const std::string& revision, int line,
                              const std::string& message) {
        Fatal({file.c_str(), revision.c_str(), line}, message);
        std::abort();  // never reached, but g++ does not know that of a virtual function
    }

protected:
    ~IErrorHandler() = default;
};

/// Writes each report to the log. Fatal ones then throw ZOLT::Exception.
class DefaultErrorHandler final : public IErrorHandler {
public:
    void Error(const SourceLocation& place, const std::string& message) override;
    [[noreturn]] void Fatal(const SourceLocation& place, const std::string& message) override;
};

}  // namespace ErrorHandler
