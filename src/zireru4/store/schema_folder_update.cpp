#include "zireru4/store/schema_folder_update.h"

#include <algorithm>
#include <exception>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/store/acceptance.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;

/// Of the stores that the walk opens; they outlive it.
ErrorHandler::DefaultErrorHandler errors;

fs::path StoreIn(const fs::path& baselineFolder) {
    return baselineFolder / "schemadata.bin2";
}

/// Asks for a new import. Stores of the first generation have the same name.
fs::path OutdatedStoreIn(const fs::path& baselineFolder) {
    return baselineFolder / "schemadata.bin";
}

bool HasStore(const fs::path& baselineFolder) {
    return fs::exists(StoreIn(baselineFolder)) || fs::exists(OutdatedStoreIn(baselineFolder)) ||
           fs::exists(AcceptedStore(baselineFolder));
}

/// The baseline in a store that this engine can use; null for other versions and damaged files.
const SchemaData* FindBaseline(MappedStore* store) {
    return store && store->DataVersion() == kDataVersion ? store->FindRoot<SchemaData>() : nullptr;
}

/// All files of that extension in a folder and those below it, in the order of their names.
std::vector<fs::path> FilesBelow(const fs::path& folder, const char* extension) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.path().extension() == extension && fs::is_regular_file(entry.status()))
            files.push_back(entry.path());
    }
    std::sort(files.begin(), files.end());
    return files;
}

/// Whatever the version of its store.
bool IsDeleted(const fs::path& baselineFolder, MappedStore* store) {
    const auto* baseline = store ? store->FindRoot<SchemaData>() : nullptr;
    if (!baseline) return fs::exists(DeletionMark(baselineFolder));
    return !baseline->committed && baseline->kind == RecordState::Deleted;
}

bool IsDeleted(const fs::path& baselineFolder) {
    const auto store = MappedStore::Open<SchemaData>(StoreIn(baselineFolder), MappedStore::Access::Read);
    return IsDeleted(baselineFolder, store.get());
}

/// The log names every standard that is there and cannot be used.
bool HasAllDefinitions(const fs::path& baselineFolder) {
    std::vector<fs::path> standards = ListFolders(baselineFolder);
    std::erase_if(standards, [](const fs::path& standard) { return !LacksDefinition(standard); });
    if (standards.empty() || IsDeleted(baselineFolder)) return true;
    for (const fs::path& standard : standards) {
        errors.Error(Here(), "The standard has no definition. Please import it again: " + standard.string());
    }
    return false;
}

/// The mark goes last: who finds it takes up what a killed process has left.
void RemoveBaseline(const fs::path& folder) {
    WriteWholeFile(DeletionMark(folder), "");
    for (const std::string& name : ListFolder(folder)) {
        if (folder / name != DeletionMark(folder)) fs::remove_all(folder / name);
    }
    fs::remove_all(folder);
}

}  // namespace

SchemaFolderUpdate::SchemaFolderUpdate(OpenStores& stores, fs::path schemaFolder, fs::path homeFolder,
                                       SchemaImport import, TemplateRestore restoreTemplate)
    : stores_(stores), schemaFolder_(AbsoluteFolder(schemaFolder)), homeFolder_(std::move(homeFolder)),
      import_(std::move(import)), restoreTemplate_(std::move(restoreTemplate)) {}

bool SchemaFolderUpdate::Run(bool removeLeftovers) {
    if (!fs::exists(schemaFolder_)) return true;
    bool succeeded = true;
    std::exception_ptr failure;
    for (const fs::path& folder : ListFolders(schemaFolder_)) {
        try {
            succeeded &= Update(folder, removeLeftovers);
        } catch (...) {
            if (!failure) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
    return succeeded;
}

bool SchemaFolderUpdate::Update(const fs::path& folder, bool removeLeftovers) {
    if (SchemaManager* listed = FindListed(folder)) {
        listed->Refresh();
        return HasAllDefinitions(folder);
    }

    if (HasStore(folder)) {
        const BaselineUpdate update(StoreIn(folder));  // so that nobody changes what is found
        FinishAcceptance(folder, errors);
        if (HasStore(folder)) OpenOrReimport(folder);
    } else if (removeLeftovers || fs::exists(folder / "schemadata.tmp") ||
               fs::exists(folder / "schemadata.unc2") || fs::exists(DeletionMark(folder))) {
        RemoveBaselineFolderIfUnlocked(folder);
    }
    return !fs::exists(folder) || HasAllDefinitions(folder);
}

void SchemaFolderUpdate::OpenOrReimport(const fs::path& folder) {
    const auto store = MappedStore::Open<SchemaData>(StoreIn(folder), MappedStore::Access::Read);
    if (IsDeleted(folder, store.get())) return RemoveBaselineFolderIfUnlocked(folder);
    if (fs::exists(OutdatedStoreIn(folder))) return Reimport(folder);

    const SchemaData* baseline = FindBaseline(store.get());
    if (!baseline) {
        const std::string version = store ? store->DataVersion() : "";
        errors.Error(Here(), "Reimport of schemas required. Schema version: \"" + version +
                                 "\". Application version: \"" + std::string(kDataVersion) + "\".");
        return Reimport(folder);
    }
    if (!baseline->committed) return;
    const BaselineAlone alone(folder);
    auto listed = std::make_unique<SchemaManager>(errors, StoreIn(folder));
    if (alone) {  // who uses the baseline may still accept an import
        listed->CleanupUncommitted();
        RemoveWorkFolders(folder);
    }
    List(std::move(listed));
}

SchemaManager* SchemaFolderUpdate::FindListed(const fs::path& folder) const {
    const auto store = std::find_if(stores_.begin(), stores_.end(),
                                    [&](const auto& listed) { return listed->BaselineFolder() == folder; });
    return store == stores_.end() ? nullptr : store->get();
}

void SchemaFolderUpdate::List(std::unique_ptr<SchemaManager> store) {
    store->Unlock();
    stores_.push_back(std::move(store));
}

void SchemaFolderUpdate::Reimport(const fs::path& folder) {
    const BaselineAlone alone(folder);
    if (!alone) {
        errors.Fatal(Here(), "A baseline needs an update! Close all other instances and try starting again.");
    }
    if (fs::exists(StoreIn(folder))) ReplaceFile(StoreIn(folder), OutdatedStoreIn(folder));

    std::unique_ptr<SchemaManager> store;
    ImportBackups(folder, store);
    if (store) RestoreTemplates(*store);  // who is killed here starts over
    RemoveWithRetry(OutdatedStoreIn(folder), errors, "Retrying to remove the outdated schema manager file");
    if (store) List(std::move(store));
}

/// Records of another version cannot be read, but the files can. Those of the baseline go before those of the
/// home folder.
void SchemaFolderUpdate::RestoreTemplates(SchemaManager& store) {
    const fs::path own = store.BaselineFolder() / "templates";
    std::vector<fs::path> files = FilesBelow(own, ".fmt");
    for (const fs::path& file : FilesBelow(homeFolder_ / "templates", ".fmt")) {
        if (!fs::exists(own / file.filename())) files.push_back(file);
    }
    if (files.empty() || !restoreTemplate_) return;

    SchemaManager::WriteScope scope(store);
    for (const fs::path& file : files) {
        if (!restoreTemplate_(store, file) || fs::exists(own / file.filename())) continue;
        fs::create_directories(own);
        fs::copy_file(file, own / file.filename());
    }
    scope.Commit();
}

/// A standard whose schemas are damaged or refused has no definition afterwards. Its schemas stay.
void SchemaFolderUpdate::ImportBackups(const fs::path& baselineFolder,
                                       std::unique_ptr<SchemaManager>& store) {
    RemoveStages(baselineFolder, errors);
    for (const fs::path& file : FilesBelow(baselineFolder, ".json")) fs::remove(file);  // go with templates
    const std::vector<fs::path> folders = FoldersInImportOrder(baselineFolder);
    for (const fs::path& folder : folders) {
        fs::remove(folder / "standard.bin2");
        fs::remove(folder / "standard.bin");
    }
    for (const fs::path& folder : folders) {
        if (UnpackSchemas(folder, errors) != KeptSchemas::Unpacked) continue;
        const fs::path backup = folder / "backup";
        errors.Error(Here(), "Reimporting schema from backup: " + backup.string());
        try {
            if (import_(store, backup)) store->Commit();
        } catch (const std::exception& failure) {  // the other standards can be used
            errors.Error(Here(), "Cannot import again " + backup.string() + ": " + failure.what());
        }
    }
}

bool IsDataUpdateNeeded(const fs::path& schemaFolder) {
    if (!fs::exists(schemaFolder)) return false;
    const std::vector<fs::path> folders = ListFolders(schemaFolder);
    return std::any_of(folders.begin(), folders.end(), [](const fs::path& folder) {
        if (!HasStore(folder) || IsDeleted(folder)) return false;
        const auto store = MappedStore::Open<SchemaData>(StoreIn(folder), MappedStore::Access::Read);
        return fs::exists(OutdatedStoreIn(folder)) || !FindBaseline(store.get());
    });
}

std::vector<fs::path> FindClosedBaselines(const fs::path& schemaFolder, const OpenStores& open) {
    if (!fs::exists(schemaFolder)) return {};
    std::vector<fs::path> closed = ListFolders(schemaFolder);
    std::erase_if(closed, [&](const fs::path& folder) {
        const bool isOpen = std::ranges::any_of(
            open, [&](const auto& baseline) { return baseline->BaselineFolder() == folder; });
        if (isOpen || !fs::exists(BaselineLock::FileOf(folder))) return true;
        try {
            return IsDeleted(folder) || !(HasStore(folder) || KeepsSchemas(folder));
        } catch (const std::exception&) {  // nobody may look into it
            return false;
        }
    });
    return closed;
}

void RemoveBaselineFolderIfUnlocked(const fs::path& baselineFolder) {
    if (!fs::exists(BaselineLock::FileOf(baselineFolder))) return;  // somebody else's folder
    const BaselineAlone alone(baselineFolder);
    if (!alone || !fs::exists(baselineFolder)) return;
    FinishAcceptance(baselineFolder, errors);
    if (!IsDeleted(baselineFolder)) {
        const bool isOld = fs::exists(OutdatedStoreIn(baselineFolder));
        const auto store = MappedStore::Open<SchemaData>(StoreIn(baselineFolder), MappedStore::Access::Read);
        const auto* baseline = store ? store->FindRoot<SchemaData>() : nullptr;
        if (isOld || (baseline && baseline->committed)) return;
        if (!baseline && (HasStore(baselineFolder) || KeepsSchemas(baselineFolder))) {
            return RemoveStages(baselineFolder, errors);
        }
    }
    RemoveBaseline(baselineFolder);
}

}  // namespace Zireru4
