#include "runtime/scoped_file_lock.h"

#include <chrono>
#include <cstdio>
#include <thread>

#include "runtime/platform/file_lock.h"

namespace Kerno::Util {

ScopedExclusiveFileLock::ScopedExclusiveFileLock(const std::string& path)
    : lockFile_(path + ".lock"), lock_(std::make_unique<FileLock>(lockFile_)) {}

ScopedExclusiveFileLock::~ScopedExclusiveFileLock() {
    // Removed before the lock ends: afterwards the file may be that of the next holder.
    if (held_) std::remove(lockFile_.c_str());
}

bool ScopedExclusiveFileLock::TimedLock(const boost::posix_time::time_duration& patience) {
    using Clock = std::chrono::steady_clock;
    const bool forever = patience.is_pos_infinity();
    const auto deadline =
        Clock::now() + std::chrono::microseconds(forever ? 0 : patience.total_microseconds());
    while (!TryLock()) {
        if (!forever && Clock::now() >= deadline) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

bool ScopedExclusiveFileLock::TryLock() {
    while (lock_->TryLock(0, FileLock::Mode::Exclusive)) {
        if (lock_->IsCurrent()) return held_ = true;
        lock_ = std::make_unique<FileLock>(lockFile_);  // The last holder has removed the file.
    }
    return false;
}

void ScopedExclusiveFileLock::Unlock() {
    lock_->Unlock(0);
    held_ = false;
}

}  // namespace Kerno::Util
