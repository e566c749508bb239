#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

/// The bit by which fields name a class of characters. Where the file gives none its place decides.
std::uint32_t BitOf(const Mission::Class& messageClass, std::size_t number);

void LoadClasses(const std::vector<Mission::Class>& classes, Model::Catalogue& catalogue);

}  // namespace Legacy
