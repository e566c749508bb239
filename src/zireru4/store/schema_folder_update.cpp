#include "zireru4/store/schema_folder_update.h"

#include <algorithm>
#include <exception>
#include <set>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;

/// A store, or what tells what was in it.
bool IsBaseline(const fs::path& folder) {
    return fs::exists(AcceptedStore(folder)) || fs::exists(folder / kImportOrderFile);
}

bool IsDeleted(const fs::path& folder, MappedStore* store) {
    if (!store) return IsImportOrderEmpty(folder);
    const auto* const baseline = store->FindRoot<SchemaData>();
    return !baseline->committed && baseline->kind == RecordState::Deleted;
}

bool NeedsUpdate(const fs::path& folder) {
    const auto store = IsBaseline(folder) ? OpenBaselineStore(AcceptedStore(folder)) : nullptr;
    return IsBaseline(folder) && !store && !IsDeleted(folder, nullptr);
}

/// The log names every schema set that was refused and whose messages no later import has. Older ones judge
/// them.
bool HasAllDefinitions(const SchemaData& baseline, const fs::path& folder) {
    bool hasAll = true;
    for (auto import = baseline.imports.begin(); import != baseline.imports.end(); ++import) {
        const auto isDefinedLater = [&](const Text& message) {
            return std::any_of(import + 1, baseline.imports.end(),
                               [&](const ImportData& later) { return later.Defines(message); });
        };
        const bool isKnown = !import->messages.empty();
        if (!import->isRefused || (isKnown && std::ranges::all_of(import->messages, isDefinedLater)))
            continue;
        ReportError(Here(), "The standard has no definition. Please import it again: " +
                                (folder / std::string(import->folder)).string());
        hasAll = false;
    }
    return hasAll;
}

/// Who was killed behind an acceptance has left the text of the one before.
void MendImportOrder(const SchemaData& baseline, const fs::path& folder) try {
    if (IsImportOrderOf(baseline, folder)) return;
    const BaselineUpdate update(folder);  // nobody accepts something just now
    const auto store = OpenBaselineStore(AcceptedStore(folder));
    if (store) UpdateImportOrder(*store->FindRoot<SchemaData>(), folder);
} catch (const std::exception& failure) {  // an account that may not do so can work, too
    ReportError(Here(), failure.what());
}

/// Removes what nobody has accepted or what was replaced.
void Tidy(const std::set<std::string>& imports, const fs::path& folder) try {
    RemoveStages(folder);
    RemoveImportsExcept(imports, folder);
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

SchemaFolderUpdate::SchemaFolderUpdate(OpenStores& stores, const fs::path& schemaFolder, KeptImport import,
                                       TemplateRestore restoreTemplates)
    : stores_(stores), schemaFolder_(AbsoluteFolder(schemaFolder)), import_(std::move(import)),
      restoreTemplates_(std::move(restoreTemplates)) {}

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
    if (SchemaManager* const listed = FindListed(folder)) {
        listed->Refresh();
        SchemaManager* const accepted = listed->Accepted();
        if (accepted) MendImportOrder(accepted->Root(), folder);
        return !accepted || HasAllDefinitions(accepted->Root(), folder);
    }
    if (IsBaseline(folder)) return OpenOrReimport(folder);
    if (removeLeftovers || HoldsImports(folder)) RemoveBaselineFolderIfUnlocked(folder);
    return true;
}

bool SchemaFolderUpdate::OpenOrReimport(const fs::path& folder) {
    const auto found = OpenBaselineStore(AcceptedStore(folder));
    if (found) MendImportOrder(*found->FindRoot<SchemaData>(), folder);
    if (IsDeleted(folder, found.get())) {
        RemoveBaselineFolderIfUnlocked(folder);
        return true;
    }
    if (!found) Reimport(folder);

    const BaselineAlone alone(folder);
    auto store = std::make_unique<SchemaManager>(AcceptedStore(folder));
    const SchemaData& baseline = store->Root();
    if (alone) Tidy(FoldersOf(baseline), folder);  // who uses the baseline may still accept an import
    const bool hasAll = HasAllDefinitions(baseline, folder);
    const bool isKnown = !baseline.zoroId.empty();  // else all its schemas were refused
    if (baseline.committed && isKnown) stores_.push_back(std::move(store));
    return hasAll;
}

SchemaManager* SchemaFolderUpdate::FindListed(const fs::path& folder) const {
    const auto store = std::find_if(stores_.begin(), stores_.end(),
                                    [&](const auto& listed) { return listed->BaselineFolder() == folder; });
    return store == stores_.end() ? nullptr : store->get();
}

void SchemaFolderUpdate::Reimport(const fs::path& folder) {
    const fs::path file = AcceptedStore(folder);
    const BaselineAlone alone(folder, std::chrono::seconds(5));
    if (OpenBaselineStore(file)) return;  // another process has just done it
    const auto outdated = MappedStore::Open<SchemaData>(file, MappedStore::Access::Read);
    ReportError(Here(), "Reimport of schemas required. Schema version: \"" +
                            (outdated ? outdated->DataVersion() : "") + "\". Application version: \"" +
                            std::string(kDataVersion) + "\".");
    if (!alone) {
        ReportAndThrow(Here(),
                       "A baseline needs an update! Close all other instances and try starting again.");
    }

    const std::vector<ListedImport> imports = ReadImportOrder(folder);
    std::set<std::string> folders;
    for (const ListedImport& kept : imports) folders.insert(kept.folder);
    Tidy(folders, folder);  // a killed attempt may have left no room for the next one
    BaselineImport import(folder, nullptr);
    for (const ListedImport& kept : imports) {
        if (!import_(import, kept)) import.AddRefused(kept);
    }
    restoreTemplates_(import);
    import.Accept();
    const fs::path templates = folder / "templates";
    if (!fs::exists(templates)) return;
    for (const fs::path name : ListFolder(templates)) {  // belong to the records that were replaced
        if (name.extension() == ".json") fs::remove(templates / name);
    }
}

bool IsDataUpdateNeeded(const fs::path& schemaFolder) {
    return fs::exists(schemaFolder) && std::ranges::any_of(ListFolders(schemaFolder), NeedsUpdate);
}

std::vector<fs::path> FindClosedBaselines(const fs::path& schemaFolder, const OpenStores& open) {
    if (!fs::exists(schemaFolder)) return {};
    std::vector<fs::path> closed = ListFolders(schemaFolder);
    std::erase_if(closed, [&](const fs::path& folder) {
        const bool isOpen = std::ranges::any_of(
            open, [&](const auto& baseline) { return baseline->BaselineFolder() == folder; });
        try {
            return isOpen || !IsBaseline(folder) ||
                   IsDeleted(folder, OpenBaselineStore(AcceptedStore(folder)).get());
        } catch (const std::exception&) {  // nobody may look into it
            return false;
        }
    });
    return closed;
}

void RemoveBaselineFolderIfUnlocked(const fs::path& folder) {
    if (!fs::exists(BaselineLock::FileOf(folder))) return;  // somebody else's folder
    const BaselineAlone alone(folder);
    if (!alone || !fs::exists(folder)) return;
    if (IsBaseline(folder) && !IsDeleted(folder, OpenBaselineStore(AcceptedStore(folder)).get())) return;
    RemoveBaseline(folder);
}

}  // namespace Zireru4
