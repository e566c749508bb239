#include "zireru4/store/schema_folder_update.h"

#include <algorithm>
#include <exception>
#include <set>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/store/definition/standard.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;

/// The folders that may hold a baseline. One that this account may not enter is somebody else's, such as the
/// "lost+found" of a disk, unless it has a lock file.
std::vector<fs::path> ListBaselineFolders(const fs::path& schemaFolder) {
    std::vector<fs::path> folders = ListFolders(schemaFolder);
    std::erase_if(folders, [](const fs::path& folder) {
        const bool isOfOthers = !MayReadIn(folder) && !fs::exists(LockFileOf(folder));
        if (isOfOthers) ReportError(Here(), "Passes over a folder that is no standard: " + folder.string());
        return isOfOthers;
    });
    return folders;
}

/// What a folder holds.
enum class Content {
    NoBaseline,
    DeletedBaseline,     ///< or one that was never accepted
    IncompleteBaseline,  ///< a copy of the site may be arriving, file by file
    Copy,                ///< such as "huts_1.0_RARUVUZO (copy)": what was there before an import
    UnreadableBaseline,  ///< damaged or of another engine: made anew out of what imports have kept
    Baseline
};

/// The folder with the name that imports give counts; when it is missing, the first copy does.
bool IsCopy(const SchemaData& baseline, const fs::path& folder, const OpenStores& open) {
    const std::string name = MakeStandardKey(baseline);
    const auto isOfSame = [&](const auto& store) {
        return store->BaselineFolder() != folder && store->Root().state != RecordState::Deleted &&
               store->IsOfSameStandard(baseline);
    };
    return folder.filename() != name &&
           (fs::exists(AcceptedStore(folder.parent_path() / name)) || std::ranges::any_of(open, isOfSame));
}

Content ContentOf(const fs::path& folder, const OpenStores& open = {}) {
    if (!fs::exists(AcceptedStore(folder)) && !fs::exists(folder / kImportOrderFile)) {
        if (!fs::exists(LockFileOf(folder))) return Content::NoBaseline;
        // Imports that were killed or given up leave a store, and one that ends just now brings one. Whoever
        // begins or removes a baseline just now has a store before there is anything else, and longer: so
        // look at the rest both before and after.
        const auto isUsed = [&] { return HoldsImports(folder) || fs::exists(folder / "templates"); };
        const bool wasUsed = isUsed();
        const fs::path stores[] = {RunningStore(folder), WaitingStore(folder), AcceptedStore(folder)};
        if (std::ranges::any_of(stores, [](const fs::path& file) { return fs::exists(file); }))
            return Content::DeletedBaseline;
        return wasUsed && isUsed() ? Content::IncompleteBaseline : Content::NoBaseline;
    }
    const auto store = MappedStore::Open<SchemaData>(AcceptedStore(folder), MappedStore::Access::Read);
    const auto* const baseline = store ? store->FindRoot<SchemaData>() : nullptr;
    const bool isDeleted = baseline ? !baseline->isAccepted && baseline->state == RecordState::Deleted
                                    : IsImportOrderEmpty(folder);
    if (isDeleted) return Content::DeletedBaseline;
    if (baseline && IsCopy(*baseline, folder, open)) return Content::Copy;
    return baseline && store->DataVersion() == kDataVersion ? Content::Baseline : Content::UnreadableBaseline;
}

/// One that nobody may look into holds one, too.
bool HoldsBaseline(const fs::path& folder, const OpenStores& open) try {
    const Content content = ContentOf(folder, open);
    return content != Content::NoBaseline && content != Content::DeletedBaseline && content != Content::Copy;
} catch (const std::exception&) {
    return true;
}

/// The folders of schema sets that were refused or are missing, and whose messages no later import has. Older
/// ones judge them.
std::vector<fs::path> MissingDefinitions(const SchemaData& baseline, const fs::path& folder) {
    std::vector<fs::path> missing;
    for (auto import = baseline.imports.begin(); import != baseline.imports.end(); ++import) {
        const auto isDefinedLater = [&](const Text& message) {
            return std::any_of(import + 1, baseline.imports.end(),
                               [&](const ImportData& later) { return later.Defines(message); });
        };
        const fs::path importFolder = folder / std::string(import->folder);
        boost::system::error_code isUnknown;
        const bool isMissing = fs::status(importFolder, isUnknown).type() == fs::file_not_found;
        if (!import->isRefused && !isMissing) continue;
        const bool isKnown = !import->messages.empty();
        if (!isKnown || !std::ranges::all_of(import->messages, isDefinedLater))
            missing.push_back(importFolder);
    }
    return missing;
}

/// The log names those that are missing.
bool HasAllDefinitions(SchemaManager& store) {
    std::vector<fs::path> missing, before;
    do {
        before = std::exchange(missing, MissingDefinitions(store.Root(), store.BaselineFolder()));
    } while (missing != before && store.Refresh());  // somebody may have replaced them just now
    for (const fs::path& import : missing)
        ReportError(Here(), "The standard has no definition. Please import it again: " + import.string());
    return missing.empty();
}

/// What is there stays as it is.
void ReportMissingFiles(const fs::path& folder) {
    ReportError(Here(),
                "Files of a standard are missing. Bring them back, or import it again: " + folder.string());
}

/// Removes what nobody has accepted. Imports that no list names may also come before it, with a copy of the
/// site: without the store of a killed import they stay until the next acceptance.
void Tidy(const std::set<std::string>& imports, const fs::path& folder) try {
    const bool isLeftOver = fs::exists(RunningStore(folder)) || fs::exists(WaitingStore(folder));
    if (isLeftOver) RemoveImportsExcept(imports, folder);
    RemoveStages(folder, imports);
} catch (const std::exception& failure) {
    ReportError(Here(), "Cannot tidy up " + folder.string() + ": " + failure.what());
}

/// The text goes last: who finds it empty takes up what a killed process has left.
void RemoveBaseline(const fs::path& folder) {
    WriteWholeFile(folder / kImportOrderFile, "");
    for (const std::string& name : ListFolder(folder)) {
        if (name != kImportOrderFile) fs::remove_all(folder / name);
    }
    fs::remove_all(folder);
}

}  // namespace

SchemaFolderUpdate::SchemaFolderUpdate(OpenStores& stores, const fs::path& schemaFolder, Reimport reimport)
    : stores_(stores), schemaFolder_(AbsoluteFolder(schemaFolder)), reimport_(std::move(reimport)) {}

bool SchemaFolderUpdate::Run(bool removeLeftovers) {
    if (!fs::exists(schemaFolder_)) return true;
    bool succeeded = true;
    std::exception_ptr failure;
    for (const fs::path& folder : ListBaselineFolders(schemaFolder_)) {
        try {
            succeeded &= Update(folder, removeLeftovers);
        } catch (...) {  // which says nothing about a baseline that somebody has just removed
            if (!failure && HoldsBaseline(folder, stores_)) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
    return succeeded;
}

bool SchemaFolderUpdate::Update(const fs::path& folder, bool removeLeftovers) {
    const auto listed = std::ranges::find(stores_, folder, &SchemaManager::BaselineFolder);
    if (listed != stores_.end()) {
        (*listed)->Refresh();
        UpdateImportOrder(folder);
        SchemaManager* const accepted = (*listed)->Accepted();
        return !accepted || HasAllDefinitions(*accepted);
    }
    Content content = ContentOf(folder, stores_);
    if (content == Content::UnreadableBaseline) {
        if (!MakeAnew(folder)) return false;
        content = ContentOf(folder, stores_);
    }
    if (content == Content::Copy) {
        ReportError(Here(), "Passes over a copy of a standard: " + folder.string());
        return true;
    }
    if (content == Content::IncompleteBaseline) {
        ReportMissingFiles(folder);
        return false;
    }
    if (content == Content::NoBaseline && !removeLeftovers) return true;
    UpdateImportOrder(folder);
    if (content == Content::NoBaseline || content == Content::DeletedBaseline) {
        RemoveBaselineFolderIfUnlocked(folder);
        return true;
    }

    const BaselineRight alone = RightToBeAlone(folder);
    auto store = std::make_unique<SchemaManager>(AcceptedStore(folder));
    if (!fs::exists(store->Path())) return true;  // somebody has just removed it; from now on nobody can
    store->Refresh();
    // Who uses the baseline may still accept an import.
    if (alone) Tidy(FoldersOf(store->Root().imports), folder);
    const bool hasAll = HasAllDefinitions(*store);
    const SchemaData& baseline = store->Root();
    const bool isKnown = !baseline.zoroId.empty();  // else all its schemas were refused
    if (baseline.isAccepted && isKnown) PutInPlace(std::move(store), stores_);
    return hasAll;
}

bool SchemaFolderUpdate::MakeAnew(const fs::path& folder) {
    const fs::path file = AcceptedStore(folder);
    const BaselineRight alone = RightToBeAlone(folder, kBaselinePatience);
    if (OpenStore<SchemaData>(file)) return true;  // another process has just done it
    const bool isMissing = !fs::exists(file);
    const auto outdated = MappedStore::Open<SchemaData>(file, MappedStore::Access::Read);
    ReportError(Here(), "Reimport of schemas required. Schema version: \"" +
                            (outdated ? outdated->DataVersion() : "") + "\". Application version: \"" +
                            std::string(kDataVersion) + "\".");
    if (!MayChange(folder)) {
        ReportAndThrow(Here(),
                       "A baseline needs an update, which this account may not make: " + folder.string());
    }
    if (!alone) {
        ReportAndThrow(Here(),
                       "A baseline needs an update! Close all other instances and try starting again.");
    }

    const std::vector<ListedImport> imports = ReadImportOrder(folder);
    Tidy(FoldersOf(imports), folder);  // a killed attempt may have left no room for the next one
    BaselineImport import(folder, nullptr);
    reimport_(import, imports);
    const bool hasAll = std::ranges::none_of(import.Root().imports, &ImportData::isRefused);
    if (isMissing && !hasAll) {
        ReportMissingFiles(folder);
        return false;
    }
    const auto* const before = outdated ? outdated->FindRoot<SchemaData>() : nullptr;
    const auto takeMarks = [&](SchemaData& baseline) {
        if (before) baseline.TakeMarksFrom(*before);
    };
    import.Accept(takeMarks);
    const fs::path templates = folder / "templates";
    if (isMissing || !fs::exists(templates)) return true;
    for (const fs::path name : ListFolder(templates)) {  // belong to the records that were replaced
        if (name.extension() == ".json") fs::remove(templates / name);
    }
    return true;
}

std::vector<fs::path> FindOutdatedDefinitions(const SchemaData& baseline, const fs::path& folder) {
    std::vector<fs::path> outdated;
    for (const ImportData& import : baseline.imports) {
        const fs::path importFolder = folder / std::string(import.folder);
        if (!import.isRefused &&
            MappedStore::IsOfOtherLayout<Definition::Standard>(DefinitionStore(importFolder)))
            outdated.push_back(importFolder);
    }
    return outdated;
}

bool IsDataUpdateNeeded(const fs::path& schemaFolder) {
    const auto needsUpdate = [](const fs::path& folder) {
        const Content content = ContentOf(folder);
        if (content != Content::Baseline) return content == Content::UnreadableBaseline;
        const auto store = OpenStore<SchemaData>(AcceptedStore(folder));
        return store && !FindOutdatedDefinitions(*store->FindRoot<SchemaData>(), folder).empty();
    };
    return fs::exists(schemaFolder) && std::ranges::any_of(ListBaselineFolders(schemaFolder), needsUpdate);
}

std::vector<fs::path> FindClosedBaselines(const fs::path& schemaFolder, const OpenStores& open) {
    if (!fs::exists(schemaFolder)) return {};
    std::vector<fs::path> closed = ListBaselineFolders(schemaFolder);
    std::erase_if(closed, [&](const fs::path& folder) {
        const bool isOpen = std::ranges::find(open, folder, &SchemaManager::BaselineFolder) != open.end();
        return isOpen || !HoldsBaseline(folder, open);
    });
    return closed;
}

void RemoveBaselineFolderIfUnlocked(const fs::path& folder) {
    if (!fs::exists(LockFileOf(folder))) return;  // somebody else's folder
    const BaselineRight alone = RightToBeAlone(folder);
    if (!alone || !fs::exists(folder)) return;
    try {
        const Content content = ContentOf(folder);
        if (content == Content::NoBaseline || content == Content::DeletedBaseline) RemoveBaseline(folder);
    } catch (const std::exception& failure) {  // such as on a network drive what a reader has open
        ReportError(Here(), "Cannot remove all of " + folder.string() + ": " + failure.what());
    }
}

}  // namespace Zireru4
