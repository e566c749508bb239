#include "legacy/catalogue/files/open_catalogues.h"

#include "legacy/catalogue/files/import.h"
#include "legacy/catalogue/files/root_folder.h"
#include "runtime/log.h"
#include "runtime/platform/folder_watch.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

/// An import that was killed, lost settings and those of another layout need nothing of their own: whoever
/// finds that the settings do not fit renews them, or waits for the import that is just doing so. False when
/// the catalogue has been replaced meanwhile.
bool RenewSettingsIfNeeded(Catalogue& catalogue) try {
    return catalogue.EnsureSettings();
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "No settings for the catalogue in %s: %s", catalogue.Folder().c_str(),
                failure.what());
    return true;
}

}  // namespace

OpenCatalogues& OpenCatalogues::Instance() {
    // Never destroyed: a host may still ask while its static objects end.
    static auto* const instance = new OpenCatalogues;
    return *instance;
}

std::shared_ptr<Catalogue> OpenCatalogues::Get(std::string_view id) {
    const std::string name = FolderNameOf(id);
    const auto known = open_.find(name);
    return known != open_.end() ? known->second : open_[name] = Open(name);
}

std::shared_ptr<Catalogue> OpenCatalogues::Open(const std::string& id) {
    const Path folder = FindCatalogueFolder(id);
    if (folder.empty()) {
        throw CannotOpenCatalogue(CannotOpenCatalogue::kMissing, "ZORO in directory '" +
                                                                     (RootFolder() / id).string() +
                                                                     "' is not available");
    }
    std::shared_ptr<Catalogue> catalogue = Catalogue::Open(folder);
    if (!catalogue) {
        constexpr std::chrono::minutes kPause(1);
        const auto now = std::chrono::steady_clock::now();
        const bool isDue = unreadable_[id] <= now;
        if (isDue) unreadable_[id] = now + kPause;
        if (isDue && ImportAgain(folder)) catalogue = Catalogue::Open(folder);
        if (!catalogue) {
            throw CannotOpenCatalogue(CannotOpenCatalogue::kUnreadable,
                                      isDue ? "Failed to attach to ZORO. ID=" + id + " DIR=" + folder.string()
                                            : std::string());
        }
    }
    unreadable_.erase(id);
    if (catalogue->Root().id != id) {
        throw CannotOpenCatalogue(CannotOpenCatalogue::kOtherId,
                                  "ZORO has changed ID. OLD_ID=" + std::string(catalogue->Root().id) +
                                      " NEW_ID=" + id + " DIR=" + folder.string());
    }
    return RenewSettingsIfNeeded(*catalogue) ? catalogue : Open(id);
}

void OpenCatalogues::Refresh() {
    FolderWatch::Instance().WhenChanged(seenChanges_, [&] {
        for (auto entry = open_.begin(); entry != open_.end();) {
            Catalogue& catalogue = *entry->second;
            const bool hasOtherSettings = catalogue.RefreshSettings();  // first, see Catalogue::Open
            if (catalogue.IsReplaced() || (hasOtherSettings && !RenewSettingsIfNeeded(catalogue))) {
                entry = open_.erase(entry);
            } else {
                ++entry;
            }
        }
    });
}

void OpenCatalogues::Close(std::string_view id) {
    open_.erase(FolderNameOf(id));
}

void OpenCatalogues::CloseAll() {
    open_.clear();
}

}  // namespace Legacy
