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
/// any number share. Whoever wants to remove or rebuild the folder needs both alone. An account that may not
/// write the file can use the baseline, and nothing else.
class BaselineLock {
public:
    static std::shared_ptr<BaselineLock> Of(const boost::filesystem::path& baselineFolder);
    /// ".locks", beside the schema folder, holds a file for each baseline folder.
    static boost::filesystem::path FileOf(const boost::filesystem::path& baselineFolder);

    bool BeginUpdate(std::chrono::milliseconds patience);  ///< joins an update that this process has begun
    void EndUpdate() noexcept;
    bool Enter(std::chrono::milliseconds patience);  ///< "in use"; false when somebody is alone with it
    void Leave() noexcept;
    /// Updating, and in use by nobody, here or elsewhere.
    bool BeginAlone(std::chrono::milliseconds patience);
    void EndAlone() noexcept;  ///< who has entered meanwhile stays

private:
    explicit BaselineLock(const boost::filesystem::path& file);
    bool CanLock();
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

/// The right to update a baseline, until the object goes. Waits up to 5 seconds for other processes; then
/// Dunex::Engine::Exception 40057.
class BaselineUpdate {
public:
    explicit BaselineUpdate(const boost::filesystem::path& baselineFolder);
    BaselineUpdate(const BaselineUpdate&) = delete;
    BaselineUpdate& operator=(const BaselineUpdate&) = delete;
    ~BaselineUpdate() { lock_->EndUpdate(); }

private:
    std::shared_ptr<BaselineLock> lock_;
};

/// "In use", until the object goes. Waits in the same way for who removes or rebuilds the baseline.
class BaselineUse {
public:
    explicit BaselineUse(const boost::filesystem::path& baselineFolder);
    BaselineUse(const BaselineUse&) = delete;
    BaselineUse& operator=(const BaselineUse&) = delete;
    ~BaselineUse() { lock_->Leave(); }

private:
    std::shared_ptr<BaselineLock> lock_;
};

/// A baseline folder for oneself, until the object goes. False when somebody uses or updates the baseline.
class BaselineAlone {
public:
    explicit BaselineAlone(const boost::filesystem::path& baselineFolder,
                           std::chrono::milliseconds patience = {})
        : lock_(BaselineLock::Of(baselineFolder)), held_(lock_->BeginAlone(patience)) {}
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
