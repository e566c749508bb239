#pragma once

#include <dunex/exception.h>

namespace Dunex::Engine {

/// Throws when the call has failed.
inline void Check(bool failed, int code, const char* function, int status) {
    if (failed) throw Exception(code, function, status, "");
}

}  // namespace Dunex::Engine
