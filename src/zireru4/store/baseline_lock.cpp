#include "zireru4/store/baseline_lock.h"

#include <map>

#include <boost/filesystem/operations.hpp>

#include <dunex/exception.h>

#include "runtime/log.h"
#include "runtime/platform/process_info.h"
#include "runtime/source_location.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;

constexpr std::int64_t kUpdating = 0, kInUse = 1;  // bytes of the lock file

constexpr std::chrono::seconds kPatience(5);
constexpr int kTemplatesBeingUpdated = 40057;

}  // namespace

std::shared_ptr<BaselineLock> BaselineLock::Of(const fs::path& baselineFolder) {
    static auto& locks = *new std::map<fs::path, std::weak_ptr<BaselineLock>>;

    const fs::path file = FileOf(baselineFolder);
    std::weak_ptr<BaselineLock>& known = locks[file];
    std::shared_ptr<BaselineLock> lock = known.lock();
    if (!lock) {
        fs::create_directories(file.parent_path());
        lock.reset(new BaselineLock(file));
        known = lock;
    }
    return lock;
}

fs::path BaselineLock::FileOf(const fs::path& baselineFolder) {
    const fs::path folder = AbsoluteFolder(baselineFolder);
    return folder.parent_path().parent_path() / ".locks" / (folder.filename().string() + ".lock");
}

BaselineLock::BaselineLock(const fs::path& file) : path_(file), file_(file), forks_(CountForks()) {}

FileLock& BaselineLock::File() {
    if (forks_ != CountForks()) {
        file_.emplace(path_);
        forks_ = CountForks();
        if (users_ > 0 && !alone_) file_->Lock(kInUse, FileLock::Mode::Shared);
    }
    return *file_;
}

bool BaselineLock::BeginUpdate(std::chrono::milliseconds patience) {
    if (updates_ == 0 && !File().LockWithin(kUpdating, FileLock::Mode::Exclusive, patience)) return false;
    ++updates_;
    return true;
}

/// Locks of the parent are not the child's to end.
void BaselineLock::Unlock(std::int64_t right) noexcept {
    if (forks_ == CountForks()) file_->Unlock(right);
}

void BaselineLock::EndUpdate() noexcept {
    if (--updates_ == 0) Unlock(kUpdating);
}

void BaselineLock::Enter() {
    // Never waits: who keeps others from using the baseline also updates it.
    if (users_ == 0 && !alone_) File().Lock(kInUse, FileLock::Mode::Shared);
    ++users_;
}

void BaselineLock::Leave() noexcept {
    if (--users_ == 0 && !alone_) Unlock(kInUse);
}

bool BaselineLock::TryBeginAlone() {
    if (users_ > 0 || alone_ || !BeginUpdate(std::chrono::milliseconds(0))) return false;
    try {
        alone_ = File().TryLock(kInUse, FileLock::Mode::Exclusive);
    } catch (...) {
        EndUpdate();
        throw;
    }
    if (!alone_) EndUpdate();
    return alone_;
}

void BaselineLock::EndAlone() noexcept {
    alone_ = false;
    try {
        if (users_ > 0) File().Lock(kInUse, FileLock::Mode::Shared);
    } catch (const std::exception& failure) {  // it stays ours alone
        Log_WriteAt(Here(), "%s", failure.what());
    }
    if (users_ == 0) Unlock(kInUse);
    EndUpdate();
}

BaselineUpdate::BaselineUpdate(const fs::path& storeFile) : lock_(BaselineLock::Of(storeFile.parent_path())) {
    if (lock_->BeginUpdate(kPatience)) return;
    Log_WriteAt(Here(), "Templates are currently being updated, please try again in a few minutes: %s",
                storeFile.c_str());
    throw Dunex::Engine::Exception(kTemplatesBeingUpdated, "TemplatesBeingUpdated", -1, "");
}

}  // namespace Zireru4
