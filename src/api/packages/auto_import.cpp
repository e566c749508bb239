#include "api/packages/auto_import.h"

#include <algorithm>
#include <chrono>
#include <string>
#include <vector>

#include <boost/filesystem/operations.hpp>

#include <dunex/exception.h>

#include "api/packages/import.h"
#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/platform/folders.h"
#include "runtime/scoped_file_lock.h"

namespace fs = boost::filesystem;

namespace Dunex::Engine {

namespace {

constexpr char kPackage[] = ".icp";
constexpr char kLock[] = ".lock";

fs::path ImportFolder() {
    LoadConfiguration();
    return GetConfigPath(GetConfiguration(), ConfigKeys::kZoltData, "") / "import";
}

/// By name; letter case does not count in the extension. Nothing else than files: a pipe would be waited for.
std::vector<fs::path> FilesWith(const std::string& extension, const fs::path& folder) {
    std::vector<fs::path> files;
    if (!fs::is_directory(folder)) return files;
    for (const std::string& name : ListFolder(folder)) {
        const fs::path file = folder / name;
        if (Ascii::ToLower(file.extension().string()) == extension && fs::is_regular_file(file)) {
            files.push_back(file);
        }
    }
    return files;
}

/// A process that was killed leaves its lock file. Who holds the lock for a moment removes it.
void RemoveForgottenLocks(const fs::path& folder) {
    for (const fs::path& file : FilesWith(kLock, folder)) {
        const fs::path package = folder / file.stem();
        if (file.extension() != kLock || Ascii::ToLower(package.extension().string()) != kPackage) continue;
        ScopedExclusiveFileLock(package.string()).TryLock();
    }
}

void ImportOnce(MtfProgress* progress, const fs::path& package) {
    ScopedExclusiveFileLock lock(package.string());
    const bool isOurs = lock.LockWithin(std::chrono::milliseconds(100));
    if (!isOurs || !fs::exists(package)) return;  // somebody imports it, or has done so

    const int status = ImportFile(progress, package.string(), true).status;
    fs::rename(package, package.string() + ".done");
    if (status < 0) throw Exception(40041, "ImportMissionFile", status, "");
}

}  // namespace

void ImportWaitingPackages(MtfProgress* progress) try {
    const fs::path folder = ImportFolder();
    RemoveForgottenLocks(folder);
    for (const fs::path& package : FilesWith(kPackage, folder)) ImportOnce(progress, package);
} catch (const Exception&) {
    // It is in the log. What was not reached waits for the next host.
}

bool IsPackageImportRunning() {
    return !FilesWith(kLock, ImportFolder()).empty();
}

}  // namespace Dunex::Engine
