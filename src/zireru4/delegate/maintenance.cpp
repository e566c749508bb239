/*
 * Opens the stores of the schema folder on demand; the other upkeep operations go straight to
 * EmptyDelegate.
 */
#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

void Zireru4Delegate::OpenStoresIfNone() {
    // Does nothing once a store is open or while no folder is set, so callers may repeat it
    // freely.
    if (schemaManagers_.empty() && !schemaFolder_.empty()) FolderUpdate(nullptr).Run(false);
}

Zireru4::SchemaFolderUpdate Zireru4Delegate::FolderUpdate(MtfProgress*) {
    // The update works on this delegate's own store list, and its callback answers false to
    // whatever it is asked.
    return {schemaManagers_, schemaFolder_, homeFolder_, [](auto&, auto&) { return false; }};
}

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
