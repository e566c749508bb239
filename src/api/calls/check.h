#pragma once

#include <dunex/exception.h>

namespace Dunex::Engine {

/// Throws when the call has failed.
inline void Check(bool failed, int code, const char* function, int status) {
    if (failed) throw Exception(code, function, status, "");
}

/// What the host has handed over, or an empty one when that is null.
template <class Value> const Value& OrEmpty(const Value* value) {
    static const Value empty{};
    return value ? *value : empty;
}

/// Where the host wants a result, or `spare` when it wants none.
template <class Result> Result& PlaceOr(Result* place, Result& spare) {
    return place ? *place : spare;
}

}  // namespace Dunex::Engine
