#pragma once

#include <vector>

#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

// What classes and messages have in common.
namespace Legacy {

/// Adds a row and links its set. Repetition is for the caller: classes and messages understand it
/// differently.
Model::Row& AddRow(const Mission::Row& source, const Model::Catalogue& catalogue,
                   Store::List<Model::Row>& rows);

void LoadDefaults(const std::vector<Mission::Default>& source, Store::List<Model::Default>& defaults);

}  // namespace Legacy
