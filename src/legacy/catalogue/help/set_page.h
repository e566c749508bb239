#pragma once

#include "legacy/catalogue/help/page_store.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

/// Describes a set and lists its fields. Those that repeat have a list of their own, on a page of their own.
void WriteSetPage(const Model::Set& set, PageStore& pages);
void WriteRepetitionPage(const Model::Set& set, PageStore& pages);

}  // namespace Legacy
