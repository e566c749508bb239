#include "zireru4/message/validation_error.h"

#include <utility>

#include "api/plain/error_codes.h"

namespace Zireru4 {

bool IsAboutMissingPart(const ValidationError& error) {
    return (error.code >= ErrorCode::MissingSet && error.code <= ErrorCode::MissingSegmentOfChoice) ||
           error.code == ErrorCode::NoInitialSet;
}

void AddLineError(ValidationErrors& errors, ErrorCode code, NodeLocation location) {
    errors.push_back({.code = code, .location = location});
}

void AddLayoutError(ValidationErrors& errors, ErrorCode code, NodeLocation location) {
    errors.push_back({.code = code, .location = location, .isAboutLayout = true});
}

void AddTextError(ValidationErrors& errors, ErrorCode code, NodeLocation location, std::string text) {
    const auto detail = std::make_shared<ErrorDetail>();
    detail->text = std::move(text);
    errors.push_back({.code = code, .location = location, .detail = detail});
}

void KeepLayoutFindings(ValidationErrors& errors, LayoutFindings kept) {
    std::erase_if(errors, [&](const ValidationError& error) {
        return error.isAboutLayout && !Includes(kept, error.code);
    });
}

}  // namespace Zireru4
