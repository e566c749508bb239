#include "runtime/error_source.h"

#include <cerrno>
#include <system_error>

ErrorSource ErrorSource::FromErrno(int number) {
    return {"ERRNO", number, std::generic_category().message(number)};
}

ErrorSource ErrorSource::FromErrno() {
    return FromErrno(errno);
}

ErrorSource ErrorSource::FromStatus(int status) {
    return {"STATUS_T", status, (status < 0 ? "Error " : "Warning ") + std::to_string(status)};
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
        throw ZOLT::Exception(place, source, message);
    }
}
