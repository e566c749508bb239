#include "api/packages/auto_import.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <string>
#include <vector>

#include <boost/filesystem/operations.hpp>

#include <dunex/internal_exception.h>

#include "api/packages/import.h"
#include "api/packages/known_messages.h"
#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/scoped_file_lock.h"
#include "runtime/source_location.h"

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
std::vector<fs::path> FilesWith(const std::string& extension, const fs::path& folder) try {
    std::vector<fs::path> files;
    boost::system::error_code error;  // of a folder that this account may not enter
    if (!fs::is_directory(folder, error)) return files;
    for (const std::string& name : ListFolder(folder)) {
        const fs::path file = folder / name;
        if (Ascii::ToLower(file.extension().string()) == extension && fs::is_regular_file(file, error)) {
            files.push_back(file);
        }
    }
    return files;
} catch (const ZOLT::IOException& failure) {
    Log_WriteAt(Here(), "%s", failure.what());
    return {};
}

/// A process that was killed leaves its lock file. Who holds the lock for a moment removes it.
void RemoveForgottenLocks(const fs::path& folder) {
    for (const fs::path& file : FilesWith(kLock, folder)) {
        const fs::path package = folder / file.stem();
        if (file.extension() != kLock || Ascii::ToLower(package.extension().string()) != kPackage) continue;
        try {
            ScopedExclusiveFileLock(package.string()).TryLock();
        } catch (const std::exception&) {  // that of another account, for which the package then waits
        }
    }
}

/// Some accounts only read definitions.
bool MayImport() {
    const fs::path standards = GetConfigPath(GetConfiguration(), ConfigKeys::kSchemaPath, "");
    const fs::path catalogues = GetConfigPath(GetConfiguration(), ConfigKeys::kDatabasePath, ".");
    return std::ranges::any_of(std::array{standards, catalogues}, [](const fs::path& folder) {
        return !folder.empty() && (!fs::exists(folder) || MayWriteIn(folder));
    });
}

/// The package keeps its name until all of it has arrived.
void ImportOnce(MtfProgress* progress, const fs::path& package) {
    if (!fs::exists(package)) return;  // another host has just imported it
    if (!MayRename(package) || !MayImport()) {
        throw ZOLT::PermissionException(Here(), "This account may not import or rename it");
    }
    ScopedExclusiveFileLock lock(package.string());
    const bool isOurs = lock.LockWithin(std::chrono::milliseconds(100));
    if (!isOurs || !fs::exists(package)) return;  // somebody imports it, or has done so

    const int status = ImportPackage(progress, package).status;
    if (status != 0) throw ZOLT::Exception(Here(), "Its import has ended with " + std::to_string(status));
    fs::rename(package, package.string() + ".done");
    ForgetKnownMessages();
}

}  // namespace

void ImportWaitingPackages(MtfProgress* progress) {
    const fs::path folder = ImportFolder();
    RemoveForgottenLocks(folder);
    for (const fs::path& package : FilesWith(kPackage, folder)) {
        try {
            ImportOnce(progress, package);
        } catch (const std::exception& failure) {
            Log_WriteAt(Here(), "The package '%s' waits for the next start. %s", package.c_str(),
                        failure.what());
        }
    }
}

bool IsPackageImportRunning() {
    return !FilesWith(kLock, ImportFolder()).empty();
}

}  // namespace Dunex::Engine
