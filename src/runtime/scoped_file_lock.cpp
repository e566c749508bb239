#include "runtime/scoped_file_lock.h"

#include <cstdio>

ScopedExclusiveFileLock::ScopedExclusiveFileLock(const std::string& path)
    : lockFile_(path + ".lock"), lock_(std::in_place, lockFile_) {}

ScopedExclusiveFileLock::~ScopedExclusiveFileLock() {
    // Removed before the lock ends: afterwards the file may be that of the next holder.
    if (held_) std::remove(lockFile_.c_str());
}

bool ScopedExclusiveFileLock::LockWithin(std::chrono::milliseconds patience) {
    while (lock_->LockWithin(0, FileLock::Mode::Exclusive, patience)) {
        if (lock_->IsCurrent()) return held_ = true;
        lock_.emplace(lockFile_);  // The last holder has removed the file.
    }
    return false;
}
