#include "runtime/report.h"

#include <cerrno>
#include <system_error>

#include "runtime/log.h"

void ReportError(const SourceLocation& place, const std::string& text) {
    Log_Write("%s %s Line: %d: %s", place.file, place.revision, place.line, text.c_str());
}

void ReportAndThrow(const SourceLocation& place, const std::string& text) {
    ReportError(place, text);
    throw ZOLT::Exception(place, text);
}

void ThrowSystemError(const SourceLocation& place, const std::string& message, int errorNumber) {
    const std::string text = message + ": " + std::generic_category().message(errorNumber);
    switch (errorNumber) {
    case ENOENT:
    case ENOTDIR:
        throw ZOLT::NotFoundException(place, text);
    case EACCES:
    case EPERM:
        throw ZOLT::PermissionException(place, text);
    default:
        throw ZOLT::IOException(place, text);
    }
}
