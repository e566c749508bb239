#pragma once

#include <memory>

#include <dunex/results.h>

#include "api/plain/ownership.h"

// Lists of messages, catalogues and templates as plain records and back, in the same order.

namespace Dunex::Engine {

std::unique_ptr<MessageIdList> MakeMessageIdList(const MSG_ID_LIST_T* records);
Owned<MSG_ID_LIST_T> CreateMsgIdList(const MessageIdList* messages);

std::unique_ptr<MtfTemplateList> MakeMtfTemplateList(const MTF_TEMPLATE_LIST_T* records);

/// Appends the catalogues of the records.
void MakeMtfMfmLmcLists(const MTF_MFM_ZORO_LIST_T* records, CatalogueList& catalogues);
Owned<MTF_MFM_ZORO_LIST_T> CreateMtfMfmZoroList(const CatalogueList& catalogues);

}  // namespace Dunex::Engine
