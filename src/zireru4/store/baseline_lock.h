#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include <boost/filesystem/path.hpp>

#include "runtime/platform/file_lock.h"

namespace Zireru4 {

/// The lock of one baseline folder, for all managers of this process.
///
/// Two rights lie in one file: to update the baseline, which one process has at a time, and to use it, which
/// any number share. Whoever wants to remove or rebuild the folder needs both alone.
class BaselineLock {
public:
    static std::shared_ptr<BaselineLock> Of(const boost::filesystem::path& baselineFolder);
    /// ".locks", beside the schema folder, holds a file for each baseline folder.
    static boost::filesystem::path FileOf(const boost::filesystem::path& baselineFolder);

    bool BeginUpdate(std::chrono::milliseconds patience);  ///< joins an update that this process has begun
    void EndUpdate() noexcept;
    void Enter();  ///< "in use"; call it while updating
    void Leave() noexcept;
    bool TryBeginAlone();      ///< updating, and in use by nobody, here or elsewhere
    void EndAlone() noexcept;  ///< who has entered meanwhile stays

private:
    explicit BaselineLock(const boost::filesystem::path& file);
    /// A forked child takes locks of its own: with those of its parent both would update at the same time.
    FileLock& File();
    void Unlock(std::int64_t right) noexcept;

    const boost::filesystem::path path_;
    std::optional<FileLock> file_;
    int forks_;
    int updates_ = 0;
    int users_ = 0;
    bool alone_ = false;
};

/// The right to update the baseline of a schema data store, until the object goes. Waits up to 5 seconds for
/// other processes; then Dunex::Engine::Exception 40057.
class BaselineUpdate {
public:
    explicit BaselineUpdate(const boost::filesystem::path& storeFile);
    BaselineUpdate(const BaselineUpdate&) = delete;
    BaselineUpdate& operator=(const BaselineUpdate&) = delete;
    ~BaselineUpdate() { lock_->EndUpdate(); }

private:
    std::shared_ptr<BaselineLock> lock_;
};

/// A baseline folder for oneself, until the object goes. False when somebody uses or updates the baseline.
class BaselineAlone {
public:
    explicit BaselineAlone(const boost::filesystem::path& baselineFolder)
        : lock_(BaselineLock::Of(baselineFolder)), held_(lock_->TryBeginAlone()) {}
    BaselineAlone(const BaselineAlone&) = delete;
    BaselineAlone& operator=(const BaselineAlone&) = delete;
    ~BaselineAlone() {
        if (held_) lock_->EndAlone();
    }
    explicit operator bool() const { return held_; }

private:
    std::shared_ptr<BaselineLock> lock_;
    bool held_;
};

}  // namespace Zireru4
