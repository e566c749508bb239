#pragma once

#include <cstdint>
#include <type_traits>
#include <utility>

#include <dunex/exception.h>
#include <dunex/shared_resource.h>

#include "api/back_end/answers.h"
#include "runtime/c_memory.h"

namespace Dunex::Engine {

/// Throws when the call has failed. `function` is the exported one.
inline void Check(bool failed, int code, int status, const char* function = __builtin_FUNCTION()) {
    if (failed) throw Exception(code, function, status, "");
}

// ---- What hosts get

inline RAW_T NewRaw(std::string_view text) {
    return {static_cast<std::uint32_t>(text.size()), NewText(text)};
}

/// The handle through which the host owns a result.
template <class Handle, class Result> Handle MakeHandle(Result result) {
    Handle handle;
    if constexpr (std::is_same_v<Result, std::string>) {
        handle.slot() = NewRaw(result);
    } else if constexpr (std::is_same_v<Result, OptionalText>) {
        if (result) handle.slot() = NewRaw(*result);
    } else if constexpr (std::is_same_v<Result, CatalogueList>) {
        handle.slot() = new CatalogueList(std::move(result));
    } else {
        handle.slot() = result.release();
    }
    return handle;
}

/// What the operation has found, which may be nothing. Throws when it has failed.
template <class Handle, class Result>
Handle Accept(Answer<Result> answer, int code, const char* function = __builtin_FUNCTION()) {
    Check(answer.status < 0, code, answer.status, function);
    return MakeHandle<Handle>(std::move(answer.result));
}

/// The same for operations that must find something.
template <class Handle, class Result>
Handle Require(Answer<Result> answer, int code, const char* function = __builtin_FUNCTION()) {
    const int status = answer.status;
    Handle handle = Accept<Handle>(std::move(answer), code, function);
    Check(!handle, code, status, function);
    return handle;
}

// ---- What hosts hand over

/// An empty one for null.
template <class Value> const Value& OrEmpty(const Value* value) {
    static const Value& empty = *new Value{};
    return value ? *value : empty;
}

/// Where the host wants a result, or `spare` when it wants none.
template <class Result> Result& PlaceOr(Result* place, Result& spare) {
    return place ? *place : spare;
}

}  // namespace Dunex::Engine
