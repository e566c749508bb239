#pragma once

#include <algorithm>
#include <ranges>
#include <vector>

#include <dunex/results.h>

#include "api/plain/ownership.h"

namespace Shared {

/// One for each set of a template.
using Settings = std::vector<Owned<MTF_TEMPLATE_SETTINGS_T>>;

/// Gives a template its settings, in whatever order they come.
inline void AddInOrder(Dunex::Engine::MtfTemplate& content, Settings settings) {
    std::ranges::stable_sort(settings, {}, [](const auto& set) { return set->set_prod_no; });
    for (auto& set : settings | std::views::reverse) content.AddSettings(set.release());
}

}  // namespace Shared
