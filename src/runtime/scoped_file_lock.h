#pragma once

#include <memory>
#include <string>

#include <boost/date_time/posix_time/posix_time_duration.hpp>

class FileLock;

namespace Kerno::Util {

/// Locks a path between processes, through a companion file: the path with ".lock" appended. Whoever held the
/// lock removes that file.
class ScopedExclusiveFileLock {
public:
    /// Throws boost::interprocess::interprocess_exception when the companion file cannot be opened.
    explicit ScopedExclusiveFileLock(const std::string& path);
    ~ScopedExclusiveFileLock();

    /// False when the lock is not free before the time is over; positive infinity waits without limit.
    bool TimedLock(const boost::posix_time::time_duration& patience);
    bool TryLock();
    void Unlock();

private:
    std::string lockFile_;
    std::unique_ptr<::FileLock> lock_;
    bool held_ = false;
};

}  // namespace Kerno::Util
