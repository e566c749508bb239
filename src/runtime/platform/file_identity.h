#pragma once

#include <cstdint>
#include <ctime>
#include <optional>

#include <boost/filesystem/path.hpp>
#include <sys/types.h>

/// Tells the file that is open under a descriptor from others.
class FileIdentity {
public:
    explicit FileIdentity(int descriptor);

    /// Whether the descriptor still means this file. A daemon closes all that is open, also what the engine
    /// has, and the numbers go to files of its own.
    bool IsOpenAs(int descriptor) const;

    /// The path leads to this file; after a rename or a removal it leads elsewhere.
    bool IsAt(const boost::filesystem::path& file) const { return SizeAt(file).has_value(); }

    /// And nobody has written into it since this object was made. A copy may bring the time of its content
    /// along, but not that of the change. New names and rights count as well. None when the path cannot be
    /// looked at: a network drive that is away for a moment says nothing about the file.
    std::optional<bool> IsUnchangedAt(const boost::filesystem::path& file) const;
    bool IsUnchangedIn(int descriptor) const;

    /// The size of this file; none when the path leads elsewhere.
    std::optional<std::uint64_t> SizeAt(const boost::filesystem::path& file) const;

private:
    bool IsUnchangedAs(const struct stat& status) const;

    dev_t device_ = 0;
    ino_t number_ = 0;
    timespec changed_{};
};
