#include "zireru4/store/schema_manager.h"

#include <algorithm>
#include <set>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/store/acceptance.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;

constexpr std::size_t kNewStoreSize = 10'000'000;

/// Finished files are read, whoever else has them open; those of the other stages belong to their writer.
std::unique_ptr<MappedStore> OpenStore(const fs::path& file) {
    if (!fs::exists(file)) return MappedStore::Create<SchemaData>(file, kNewStoreSize);
    return MappedStore::Open<SchemaData>(file, file.extension() == ".tmp" ? MappedStore::Access::Write
                                                                          : MappedStore::Access::Read);
}

[[noreturn]] void ThrowUnreadable(const fs::path& file) {
    throw ZOLT::Exception(Here(), "Cannot read the store " + file.string());
}

}  // namespace

SchemaManager::SchemaManager(ErrorHandler::IErrorHandler& errorHandler, const fs::path& storeFile)
    : errorHandler_(errorHandler), path_(fs::absolute(storeFile).lexically_normal()),
      lock_(BaselineLock::Of(BaselineFolder())), update_(std::in_place, path_), store_(OpenStore(path_)) {
    lock_->Enter();
    if (IsUncommitted()) OpenAccepted();
}

SchemaManager::~SchemaManager() {
    accepted_.reset();
    store_.reset();
    lock_->Leave();
}

SchemaData& SchemaManager::Root() {
    if (!store_) ThrowUnreadable(path_);
    if (store_->IsWritable()) store_->ForgetDerived();
    if (auto* root = store_->FindRoot<SchemaData>()) return *root;
    if (!store_->IsWritable()) ThrowUnreadable(path_);
    return store_->MakeRoot<SchemaData>();
}

void SchemaManager::OpenAccepted() {
    if (!fs::exists(CommittedFile())) return;
    accepted_ = std::make_unique<SchemaManager>(errorHandler_, CommittedFile());
    accepted_->Unlock();
}

SchemaManager* SchemaManager::Accepted() {
    if (!IsUncommitted()) return this;
    const auto* root = accepted_ && accepted_->store_ ? accepted_->store_->FindRoot<SchemaData>() : nullptr;
    return root && root->committed ? accepted_.get() : nullptr;
}

std::string SchemaManager::DataVersion() const {
    return store_ ? store_->DataVersion() : "";
}

fs::path SchemaManager::StandardFolder(const MessageData& message) const {
    return StandardFolder(BaselineFolder(), message);
}

fs::path SchemaManager::StandardFolder(const fs::path& baselineFolder, const MessageData& message) {
    // The rest of the text is a place on the machine that has made the store.
    const std::string_view folder = message.standardFolder;
    const std::string_view name = folder.substr(folder.find_last_of("/\\") + 1);
    if (!IsPlainFileName(name)) {
        throw ZOLT::Exception(Here(), "Not a standard folder: " + std::string(folder));
    }
    return baselineFolder / std::string(name);
}

fs::path SchemaManager::FindStandardFolder(std::string_view messageName) const {
    const auto* root = store_ ? store_->FindRoot<SchemaData>() : nullptr;
    const MessageData* const message = root ? root->FindExactly(messageName) : nullptr;
    return message ? StandardFolder(*message) : fs::path();
}

fs::path SchemaManager::FindTemplateFile(const TemplateData& record) const {
    const fs::path name = fs::path(std::string(record.fileName)).filename();
    if (!IsPlainFileName(name.string())) return {};
    const fs::path file = BaselineFolder() / "templates" / name;
    return fs::is_regular_file(file) ? file : fs::path();
}

MessageData& SchemaManager::CreateMessageData() {
    SchemaData& root = Root();
    auto* message = store_->Make<MessageData>();
    root.messages.push_back(message);
    return *message;
}

TemplateData& SchemaManager::CreateTemplateData(MessageData& message) {
    SchemaData& root = Root();
    auto* record = store_->Make<TemplateData>();
    record->number = ++root.templateCounter;
    message.templates.push_back(record);
    return *record;
}

void SchemaManager::Unlock() {
    if (store_) store_->Seal();
    update_.reset();
}

bool SchemaManager::Refresh() {
    const bool isAcceptedReplaced = accepted_ && accepted_->Refresh();
    if (store_ && !store_->IsReplaced()) return isAcceptedReplaced;
    // Another process may have accepted the import.
    const fs::path file = IsUncommitted() && !fs::exists(path_) ? CommittedFile() : path_;
    std::unique_ptr<MappedStore> store = MappedStore::Open<SchemaData>(file, MappedStore::Access::Read);
    if (!store) return isAcceptedReplaced;
    store_ = std::move(store);
    path_ = file;
    if (!IsUncommitted()) accepted_.reset();
    return true;
}

void SchemaManager::ShrinkToFit() {
    if (store_) store_->ShrinkToFit();
}

bool SchemaManager::IsUncommitted() const {
    return path_.extension() == ".unc2";
}

void SchemaManager::Commit(const std::function<void(SchemaData&)>& decide) {
    WriteScope scope(*this);
    const bool isImport = IsUncommitted();
    if (isImport) TakeOverChanges();
    SchemaData& root = Root();
    if (!isImport && root.kind == RecordState::Deleted && !root.committed) return;
    if (decide) decide(root);
    root.committed = true;
    if (!isImport) return scope.Commit();

    KeepOnlyAcceptedStages();
    scope.target_ = AcceptedStore(BaselineFolder());
    scope.Commit();
    path_ = CommittedFile();
    FinishAcceptance(BaselineFolder(), errorHandler_);
    Refresh();
}

void SchemaManager::TakeOverChanges() {
    const auto* accepted =
        accepted_ && accepted_->store_ ? accepted_->store_->FindRoot<SchemaData>() : nullptr;
    if (!accepted) return;
    const auto find = [&](const MessageData& message) -> const MessageData* {
        return accepted->committed ? accepted->FindExactly(message.name) : nullptr;
    };

    SchemaData& root = Root();
    // Deleted meanwhile: what the import has not brought itself stays deleted.
    std::vector<MessageData*> deleted;
    for (const auto& message : root.messages) {
        if (message->standardCommitted && !find(*message)) deleted.push_back(message.get());
    }
    for (MessageData* message : deleted) root.RemoveMessage(*message);

    root.templateCounter = std::max(root.templateCounter, accepted->templateCounter);
    for (const auto& message : root.messages) {
        const MessageData* known = find(*message);
        if (!known) {
            for (const auto& record : message->templates) {
                // The number may have been given out again.
                if (record->number <= accepted->templateCounter) record->number = ++root.templateCounter;
            }
            continue;
        }
        if (message->standardCommitted) message->state = known->state;
        message->validFrom = known->validFrom;
        message->validTo = known->validTo;
        message->enabled = known->enabled;
        message->RemoveTemplates();
        for (const auto& record : known->templates) {
            auto* copy = store_->Make<TemplateData>();
            copy->CopyFrom(*record);
            message->templates.push_back(copy);
        }
    }
}

void SchemaManager::KeepOnlyAcceptedStages() {
    std::set<fs::path> folders;
    for (const auto& message : Root().messages) {
        if (!std::exchange(message->standardCommitted, true)) folders.insert(StandardFolder(*message));
    }
    for (const fs::path& folder : ListFolders(BaselineFolder())) {
        if (!folders.contains(folder)) fs::remove(folder / "standard.unc2");
    }
    StageImportOrder(BaselineFolder(), folders);
}

void SchemaManager::MarkDeleted() {
    ReturnToCommitted();
    WriteScope scope(*this);
    Root().committed = false;
    Root().kind = RecordState::Deleted;
    scope.Commit();
    WriteWholeFile(DeletionMark(BaselineFolder()), "");
}

bool SchemaManager::ReturnToCommitted() {
    if (!IsUncommitted()) return false;
    const BaselineUpdate update(path_);
    std::unique_ptr<MappedStore> store =
        MappedStore::Open<SchemaData>(CommittedFile(), MappedStore::Access::Read);
    const auto* root = store ? store->FindRoot<SchemaData>() : nullptr;
    if (!root || !root->committed || !HasAllStandards(*root)) return false;

    store_ = std::move(store);
    path_ = CommittedFile();
    accepted_.reset();
    CleanupUncommitted();
    return true;
}

bool SchemaManager::HasAllStandards(const SchemaData& baseline) const {
    return std::all_of(baseline.messages.begin(), baseline.messages.end(), [&](const auto& message) {
        return fs::exists(StandardFolder(*message) / "standard.bin2");
    });
}

void SchemaManager::CleanupUncommitted() {
    const BaselineUpdate update(path_);
    std::vector<fs::path> added;  // with their schemas, from which a later re-import would bring them back
    for (const fs::path& folder : ListFolders(BaselineFolder())) {
        const bool isImported = fs::exists(folder / "standard.unc2") || fs::exists(folder / "standard.tmp");
        if (isImported && !IsStandardFolder(folder)) added.push_back(folder);
    }
    RemoveStages(BaselineFolder(), errorHandler_);
    for (const fs::path& folder : added) fs::remove_all(folder);
}

bool SchemaManager::IsStandardFolder(const fs::path& folder) {
    const auto& messages = Root().messages;
    return std::any_of(messages.begin(), messages.end(),
                       [&](const auto& message) { return StandardFolder(*message) == folder; });
}

SchemaManager::WriteScope::WriteScope(SchemaManager& manager) : update_(manager.path_), manager_(manager) {
    FinishAcceptance(manager.BaselineFolder(), manager.errorHandler_);
    manager.Refresh();  // another process may have changed the store, the last one just now
    if (!manager.store_) ThrowUnreadable(manager.path_);
    if (manager.store_->File() != manager.path_) {
        throw ZOLT::Exception(Here(), "The store is being changed already: " + manager.path_.string());
    }
    target_ = manager.path_;
    change_.emplace(manager.store_);
}

void SchemaManager::WriteScope::Commit() {
    change_->Commit(target_);
    manager_.path_ = target_;
}

}  // namespace Zireru4
