#include "runtime/scoped_file_lock.h"

#include <cstdio>
#include <thread>

ScopedExclusiveFileLock::ScopedExclusiveFileLock(const std::string& path)
    : lockFile_(path + ".lock"), lock_(std::make_unique<FileLock>(lockFile_)) {}

ScopedExclusiveFileLock::~ScopedExclusiveFileLock() {
    // Removed before the lock ends: afterwards the file may be that of the next holder.
    if (held_) std::remove(lockFile_.c_str());
}

bool ScopedExclusiveFileLock::TryLock() {
    while (lock_->TryLock(0, FileLock::Mode::Exclusive)) {
        if (lock_->IsCurrent()) return held_ = true;
        lock_ = std::make_unique<FileLock>(lockFile_);  // The last holder has removed the file.
    }
    return false;
}

bool ScopedExclusiveFileLock::LockWithin(std::chrono::milliseconds patience) {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (!TryLock()) {
        if (std::chrono::steady_clock::now() >= deadline) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}
