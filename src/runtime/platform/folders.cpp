#include "runtime/platform/folders.h"

#include <algorithm>
#include <cerrno>

#include <dlfcn.h>
#include <fcntl.h>
#include <link.h>
#include <sys/stat.h>
#include <unistd.h>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>

#include "runtime/ascii.h"
#include "runtime/report.h"

namespace fs = boost::filesystem;

namespace {

void Flush(const fs::path& path, int (*flush)(int descriptor)) {
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    int error = descriptor == -1 || flush(descriptor) != 0 ? errno : 0;
    if (descriptor != -1) close(descriptor);
    if (error == EINVAL) error = 0;  // A file system that has nothing to flush.
    if (error != 0) ThrowSystemError(Here(), "Cannot write '" + path.string() + "' to the disk", error);
}

}  // namespace

std::vector<std::string> ListFolder(const fs::path& folder) {
    std::vector<std::string> names;
    boost::system::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        names.push_back(entry->path().filename().string());
    const bool isMissing = error == boost::system::errc::no_such_file_or_directory;
    if (error && !isMissing) {
        throw ZOLT::IOException(Here(), "Cannot read folder '" + folder.string() + "': " + error.message());
    }
    std::sort(names.begin(), names.end());
    return names;
}

fs::path FindFileIgnoringCase(const fs::path& folder, const std::string& name) {
    boost::system::error_code error;
    if (fs::exists(folder / name, error)) return folder / name;
    const std::vector<std::string> names = ListFolder(folder);
    const auto found = std::find_if(names.begin(), names.end(), [&](const std::string& candidate) {
        return Ascii::EqualIgnoringCase(candidate, name);
    });
    return found == names.end() ? fs::path() : folder / *found;
}

fs::path AbsolutePath(const fs::path& path) {
    return path.is_absolute() ? path : fs::absolute(path);
}

void MakePrivateFolder(const fs::path& folder) {
    if (mkdir(folder.c_str(), 0700) != 0)
        ThrowSystemError(Here(), "Cannot make the folder '" + folder.string() + "'", errno);
}

void MakeWritable(const fs::path& file) {
    boost::system::error_code error;
    if (fs::status(file, error).permissions() & fs::owner_write) return;
    fs::permissions(file, fs::add_perms | fs::owner_write, error);
    if (error) ThrowSystemError(Here(), "Cannot make '" + file.string() + "' writable", error.value());
}

bool MayReadIn(const fs::path& folder) {
    return faccessat(AT_FDCWD, folder.c_str(), R_OK | X_OK, AT_EACCESS) == 0;
}

bool MayWriteIn(const fs::path& folder) {
    return faccessat(AT_FDCWD, folder.c_str(), W_OK | X_OK, AT_EACCESS) == 0;
}

bool MayRename(const fs::path& file) {
    struct stat own, folder;
    if (!MayWriteIn(file.parent_path()) || lstat(file.c_str(), &own) != 0) return false;
    if (stat(file.parent_path().c_str(), &folder) != 0) return false;
    const uid_t account = geteuid();
    return !(folder.st_mode & S_ISVTX) || account == 0 || account == own.st_uid || account == folder.st_uid;
}

void FlushToDisk(const fs::path& fileOrFolder) {
    Flush(fileOrFolder, &fsync);
}

void FlushFileSystem(const fs::path& folder) {
    Flush(folder, &syncfs);
}

fs::path ExecutablePath() {
    boost::system::error_code error;
    return fs::read_symlink("/proc/self/exe", error);
}

namespace {

fs::path FindEngineFolder() {
    Dl_info ignored;
    void* found = nullptr;
    dladdr1(reinterpret_cast<const void*>(&EngineFolder), &ignored, &found, RTLD_DL_LINKMAP);
    const auto* const library = static_cast<const link_map*>(found);
    // Linked into the host program, the engine has no name of its own.
    const fs::path file = library && *library->l_name ? library->l_name : ExecutablePath();
    boost::system::error_code unknown;  // what is thrown here would end the host before its main function
    return (file.is_absolute() ? file : fs::current_path(unknown) / file).lexically_normal().parent_path();
}

/// Found while the library is loaded: its path can be a relative one, and daemons go to another folder.
const fs::path& engineFolder = *new fs::path(FindEngineFolder());

}  // namespace

fs::path EngineFolder() {
    return engineFolder;
}
