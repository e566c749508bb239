#pragma once

#include <dunex/plain_types.h>

namespace Dunex::Engine {

/// Errors after which the dispatcher tries again.
enum ErrorCode {
    kNoFieldMarker = 8,  ///< a line does not start with a field marker
    kTooManyFields = 11,
    kUnknownSet = 28,  ///< the message definition does not have the set
};

inline bool HasError(const MSG_ERRORCODE_LIST_T* error, ErrorCode code) {
    while (error && error->code != code) error = error->next;
    return error != nullptr;
}

}  // namespace Dunex::Engine
