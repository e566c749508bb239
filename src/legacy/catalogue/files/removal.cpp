#include "legacy/catalogue/files/removal.h"

#include <string>

#include "legacy/catalogue/files/import_lock.h"
#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/root_folder.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

int RemoveCatalogue(std::string_view id) try {
    const std::string name = FolderNameOf(id);
    // Questions are answered by the beginning of a longer id. That is not enough to remove a catalogue.
    if (name != id || !IsCatalogueId(name)) throw ZOLT::Exception(Here(), "no catalogue has such an id");
    ImportLock imports;
    const RootLock changes(RootLock::For::Changes);
    imports.Remove(OwnFolderOf(name));
    OpenCatalogues::Instance().Close(name);
    RemoveHelpFile(name);
    return 0;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Cannot remove the catalogue %s: %s", std::string(id).c_str(), failure.what());
    return -1;
}

bool RemoveDeletedCatalogues() {
    bool areRemoved = true;
    for (const auto& [id, state] : ListCatalogues()) {
        if (state == CatalogueState::Deleted && RemoveCatalogue(id) != 0) areRemoved = false;
    }
    return areRemoved;
}

}  // namespace Legacy
