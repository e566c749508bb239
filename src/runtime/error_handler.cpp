#include "runtime/error_handler.h"

#include "runtime/log.h"

namespace ErrorHandler {
namespace {

void Report(const SourceLocation& place, const std::string& message) {
    Log_Write("%s %s Line: %d: %s", place.file, place.revision, place.line, message.c_str());
}

}  // namespace

void DefaultErrorHandler::Error(const SourceLocation& place, const std::string& message) {
    Report(place, message);
}

void DefaultErrorHandler::ErrorAt(const std::string& file, const std::string& revision, int line,
                                  const std::string& message) {
    Report({file.c_str(), revision.c_str(), line}, message);
}

void DefaultErrorHandler::Fatal(const SourceLocation& place, const std::string& message) {
    Report(place, message);
    throw ZOLT::Exception(place, message);
}

void DefaultErrorHandler::FatalAt(const std::string& file, const std::string& revision, int line,
                                  const std::string& message) {
    Fatal({file.c_str(), revision.c_str(), line}, message);
}

}  // namespace ErrorHandler
