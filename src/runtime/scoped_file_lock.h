#pragma once

#include <chrono>
#include <optional>
#include <string>

#include "runtime/platform/file_lock.h"

/// Locks a path between processes, through a companion file: the path with ".lock" appended. Whoever held the
/// lock removes that file.
class ScopedExclusiveFileLock {
public:
    /// Throws boost::interprocess::interprocess_exception when the companion file cannot be opened.
    explicit ScopedExclusiveFileLock(const std::string& path);
    ScopedExclusiveFileLock(const ScopedExclusiveFileLock&) = delete;
    ScopedExclusiveFileLock& operator=(const ScopedExclusiveFileLock&) = delete;
    ~ScopedExclusiveFileLock();

    bool TryLock() { return LockWithin(std::chrono::milliseconds(0)); }
    bool LockWithin(std::chrono::milliseconds patience);

private:
    std::string lockFile_;
    std::optional<FileLock> lock_;
    bool held_ = false;
};
