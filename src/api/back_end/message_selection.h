#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace Dunex::Engine {

/// Whether a host has selected the message for a package. The selection names messages as zoroId + ":" +
/// mtfId + className; an empty one has them all.
inline bool IsSelected(const std::vector<std::string>& selection, std::string_view zoroId,
                       std::string_view mtfId, std::string_view className) {
    if (selection.empty()) return true;
    std::string name(zoroId);
    name.append(":").append(mtfId).append(className);
    return std::ranges::find(selection, name) != selection.end();
}

}  // namespace Dunex::Engine
