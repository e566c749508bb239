#include "runtime/platform/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

FolderLock::FolderLock(const boost::filesystem::path& folder)
    : descriptor_(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC)) {
    struct stat status;
    isHeld_ = descriptor_ != -1 && fstat(descriptor_, &status) == 0 && status.st_uid == geteuid() &&
              flock(descriptor_, LOCK_EX | LOCK_NB) == 0;
}

FolderLock::~FolderLock() {
    if (descriptor_ != -1) close(descriptor_);
}
