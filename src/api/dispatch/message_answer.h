#pragma once

#include <dunex/plain_types.h>

#include "api/plain/error_codes.h"

namespace Dunex::Engine {

inline bool HasError(const MSG_ERRORCODE_LIST_T* error, ErrorCode code) {
    while (error && error->code != static_cast<int>(code)) error = error->next;
    return error != nullptr;
}

}  // namespace Dunex::Engine
