#pragma once

#include <optional>

#include <boost/filesystem/path.hpp>

#include "runtime/platform/folder_lock.h"

/// A new folder for temporary files, removed with all its content at the end. The next one removes those that
/// killed processes have left.
class TemporaryDirectory {
public:
    TemporaryDirectory();
    TemporaryDirectory(const TemporaryDirectory&) = delete;
    TemporaryDirectory& operator=(const TemporaryDirectory&) = delete;
    ~TemporaryDirectory();

    const boost::filesystem::path& GetPath() const { return path_; }

private:
    boost::filesystem::path path_;
    std::optional<FolderLock> lock_;
};
