#include "zireru4/store/schema_manager.h"

#include <algorithm>
#include <string>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/store/baseline_import.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;

[[noreturn]] void ThrowUnreadable(const fs::path& file) {
    throw ZOLT::Exception(Here(), "Cannot read the store " + file.string());
}

}  // namespace

SchemaManager::SchemaManager(const fs::path& storeFile)
    : path_(AbsolutePath(storeFile).lexically_normal()), use_(RightToUse(BaselineFolder())),
      store_(OpenStore<SchemaData>(path_)) {
    OpenAccepted();
}

void SchemaManager::OpenAccepted() {
    const fs::path accepted = AcceptedStore(BaselineFolder());
    if (!IsWaiting()) {
        accepted_.reset();
    } else if (!accepted_ && fs::exists(accepted)) {
        accepted_ = std::make_unique<SchemaManager>(accepted);
    }
}

SchemaData& SchemaManager::Root() {
    if (!store_) ThrowUnreadable(path_);
    if (store_->IsWritable()) store_->ForgetDerived();
    return *store_->FindRoot<SchemaData>();
}

SchemaManager* SchemaManager::Accepted() {
    if (!IsWaiting()) return this;
    return accepted_ && accepted_->store_ && accepted_->Root().isAccepted ? accepted_.get() : nullptr;
}

fs::path SchemaManager::FindStandardFolder(std::string_view messageName) {
    const ImportData* const import = Root().FindImport(messageName);
    return import && IsPlainFileName(import->folder) ? BaselineFolder() / std::string(import->folder)
                                                     : fs::path();
}

fs::path SchemaManager::FindTemplateFile(const fs::path& baselineFolder, const TemplateData& record) {
    const fs::path name = fs::path(std::string(record.fileName)).filename();
    if (!IsPlainFileName(name.string())) return {};
    const fs::path file = baselineFolder / "templates" / name;
    return fs::is_regular_file(file) ? file : fs::path();
}

bool SchemaManager::Refresh() {
    const bool isAcceptedReplaced = accepted_ && accepted_->Refresh();
    if (store_ && !store_->IsReplaced()) return isAcceptedReplaced;
    return Reopen() || isAcceptedReplaced;
}

void SchemaManager::RefreshToChange() {
    if (!store_ || !store_->IsLatest()) Reopen();
}

/// False when there is no store that can be read: the old one stays as long as it can.
bool SchemaManager::Reopen() {
    // Another process may have accepted the import.
    const fs::path file = IsWaiting() && !fs::exists(path_) ? AcceptedStore(BaselineFolder()) : path_;
    std::unique_ptr<MappedStore> store = OpenStore<SchemaData>(file);
    if (!store) {
        if (store_ && !store_->CanBeRead()) store_.reset();
        return false;
    }
    store_ = std::move(store);
    path_ = file;
    OpenAccepted();  // also when the next import waits already
    return true;
}

bool SchemaManager::IsWaiting() const {
    return path_.extension() == ".unc2";
}

bool SchemaManager::IsGivenUp() const {
    return IsWaiting() && !fs::exists(path_);
}

bool SchemaManager::IsThere() {
    return fs::exists(path_) && Root().state != RecordState::Deleted;
}

bool SchemaManager::IsOfSameStandard(const SchemaData& baseline) {
    return Root().zoroId == baseline.zoroId.View();
}

void SchemaManager::Accept(const std::function<void(SchemaData&)>& decide) {
    const BaselineRight update = RightToUpdate(BaselineFolder());
    RefreshToChange();
    if (IsWaiting()) {
        BaselineImport(BaselineFolder()).Accept(decide);
        Refresh();
        return;
    }
    WriteScope scope(*this);
    SchemaData& root = Root();
    const bool isDeleted = root.state == RecordState::Deleted && !root.isAccepted;
    if (decide) decide(root);
    if (isDeleted) return;
    root.isAccepted = true;
    scope.Commit();
}

void SchemaManager::MarkDeleted() {
    const BaselineRight update = RightToUpdate(BaselineFolder());
    if (!GiveUpWaiting()) return;
    WriteScope scope(*this);
    SchemaData& root = Root();
    root.isAccepted = false;
    root.state = RecordState::Deleted;
    root.imports.clear();
    root.RemoveUndefinedMessages();
    root.identifyingFields.clear();
    scope.Commit();
    UpdateImportOrder(BaselineFolder());
}

bool SchemaManager::GiveUpWaiting() {
    const BaselineRight update = RightToUpdate(BaselineFolder());
    const fs::path waiting = WaitingStore(BaselineFolder());
    if (fs::exists(waiting)) {
        const std::set<std::string> offered = OfferedImports(BaselineFolder());
        fs::rename(waiting, RunningStore(BaselineFolder()));  // like a killed import
        RemoveImports(offered, BaselineFolder());
    }
    RefreshToChange();
    return !IsWaiting();
}

SchemaManager::WriteScope::WriteScope(SchemaManager& manager)
    : update_(RightToUpdate(manager.BaselineFolder())), manager_(manager) {
    if (manager.store_ && manager.store_->File() != manager.path_) {
        throw ZOLT::Exception(Here(), "The store is being changed already: " + manager.path_.string());
    }
    manager.RefreshToChange();  // another process may have changed the store, the last one just now
    if (!manager.store_) ThrowUnreadable(manager.path_);
    change_.emplace(manager.store_);
}

void SchemaManager::WriteScope::Commit() {
    change_->Commit(manager_.path_);
}

void PutInPlace(std::unique_ptr<SchemaManager> store, OpenStores& open) {
    const auto before = std::ranges::find_if(open, [&](const auto& other) {
        return other->BaselineFolder() == store->BaselineFolder() || other->IsOfSameStandard(store->Root());
    });
    if (before == open.end()) {
        open.push_back(std::move(store));
    } else {
        *before = std::move(store);
    }
}

}  // namespace Zireru4
