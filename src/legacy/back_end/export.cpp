#include <algorithm>
#include <memory>

#include <boost/filesystem/operations.hpp>
#include <boost/interprocess/exceptions.hpp>

#include "api/back_end/message_selection.h"
#include "legacy/back_end/legacy_back_end.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/files/import_lock.h"
#include "legacy/catalogue/files/root_folder.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"

// Hands out the mission files that imports have kept, for another installation.

namespace Dunex::Engine {

namespace {

/// How many messages of the catalogue a host has selected, of those that it sees in lists of templates.
int CountSelected(const Legacy::Catalogue& catalogue, const BackEnd::Texts& items) {
    int selected = 0;
    for (const auto& message : catalogue.Root().messages.all) {
        const Legacy::Model::MessageSettings& settings = catalogue.SettingsOf(*message);
        if (!settings.Is(RecordState::SetAside) && !Legacy::Model::IsValidNow(settings)) continue;
        if (IsSelected(items, catalogue.Root().id, message->id, message->className)) ++selected;
    }
    return selected;
}

/// Whether the host wants messages of a catalogue that cannot be opened.
bool MaySelect(const BackEnd::Texts& items, const std::string& id) {
    return items.empty() ||
           std::ranges::any_of(items, [&](const std::string& item) { return item.starts_with(id + ":"); });
}

/// An import would replace mission files under our hands. Who has no right to keep it away takes the risk.
std::unique_ptr<Legacy::ImportLock> KeepImportsAway() try {
    return std::make_unique<Legacy::ImportLock>();
} catch (const boost::interprocess::interprocess_exception& failure) {
    Log_WriteAt(Here(), "%s", failure.what());
    return nullptr;
}

/// False when there is none.
bool CopyMissionFile(const BackEnd::Path& source, const BackEnd::Path& target) {
    const auto lock = KeepImportsAway();
    const std::vector<std::string> names = ListFolder(source);
    if (names.empty()) return false;
    create_directories(target);
    for (const std::string& name : names) {
        if (!is_regular_file(source / name)) continue;
        CopyNew(source / name, target / name);
        MakeWritable(target / name);
    }
    return true;
}

}  // namespace

/// Answers the catalogues that cannot be read, and those whose mission files are missing.
BackEnd::Texts LegacyBackEnd::ExportToFolder(const Path& folder, const Texts& items,
                                             Texts& exportedCatalogues, MtfProgress* progress,
                                             bool& proceed) {
    Texts missing;
    for (const auto& [id, state] : Legacy::ListCatalogues()) {
        if (state != Legacy::CatalogueState::Available) continue;
        int selected = 0;
        Path missionFile;
        const int status =
            Legacy::WithCatalogue("ExportToFolder", id, [&](const Legacy::Catalogue& catalogue) {
                selected = CountSelected(catalogue, items);
                missionFile = catalogue.Folder() / "backup";
                return 0;
            });
        if (status != 0 && MaySelect(items, id)) missing.push_back(id);
        if (selected == 0) continue;

        exportedCatalogues.push_back(id);
        if (!CopyMissionFile(missionFile, folder / "mission_files" / id)) missing.push_back(id);
        for (; progress && selected > 0; --selected) {
            if (!(proceed = progress->Report(5, nullptr))) return {};
        }
    }
    return missing;
}

}  // namespace Dunex::Engine
