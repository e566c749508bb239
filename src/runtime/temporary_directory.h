#pragma once

#include <boost/filesystem/path.hpp>

/// A new folder for temporary files, removed with all its content at the end.
class TemporaryDirectory {
public:
    TemporaryDirectory();
    TemporaryDirectory(const TemporaryDirectory&) = delete;
    TemporaryDirectory& operator=(const TemporaryDirectory&) = delete;
    ~TemporaryDirectory();

    const boost::filesystem::path& GetPath() const { return path_; }

private:
    boost::filesystem::path path_;
};
