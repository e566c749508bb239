#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::GetAllZoroList(CatalogueList& catalogues) {
    return EmptyDelegate::GetAllZoroList(catalogues);
}

int Zireru4Delegate::GetMtfList(const std::string& catalogueId, MTF_MESSAGE_LIST_T*& messages) {
    return EmptyDelegate::GetMtfList(catalogueId, messages);
}

int Zireru4Delegate::GetMtfTemplateList(char kind, const MessageIdList* filter, int flags,
                                        MtfTemplateList*& entries) {
    return EmptyDelegate::GetMtfTemplateList(kind, filter, flags, entries);
}

}  // namespace Dunex::Engine
