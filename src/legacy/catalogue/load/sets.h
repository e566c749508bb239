#pragma once

#include <vector>

#include "legacy/catalogue/load/fields.h"
#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

void LoadSets(const std::vector<Mission::Set>& sets, const FreeTextFields& freeTextFields,
              Model::Catalogue& catalogue);

}  // namespace Legacy
