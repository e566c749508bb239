#pragma once

#include <vector>

#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

void LoadClasses(const std::vector<Mission::Class>& classes, Model::Catalogue& catalogue);

}  // namespace Legacy
