#pragma once

#include <string>
#include <vector>

#include "runtime/error_handler.h"

/// Keeps the texts of all reports. A fatal one throws, as always.
class RecordingErrorHandler final : public ErrorHandler::IErrorHandler {
public:
    void Error(const SourceLocation&, const std::string& message) override { reports.push_back(message); }
    [[noreturn]] void Fatal(const SourceLocation& place, const std::string& message) override {
        reports.push_back(message);
        throw ZOLT::Exception(place, message);
    }

    std::vector<std::string> reports;
};
