#include "runtime/platform/same_file.h"

#include <sys/stat.h>

bool IsSameFile(const boost::filesystem::path& file, int descriptor) {
    struct stat named, open;
    return stat(file.c_str(), &named) == 0 && fstat(descriptor, &open) == 0 && named.st_dev == open.st_dev &&
           named.st_ino == open.st_ino;
}
