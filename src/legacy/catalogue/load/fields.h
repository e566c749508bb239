#pragma once

#include <cstdint>
#include <unordered_set>
#include <vector>

#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

/// The numbers of fields that hold free text.
using FreeTextFields = std::unordered_set<std::int32_t>;

/// Loads codes, fields and formats, and links them.
FreeTextFields LoadFields(const Mission::File& file, Model::Catalogue& catalogue);

void LoadEncodings(const std::vector<Mission::FieldEncoding>& encodings, Model::Catalogue& catalogue);

}  // namespace Legacy
