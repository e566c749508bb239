#include "runtime/platform/file_identity.h"

#include <cerrno>

#include <sys/stat.h>

FileIdentity::FileIdentity(int descriptor) {
    struct stat open;
    if (descriptor == -1 || fstat(descriptor, &open) != 0) return;  // errno tells why it could not be opened
    device_ = open.st_dev;
    number_ = open.st_ino;
    changed_ = open.st_ctim;
}

bool FileIdentity::IsOpenAs(int descriptor) const {
    struct stat open;
    return descriptor != -1 && fstat(descriptor, &open) == 0 && open.st_dev == device_ &&
           open.st_ino == number_;
}

std::optional<bool> FileIdentity::IsUnchangedAt(const boost::filesystem::path& file) const {
    struct stat named;
    if (stat(file.c_str(), &named) == 0) return IsUnchangedAs(named);
    return errno == ENOENT || errno == ENOTDIR ? std::optional(false) : std::nullopt;
}

bool FileIdentity::IsUnchangedIn(int descriptor) const {
    struct stat open;
    return fstat(descriptor, &open) == 0 && IsUnchangedAs(open);
}

bool FileIdentity::IsUnchangedAs(const struct stat& status) const {
    return status.st_dev == device_ && status.st_ino == number_ && status.st_ctim.tv_sec == changed_.tv_sec &&
           status.st_ctim.tv_nsec == changed_.tv_nsec;
}

std::optional<std::uint64_t> FileIdentity::SizeAt(const boost::filesystem::path& file) const {
    struct stat named;
    const bool same = stat(file.c_str(), &named) == 0 && named.st_dev == device_ && named.st_ino == number_;
    return same ? std::optional(static_cast<std::uint64_t>(named.st_size)) : std::nullopt;
}
