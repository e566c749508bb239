#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/plain_types.h>

#include "runtime/text_codec.h"

namespace Dunex::Engine {

/// Whether a host means this class. Records, such as those of GetMtfList, have room for the beginning of a
/// long name only, and hosts hand back what they got.
inline bool IsClassNamed(std::string_view className, std::string_view name) {
    decltype(MTF_MESSAGE_LIST_T::class_name) inRecords;
    CopyText(inRecords, className);
    return name == className || name == inRecords;
}

/// Whether a host has selected the message for a package. The selection names messages as zoroId + ":" +
/// mtfId + className; an empty one has them all.
inline bool IsSelected(const std::vector<std::string>& selection, std::string_view zoroId,
                       std::string_view mtfId, std::string_view className) {
    if (selection.empty()) return true;
    const std::string message = std::string(zoroId).append(":").append(mtfId);
    return std::ranges::any_of(selection, [&](std::string_view item) {
        return item.starts_with(message) && IsClassNamed(className, item.substr(message.size()));
    });
}

}  // namespace Dunex::Engine
