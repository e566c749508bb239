#include "runtime/error_handler.h"

#include "runtime/log.h"

namespace ErrorHandler {

void DefaultErrorHandler::Error(const SourceLocation& place, const std::string& message) {
    Log_Write("%s %s Line: %d: %s", place.file, place.revision, place.line, message.c_str());
}

void DefaultErrorHandler::Fatal(const SourceLocation& place, const std::string& message) {
    Error(place, message);
    throw ZOLT::Exception(place, message);
}

}  // namespace ErrorHandler
