#include "zireru4/store/schema_folder_update.h"

#include <algorithm>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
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
    return fs::exists(StoreIn(baselineFolder)) || fs::exists(OutdatedStoreIn(baselineFolder));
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

/// Puts the four schema files into a backup folder as plain files; false when it has none that can be read.
bool UnpackBackup(const fs::path& backup) {
    if (!fs::exists(backup)) return false;
    for (const fs::path& old : ListFolders(backup)) {  // where earlier engines kept them
        if (!fs::exists(old / "messages.xsd")) continue;
        for (const char* file : kSchemaFiles) {
            if (!fs::exists(old / file)) continue;
            fs::rename(old / file, backup / file);
            MakeWritable(backup / file);
        }
        boost::system::error_code hasOtherFiles;
        fs::remove(old, hasOtherFiles);
    }
    if (fs::exists(backup / "messages.xsd.gz")) {
        for (const std::string file : kSchemaFiles) {
            // Every start would fail on it, and the other standards with it.
            if (IsSoundGzipFile(backup / (file + ".gz"))) continue;
            errors.Error(Here(), "Cannot import again without " + (backup / (file + ".gz")).string());
            return false;
        }
        for (const std::string file : kSchemaFiles) GunzipFile(backup / (file + ".gz"), backup / file);
    }
    return fs::exists(backup / "messages.xsd");
}

}  // namespace

SchemaFolderUpdate::SchemaFolderUpdate(OpenStores& stores, fs::path schemaFolder, fs::path homeFolder,
                                       SchemaImport import)
    : stores_(stores), schemaFolder_(AbsoluteFolder(schemaFolder)), homeFolder_(std::move(homeFolder)),
      import_(std::move(import)) {}

bool SchemaFolderUpdate::Run(bool removeLeftovers) {
    if (!fs::exists(schemaFolder_)) return true;
    const std::vector<fs::path> folders = ListFolders(schemaFolder_);
    return std::all_of(folders.begin(), folders.end(),
                       [&](const fs::path& folder) { return Update(folder, removeLeftovers); });
}

bool SchemaFolderUpdate::Update(const fs::path& folder, bool removeLeftovers) {
    if (SchemaManager* listed = FindListed(folder)) {
        listed->Refresh();
        return true;
    }

    if (HasStore(folder)) {
        const BaselineUpdate update(StoreIn(folder));  // so that nobody changes what is found
        if (HasStore(folder)) return OpenOrReimport(folder);
    }
    if (removeLeftovers || fs::exists(folder / "schemadata.unc2")) RemoveBaselineFolderIfUnlocked(folder);
    return true;
}

bool SchemaFolderUpdate::OpenOrReimport(const fs::path& folder) {
    if (fs::exists(OutdatedStoreIn(folder))) return Reimport(folder);

    const auto store = MappedStore::Open<SchemaData>(StoreIn(folder), MappedStore::Access::Read);
    const SchemaData* baseline = FindBaseline(store.get());
    if (!baseline) {
        const std::string version = store ? store->DataVersion() : "";
        errors.Error(Here(), "Reimport of schemas required. Schema version: \"" + version +
                                 "\". Application version: \"" + std::string(kDataVersion) + "\".");
        return Reimport(folder);
    }
    if (baseline->committed) {
        const BaselineAlone alone(folder);
        auto listed = std::make_unique<SchemaManager>(errors, StoreIn(folder));
        if (alone) {  // who uses the baseline may still accept an import
            listed->CleanupUncommitted();
            RemoveWorkFolders(folder);
        }
        List(std::move(listed));
    } else if (baseline->kind == RecordState::Deleted) {
        RemoveBaselineFolderIfUnlocked(folder);
    }
    return true;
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

bool SchemaFolderUpdate::Reimport(const fs::path& folder) {
    const BaselineAlone alone(folder);
    if (!alone) {
        errors.Fatal(Here(), "A baseline needs an update! Close all other instances and try starting again.");
    }
    if (fs::exists(StoreIn(folder))) ReplaceFile(StoreIn(folder), OutdatedStoreIn(folder));

    std::unique_ptr<SchemaManager> store;
    const bool imported = ImportBackups(folder, store);
    RemoveWithRetry(OutdatedStoreIn(folder), errors, "Retrying to remove the outdated schema manager file");
    if (!imported) return false;

    for (const fs::path& owner : {homeFolder_, folder}) {
        for (const fs::path& file : FilesBelow(owner / "templates", ".fmt")) {
            const bool isNew = std::count(templateFiles_.begin(), templateFiles_.end(), file) == 0;
            if (isNew) templateFiles_.push_back(file);
        }
    }
    if (store) List(std::move(store));
    return true;
}

bool SchemaFolderUpdate::ImportBackups(const fs::path& baselineFolder,
                                       std::unique_ptr<SchemaManager>& store) {
    RemoveStages(baselineFolder, errors);
    for (const fs::path& file : FilesBelow(baselineFolder, ".json")) fs::remove(file);  // go with templates
    for (const fs::path& folder : ListFolders(baselineFolder)) {
        fs::remove(folder / "standard.bin2");
        fs::remove(folder / "standard.bin");
        const fs::path backup = folder / "backup";
        if (!UnpackBackup(backup)) continue;
        errors.Error(Here(), "Reimporting schema from backup: " + backup.string());
        if (!import_(store, backup)) return false;
        store->Commit();
    }
    return true;
}

bool IsDataUpdateNeeded(const fs::path& schemaFolder) {
    if (!fs::exists(schemaFolder)) return false;
    const std::vector<fs::path> folders = ListFolders(schemaFolder);
    return std::any_of(folders.begin(), folders.end(), [](const fs::path& folder) {
        if (!HasStore(folder)) return false;
        const auto store = MappedStore::Open<SchemaData>(StoreIn(folder), MappedStore::Access::Read);
        return fs::exists(OutdatedStoreIn(folder)) || !FindBaseline(store.get());
    });
}

void RemoveBaselineFolderIfUnlocked(const fs::path& baselineFolder) {
    if (!fs::exists(BaselineLock::FileOf(baselineFolder))) return;  // somebody else's folder
    const BaselineAlone alone(baselineFolder);
    if (!alone || fs::exists(OutdatedStoreIn(baselineFolder))) return;

    if (fs::exists(StoreIn(baselineFolder))) {
        const auto store = MappedStore::Open<SchemaData>(StoreIn(baselineFolder), MappedStore::Access::Read);
        const auto* baseline = store ? store->FindRoot<SchemaData>() : nullptr;
        if (!baseline || (baseline->committed && baseline->kind != RecordState::Deleted)) return;
    }
    fs::remove_all(baselineFolder);
}

}  // namespace Zireru4
