#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

#include "shared/message_view/message_view.h"

namespace Shared {

/// The parts of a composite value, one for each component. A surplus belongs to the last one, so that nothing
/// is lost.
inline std::vector<std::string_view> PartsOf(std::string_view value, const FieldAlternative& field,
                                             const CompositeSplitter& split) {
    std::vector<std::string_view> parts = split(field, value);
    parts.resize(field.components.size());
    if (parts.empty()) return parts;
    std::size_t begin = 0;
    for (std::size_t i = 0; i + 1 < parts.size(); ++i) begin += parts[i].size();
    parts.back() = value.substr(std::min(begin, value.size()));
    return parts;
}

}  // namespace Shared
