#pragma once

#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

/// Fills an empty catalogue from a mission file. Throws MissionFileError when the file contradicts itself;
/// what is in the catalogue then is of no use.
void Load(const Mission::File& file, Model::Catalogue& catalogue);

}  // namespace Legacy
