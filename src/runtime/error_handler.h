#pragma once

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
