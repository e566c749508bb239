#include <dunex/internal_exception.h>

#include <utility>

#include "runtime/log.h"

namespace ZOLT {

/// What all copies of an exception share. The texts of the place may have been made for it alone.
class Exception::Info {
public:
    Info(const SourceLocation& location, std::string message, std::shared_ptr<const Info> cause)
        : file_(location.file), revision_(location.revision), line_(location.line),
          message_(std::move(message)), cause_(std::move(cause)) {}

    const char* Message() const { return message_.c_str(); }
    SourceLocation Location() const { return {file_.c_str(), revision_.c_str(), line_}; }

    void Log() const {
        if (cause_) cause_->Log();
        Log_WriteAt(Location(), "%s", Message());
    }

private:
    std::string file_, revision_;
    int line_;
    std::string message_;
    std::shared_ptr<const Info> cause_;
};

Exception::Exception(const SourceLocation& location, const std::string& message, const Exception& cause)
    : info_(std::make_shared<Info>(location, message, cause.info_)) {}

const char* Exception::what() const noexcept {
    return info_ ? info_->Message() : "No error";
}

void Exception::Log() const {
    if (info_) info_->Log();
}

SourceLocation Exception::GetLocation() const {
    return info_ ? info_->Location() : SourceLocation{"", "", 0};
}

}  // namespace ZOLT
