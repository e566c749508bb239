#include "runtime/error_source.h"

#include <cerrno>
#include <system_error>

ErrorSource ErrorSource::FromErrno(int number) {
    return {std::generic_category().message(number)};
}

ErrorSource ErrorSource::FromErrno() {
    return FromErrno(errno);
}

void ThrowSystemError(const SourceLocation& place, const std::string& message, int errorNumber) {
    const ErrorSource source = ErrorSource::FromErrno(errorNumber);
    switch (errorNumber) {
    case ENOENT:
    case ENOTDIR:
        throw ZOLT::NotFoundException(place, source, message);
    case EACCES:
    case EPERM:
        throw ZOLT::PermissionException(place, source, message);
    default:
        throw ZOLT::IOException(place, source, message);
    }
}
