#include "zireru4/store/baseline_lock.h"

#include <map>
#include <optional>

#include <boost/filesystem/operations.hpp>
#include <boost/interprocess/exceptions.hpp>

#include <dunex/exception.h>

#include "api/plain/status.h"
#include "runtime/log.h"
#include "runtime/platform/file_lock.h"
#include "runtime/platform/folders.h"
#include "runtime/platform/process_info.h"
#include "runtime/source_location.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;

constexpr std::int64_t kUpdating = 0, kInUse = 1;  // bytes of the lock file

[[noreturn]] void ThrowBeingUpdated(const fs::path& baselineFolder) {
    Log_WriteAt(Here(), "Templates are currently being updated, please try again in a few minutes: %s",
                AcceptedStore(baselineFolder).c_str());
    throw Dunex::Engine::Exception(Dunex::Engine::Status::kBeingUpdated, "TemplatesBeingUpdated", -1, "");
}

/// For all of this process that need the baseline.
class BaselineLock {
public:
    static std::shared_ptr<BaselineLock> Of(const fs::path& baselineFolder);

    bool CanLock();
    bool BeginUpdate(std::chrono::milliseconds patience);
    void EndUpdate() noexcept;
    bool Enter(std::chrono::milliseconds patience);  ///< false when somebody is alone with it
    void Leave() noexcept;
    bool BeginAlone(std::chrono::milliseconds patience);
    void EndAlone() noexcept;  ///< who has entered meanwhile stays

private:
    explicit BaselineLock(const fs::path& file);
    /// A forked child takes locks of its own: with those of its parent both would update at the same time.
    FileLock& File();
    void Unlock(std::int64_t right) noexcept;

    const fs::path path_;
    std::optional<FileLock> file_;
    int forks_;
    int updates_ = 0;
    int users_ = 0;
    bool alone_ = false;
};

std::shared_ptr<BaselineLock> BaselineLock::Of(const fs::path& baselineFolder) {
    static auto& locks = *new std::map<fs::path, std::weak_ptr<BaselineLock>>;

    const fs::path file = LockFileOf(baselineFolder);
    std::weak_ptr<BaselineLock>& known = locks[file];
    std::shared_ptr<BaselineLock> lock = known.lock();
    if (!lock) {
        lock.reset(new BaselineLock(file));
        known = lock;
    }
    return lock;
}

BaselineLock::BaselineLock(const fs::path& file) : path_(file), forks_(CountForks()) {
    boost::system::error_code error;  // opening the file tells more
    fs::create_directories(path_.parent_path(), error);
}

FileLock& BaselineLock::File() {
    if (!file_ || forks_ != CountForks() || !file_->IsOpen()) {
        file_.emplace(path_);
        forks_ = CountForks();
        if (users_ > 0 && !alone_) file_->Lock(kInUse, FileLock::Mode::Shared);
    }
    return *file_;
}

bool BaselineLock::CanLock() try {
    File();
    return true;
} catch (const bip::interprocess_exception&) {
    return false;
}

bool BaselineLock::BeginUpdate(std::chrono::milliseconds patience) {
    if (updates_ == 0 && !File().LockWithin(kUpdating, FileLock::Mode::Exclusive, patience)) return false;
    ++updates_;
    return true;
}

/// Locks of the parent are not the child's to end.
void BaselineLock::Unlock(std::int64_t right) noexcept {
    if (file_ && forks_ == CountForks()) file_->Unlock(right);
}

void BaselineLock::EndUpdate() noexcept {
    if (--updates_ == 0) Unlock(kUpdating);
}

bool BaselineLock::Enter(std::chrono::milliseconds patience) {
    const bool isFirst = users_ == 0 && !alone_ && CanLock();
    if (isFirst && !File().LockWithin(kInUse, FileLock::Mode::Shared, patience)) return false;
    ++users_;
    return true;
}

void BaselineLock::Leave() noexcept {
    if (--users_ == 0 && !alone_) Unlock(kInUse);
}

bool BaselineLock::BeginAlone(std::chrono::milliseconds patience) {
    if (users_ > 0 || updates_ > 0 || !CanLock() || !BeginUpdate(patience)) return false;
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

}  // namespace

BaselineRight RightToUpdate(const fs::path& baselineFolder, std::chrono::milliseconds patience) {
    const auto lock = BaselineLock::Of(baselineFolder);
    if (!lock->BeginUpdate(patience)) ThrowBeingUpdated(baselineFolder);
    return {lock.get(), [lock](const void*) { lock->EndUpdate(); }};
}

BaselineRight RightToUse(const fs::path& baselineFolder) {
    const auto lock = BaselineLock::Of(baselineFolder);
    if (!lock->Enter(kBaselinePatience)) ThrowBeingUpdated(baselineFolder);
    return {lock.get(), [lock](const void*) { lock->Leave(); }};
}

BaselineRight RightToBeAlone(const fs::path& baselineFolder, std::chrono::milliseconds patience) {
    const auto lock = BaselineLock::Of(baselineFolder);
    if (!lock->BeginAlone(patience)) return nullptr;
    return {lock.get(), [lock](const void*) { lock->EndAlone(); }};
}

bool MayChange(const fs::path& baselineFolder) {
    return MayWriteIn(baselineFolder) && BaselineLock::Of(baselineFolder)->CanLock();
}

fs::path LockFileOf(const fs::path& baselineFolder) {
    const fs::path folder = AbsoluteFolder(baselineFolder);
    return folder.parent_path().parent_path() / ".locks" / (folder.filename().string() + ".lock");
}

}  // namespace Zireru4
