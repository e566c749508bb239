#pragma once

#include <string>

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

/// The engine's own copy of a text, which ends with NUL wherever the host's buffer ends.
inline std::string TextOf(RAW_T text) {
    return text.buffer ? std::string(text.buffer, text.length) : std::string();
}

inline RAW_T AsRaw(std::string& text) {
    return {static_cast<std::uint32_t>(text.size()), text.data()};
}

}  // namespace Dunex::Engine
