#pragma once

#include "legacy/catalogue/help/page_store.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

class Catalogue;

/// Describes a field: what it is for, how long it may be, and which values are legal. The components of a
/// composite field get pages of their own, before it.
void WriteFieldPages(const Catalogue& catalogue, const Model::Field& field, PageStore& pages);

}  // namespace Legacy
