#pragma once

#include <vector>

#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

void LoadMessages(const std::vector<Mission::Message>& messages, Model::Catalogue& catalogue);

}  // namespace Legacy
