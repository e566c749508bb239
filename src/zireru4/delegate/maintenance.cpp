#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::UpdateSchemas(MtfProgress* progress, bool& failed) {
    return EmptyDelegate::UpdateSchemas(progress, failed);
}

int Zireru4Delegate::SaveAllZoroList(const CatalogueList& catalogues) {
    return EmptyDelegate::SaveAllZoroList(catalogues);
}

int Zireru4Delegate::DeleteZoro(const std::string& catalogueId) {
    return EmptyDelegate::DeleteZoro(catalogueId);
}

int Zireru4Delegate::DataUpdateNeeded(bool& needed) {
    return EmptyDelegate::DataUpdateNeeded(needed);
}

}  // namespace Dunex::Engine
