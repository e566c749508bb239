#include "api/packages/auto_import.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include <boost/filesystem/operations.hpp>

#include <dunex/exception.h>
#include <dunex/internal_exception.h>

#include "api/packages/import.h"
#include "api/packages/known_messages.h"
#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/files.h"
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
        const bool isMeant = Ascii::ToLower(file.extension().string()) == extension && !IsLeftByMac(file);
        if (isMeant && fs::is_regular_file(file, error)) files.push_back(file);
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

/// False when another process is importing it. The package keeps its name until all of it has arrived.
bool ImportOnce(MtfProgress* progress, const fs::path& package) {
    if (!fs::exists(package)) return true;  // another host has just imported it
    if (!MayRename(package) || !MayImport()) {
        throw ZOLT::PermissionException(Here(), "This account may not import or rename it");
    }
    ScopedExclusiveFileLock lock(package.string());
    if (!lock.LockWithin(std::chrono::milliseconds(100))) return false;
    if (!fs::exists(package)) return true;

    const std::string identity = IdentityOf(package);
    const int status = ImportPackage(progress, package).status;
    if (status != 0) throw ZOLT::Exception(Here(), "Its import has ended with " + std::to_string(status));
    if (IdentityOf(package) != identity) return true;  // a newer one has taken its name, and is the next
    const fs::path done = package.string() + ".done";
    if (fs::equivalent(package, done) && !fs::is_symlink(done)) {
        fs::remove(package);  // a second name of that file, which a rename would leave or spoil
    } else {
        fs::rename(package, done);
    }
    ForgetKnownMessages();
    return true;
}

bool IsBeingUpdated(const std::exception& failure) {
    const auto* const known = dynamic_cast<const Exception*>(&failure);
    return known && known->code == Status::kBeingUpdated;
}

}  // namespace

void ImportWaitingPackages(MtfProgress* progress) {
    const fs::path folder = ImportFolder();
    RemoveForgottenLocks(folder);
    std::set<std::pair<fs::path, std::string>> tried;  // names, and the identity of what had them
    std::vector<fs::path> waiting = FilesWith(kPackage, folder);
    for (std::size_t next = 0; next < waiting.size();) {
        const fs::path package = waiting[next++];
        if (!tried.emplace(package, IdentityOf(package)).second) continue;
        try {
            if (!ImportOnce(progress, package)) return;
            waiting = FilesWith(kPackage, folder);  // some arrive during an import
            next = 0;
        } catch (const std::exception& failure) {
            Log_WriteAt(Here(), "The package '%s' waits for the next start. %s", package.c_str(),
                        failure.what());
            if (IsBeingUpdated(failure)) return;
        }
    }
}

bool IsPackageImportRunning() {
    return !FilesWith(kLock, ImportFolder()).empty();
}

}  // namespace Dunex::Engine
