#pragma once

#include <boost/filesystem/path.hpp>

/// Holds a folder of this account until the object or the process ends, and makes no file in it. A forked
/// child holds it, too.
class FolderLock {
public:
    /// Does not wait. Ask whether it is held: not when somebody else has it, nor for a link or a folder of
    /// another account.
    explicit FolderLock(const boost::filesystem::path& folder);
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;
    ~FolderLock();

    explicit operator bool() const { return isHeld_; }

private:
    int descriptor_;
    bool isHeld_ = false;
};
