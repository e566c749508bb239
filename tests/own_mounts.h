#pragma once

#include <string>

#include <boost/filesystem/operations.hpp>
#include <sched.h>
#include <sys/mount.h>

// For a process of a test: what it mounts, nobody else sees, and all of it goes with the process. Answers
// false where this account may not mount.

inline bool BeginOwnMounts() {
    return unshare(CLONE_NEWNS) == 0 && mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}

/// While it is there, the folder around it can be renamed, but not removed. So it is on a network drive while
/// somebody has a file in it open.
inline bool MountInside(const boost::filesystem::path& folder) {
    create_directories(folder);
    return mount("none", folder.c_str(), "tmpfs", 0, nullptr) == 0;
}

/// Makes the process one in a container that has the folder from its image: folders in it cannot be renamed.
/// The other folder takes what is written.
inline bool TakeFromImage(const boost::filesystem::path& folder, const boost::filesystem::path& layers) {
    if (!BeginOwnMounts() || !MountInside(layers)) return false;
    create_directory(layers / "upper");
    create_directory(layers / "work");
    const std::string options = "lowerdir=" + folder.string() + ",upperdir=" + (layers / "upper").string() +
                                ",workdir=" + (layers / "work").string() + ",redirect_dir=off";
    return mount("none", folder.c_str(), "overlay", 0, options.c_str()) == 0;
}
