#pragma once

#include <dunex/shared_resource.h>

namespace Dunex::Engine {

/// What one back-end answered about a text. Owns its parts, so that another answer can simply take its place.
struct MessageAnswer {
    int status = 0;
    MsgIdHandle id;
    ErrorListHandle errors;
    TreeHandle tree;
    char form = 0;  ///< of the text, see FormatMsg
};

/// Errors after which the dispatcher tries again.
enum ErrorCode {
    kNoFieldMarker = 8,  ///< a line does not start with a field marker
    kTooManyFields = 11,
    kUnknownSet = 28,  ///< the message definition does not have the set
};

inline bool HasError(const MessageAnswer& answer, ErrorCode code) {
    const MSG_ERRORCODE_LIST_T* error = answer.errors.get();
    while (error && error->code != code) error = error->next;
    return error != nullptr;
}

}  // namespace Dunex::Engine
