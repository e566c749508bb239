#include "zireru4/store/baseline_import.h"

#include <algorithm>

#include <boost/filesystem/exception.hpp>
#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

constexpr std::size_t kNewStoreSize = 10'000'000;

constexpr char kTemplates[] = "templates", kUnfinished[] = ".tmp";

/// Null when there is none. Prefers what waits, which is gone when it is damaged: nobody was told that it
/// counts.
std::unique_ptr<MappedStore> OpenPresentStore(const fs::path& baselineFolder) {
    const fs::path file = AcceptedStore(baselineFolder);
    auto store = OpenStore<SchemaData>(WaitingStore(baselineFolder));
    if (!store) store = OpenStore<SchemaData>(file);
    if (!store && fs::exists(file)) throw ZOLT::Exception(Here(), "Cannot read the store " + file.string());
    return store;
}

std::unique_ptr<MappedStore> NewStore(const fs::path& file) {
    auto store = MappedStore::Create<SchemaData>(file, kNewStoreSize);
    store->MakeRoot<SchemaData>();
    return store;
}

/// The first free name: "PORT_LOG", "PORT_LOG.1", "PORT_LOG.2".
std::string NewFolderName(const fs::path& baselineFolder, const std::string& schemaSet) {
    std::string name = schemaSet;
    const auto isTaken = [&] {
        return name == kTemplates || IsStage(name) || fs::exists(baselineFolder / name) ||
               fs::exists(baselineFolder / (name + kUnfinished));
    };
    for (int number = 1; isTaken(); ++number) {
        name = schemaSet + "." + std::to_string(number);
    }
    return name;
}

bool IsImport(const fs::path& folder) {
    return folder.extension() == kUnfinished || fs::exists(DefinitionStore(folder)) || KeepsSchemas(folder);
}

/// Under a name by which it is known as an import while parts of it are gone; what a container has from its
/// image cannot be renamed. What cannot go now hinders nobody, such as a definition on a network drive that a
/// host has open: the next acceptance tries again.
void RemoveImport(const fs::path& folder) try {
    const fs::path unfinished = folder.extension() == kUnfinished ? folder : folder.string() + kUnfinished;
    fs::remove_all(unfinished);
    if (folder == unfinished || !fs::exists(folder)) return;
    boost::system::error_code error;
    fs::rename(folder, unfinished, error);
    const bool isOfImage = error == boost::system::errc::cross_device_link;
    if (error && !isOfImage) throw fs::filesystem_error("Cannot rename", folder, error);
    fs::remove_all(isOfImage ? folder : unfinished);
} catch (const fs::filesystem_error& failure) {
    Log_WriteAt(Here(), "An old import stays until the next one: %s", failure.what());
}

/// What hosts have changed in the baseline since the import began or was offered.
void TakeOverChanges(const SchemaData& accepted, SchemaData& root) {
    const std::int32_t lastNumber = accepted.templateCounter;
    root.templateCounter = std::max(root.templateCounter, lastNumber);
    for (const auto& message : root.messages) {
        const MessageData* const known = accepted.FindExactly(message->name);
        if (!known) {
            for (const auto& record : message->templates) {
                // The number may have been given out again.
                if (record->number <= lastNumber) record->number = ++root.templateCounter;
            }
            continue;
        }
        message->Marks() = root.MarksAfter(accepted, *message);
        message->RemoveTemplates([](const TemplateData&) { return true; });
        for (const auto& record : known->templates) {
            auto* const copy = Make<TemplateData>(HeapOf(message->templates));
            copy->CopyFrom(*record);
            message->templates.push_back(copy);
        }
    }
}

}  // namespace

BaselineImport::BaselineImport(const fs::path& baselineFolder)
    : folder_(AbsoluteFolder(baselineFolder)), update_(RightToUpdate(folder_)) {
    Begin(OpenPresentStore(folder_).get());
    // Nothing of a deleted baseline comes back.
    if (Root().state == RecordState::Deleted) fs::remove_all(folder_ / kTemplates);
}

BaselineImport::BaselineImport(const fs::path& baselineFolder, const MappedStore* begin)
    : folder_(AbsoluteFolder(baselineFolder)), update_(RightToUpdate(folder_)) {
    Begin(begin);
}

void BaselineImport::Begin(const MappedStore* begin) {
    boost::system::error_code error;
    isNew_ = fs::create_directories(folder_, error);
    if (!fs::is_directory(folder_)) {
        ReportAndThrow(Here(), "Unable to create destination directory.");
    }
    try {
        hasLeftovers_ = fs::exists(RunningStore(folder_));
        store_ = begin ? begin->Copy(RunningStore(folder_)) : NewStore(RunningStore(folder_));
    } catch (...) {
        if (isNew_) fs::remove(folder_, error);
        throw;
    }
}

BaselineImport::~BaselineImport() {
    if (!store_) return;
    try {
        for (const fs::path& folder : added_) RemoveImport(folder);
        if (!hasLeftovers_) fs::remove(RunningStore(folder_));  // last: a start knows by it what is left over
        if (isNew_) fs::remove_all(folder_);
    } catch (const std::exception& failure) {  // the next one removes it
        Log_WriteAt(Here(), "Cannot remove an import that has ended: %s", failure.what());
    }
}

void BaselineImport::Add(const std::string& schemaSet,
                         const std::function<std::vector<std::string>(const fs::path& folder)>& build) {
    const std::string name = NewFolderName(folder_, schemaSet);
    const fs::path folder = folder_ / name, unfinished = folder_ / (name + kUnfinished);
    added_.push_back(folder);
    fs::create_directory(unfinished);
    const std::vector<std::string> messages = build(unfinished);
    fs::rename(unfinished, folder);
    PutLast({name, schemaSet, messages}, false);
}

void BaselineImport::AddRefused(const ListedImport& import) {
    PutLast(import, true);
}

void BaselineImport::PutLast(const ListedImport& listed, bool isRefused) {
    List<ImportData>& imports = Root().imports;
    Heap* const heap = HeapOf(imports);
    const auto replaced = std::ranges::find(imports, listed.schemaSet,
                                            [](const auto& entry) { return entry.schemaSet.View(); });
    if (replaced != imports.end()) imports.erase(replaced);
    ImportData& import = imports.emplace_back(heap);
    import.schemaSet = listed.schemaSet;
    import.folder = listed.folder;
    import.isRefused = isRefused;
    for (const std::string& message : listed.messages) import.messages.emplace_back(heap, message);
}

void BaselineImport::Offer() {
    // A host accepts it with a list that shows the baseline as it would become.
    if (const auto accepted = OpenStore<SchemaData>(AcceptedStore(folder_)))
        TakeOverChanges(*accepted->FindRoot<SchemaData>(), Root());
    Root().isAccepted = false;
    Complete();
    std::set<std::string> replaced = OfferedImports(folder_);
    for (const std::string& folder : FoldersOf(Root().imports)) replaced.erase(folder);
    Publish(WaitingStore(folder_));
    RemoveImports(replaced, folder_);
}

void BaselineImport::Accept(const std::function<void(SchemaData&)>& decide) {
    std::set<std::string> kept;  // what this acceptance replaces
    if (const auto store = OpenStore<SchemaData>(AcceptedStore(folder_))) {
        const SchemaData& accepted = *store->FindRoot<SchemaData>();
        TakeOverChanges(accepted, Root());
        kept = FoldersOf(accepted.imports);
    } else {
        kept = FoldersOf(ReadImportOrder(folder_));
    }
    if (decide) decide(Root());
    Root().isAccepted = true;
    Complete();

    kept.merge(FoldersOf(Root().imports));
    RemoveImportsExcept(kept, folder_);
    fs::remove(WaitingStore(folder_));  // this store has all that has waited
    Publish(AcceptedStore(folder_));
    UpdateImportOrder(folder_);
}

/// What may fail comes before anything is removed.
void BaselineImport::Complete() {
    Root().RemoveUndefinedMessages();
    store_->ShrinkToFit();
    store_->Seal();
    FlushToDisk(RunningStore(folder_));
}

void BaselineImport::Publish(const fs::path& target) {
    added_.clear();  // it may count even when something goes wrong now
    store_->Publish(target);
    store_.reset();
}

bool HoldsImports(const fs::path& baselineFolder) {
    return std::ranges::any_of(ListFolders(baselineFolder), IsImport);
}

/// A store that waits goes on from the one that counts, and each acceptance removes it. So whatever only the
/// first one lists was offered since.
std::set<std::string> OfferedImports(const fs::path& baselineFolder) {
    const auto waiting = OpenStore<SchemaData>(WaitingStore(baselineFolder));
    if (!waiting) return {};
    std::set<std::string> offered = FoldersOf(waiting->FindRoot<SchemaData>()->imports);
    const bool hasCounted =
        fs::exists(AcceptedStore(baselineFolder)) || fs::exists(baselineFolder / kImportOrderFile);
    if (!hasCounted) return offered;  // the order would be that of all folders
    for (const ListedImport& import : ReadImportOrder(baselineFolder)) offered.erase(import.folder);
    return offered;
}

void RemoveImports(const std::set<std::string>& names, const fs::path& baselineFolder) {
    for (const std::string& name : names) {
        if (IsPlainFileName(name)) RemoveImport(baselineFolder / name);
    }
}

void RemoveImportsExcept(const std::set<std::string>& listed, const fs::path& baselineFolder) {
    for (const fs::path& folder : ListFolders(baselineFolder)) {
        if (!listed.contains(folder.filename().string()) && IsImport(folder)) RemoveImport(folder);
    }
}

}  // namespace Zireru4
