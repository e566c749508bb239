#pragma once

#include <memory>

#include <dunex/results.h>

#include "api/plain/ownership.h"
#include "zireru4/store/schema_manager.h"

// What schema data stores list, as hosts get it.

namespace Zireru4 {

Owned<MTF_MESSAGE_LIST_T> CreateMtfMessageList(SchemaManager& store);

/// Adds the baselines and their messages; those that the list has already are brought up to date.
void FillMtfMfmLmcLists(const OpenStores& stores, Dunex::Engine::CatalogueList& catalogues);

std::unique_ptr<Dunex::Engine::MtfTemplateList> CreateMtfTemplateListEntry(const SchemaData& baseline,
                                                                           const MessageData& message,
                                                                           const TemplateData& record);

}  // namespace Zireru4
