#include <algorithm>
#include <string>
#include <vector>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/import_schemas.h"
#include "zireru4/store/definition/standard.h"
#include "zireru4/store/schema_folder_update.h"
#include "zireru4/store/store_files.h"

// Prepared store files are a whole baseline folder of another installation.

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

constexpr char kRefusal[] = "Cannot import .bin2 file.";

/// Looks without a lock and creates nothing: the folder may lie on a medium that cannot be written.
template <class Root>
std::unique_ptr<MappedStore> OpenPrepared(const fs::path& file, ErrorHandler::IErrorHandler& errors) {
    if (!fs::exists(file)) {
        errors.Fatal(Here(),
                     std::string(kRefusal) + " The " + file.filename().string() + " file is missing.");
    }
    std::unique_ptr<MappedStore> store = MappedStore::Open<Root>(file, MappedStore::Access::Read);
    if (!store || store->DataVersion() != kDataVersion) {
        errors.Fatal(Here(), std::string(kRefusal) + " The file was created with another version of Dunex.");
    }
    return store;
}

/// What a deleted baseline or a killed import has left at the place goes first. The name may come out of a
/// store from outside.
bool IsTaken(const fs::path& schemaFolder, const std::string& name) {
    if (IsPlainFileName(name)) RemoveBaselineFolderIfUnlocked(schemaFolder / name);
    return fs::exists(schemaFolder / name);
}

void CheckPrepared(const fs::path& source, const fs::path& schemaFolder,
                   ErrorHandler::IErrorHandler& errors) {
    const auto store = OpenPrepared<SchemaData>(source / "schemadata.bin2", errors);
    const auto* baseline = store->FindRoot<SchemaData>();
    if (!baseline) errors.Fatal(Here(), std::string(kRefusal) + " It holds no message standard.");

    Dunex::Engine::SchemaReference identity;
    identity.organization = baseline->organization.View();
    identity.standard = baseline->standard.View();
    identity.version = baseline->version.View();
    if (IsTaken(schemaFolder, MakeStandardKey(identity))) {
        errors.Fatal(Here(), std::string(kRefusal) + " The " + identity.standard + "_" + identity.version +
                                 " baseline is already imported. Please delete it before proceeding.");
    }
    for (const auto& message : baseline->messages) {
        OpenPrepared<Definition::Standard>(SchemaManager::StandardFolder(source, *message) / "standard.bin2",
                                           errors);
    }
}

/// Files and folders, without the schema data store in all its stages. Links and devices stay behind, too.
void CopyFolder(const fs::path& source, const fs::path& destination) {
    fs::create_directories(destination);
    for (const std::string& name : ListFolder(source)) {
        const fs::file_type type = fs::symlink_status(source / name).type();
        if (type == fs::directory_file) CopyFolder(source / name, destination / name);
        if (type != fs::regular_file || name.starts_with("schemadata.")) continue;
        ReplaceWithCopy(source / name, destination / name);
        MakeWritable(destination / name);
    }
}

/// A baseline that was not accepted yet and has no templates of users.
void MakeNew(SchemaManager& store) {
    std::vector<fs::path> templates;
    SchemaManager::WriteScope scope(store);
    store.Root().committed = false;
    for (const auto& message : store.Root().messages) {
        for (const auto& record : message->templates) {
            if (record->type == 'I') templates.push_back(store.FindTemplateFile(*record));
        }
        message->PruneTemplates();
    }
    scope.Commit();
    for (const fs::path& file : templates) fs::remove(file);
}

}  // namespace

bool ImportPreparedStores(Dunex::Engine::MtfProgress* progress, ErrorHandler::IErrorHandler& errors,
                          std::unique_ptr<SchemaManager>& store, const fs::path& sourceFolder,
                          const fs::path& schemaFolder) {
    if (!progress) return false;
    const fs::path source = AbsoluteFolder(sourceFolder);
    CheckPrepared(source, schemaFolder, errors);

    const fs::path destination = schemaFolder / source.filename();
    const fs::path newStore = destination / "schemadata.unc2";
    const auto refuse = [&] {
        throw fs::filesystem_error("Cannot import prepared stores", source, destination,
                                   make_error_code(boost::system::errc::file_exists));
    };
    // Before there is a lock file: with one, the folder would count as ours and be cleaned up.
    if (IsTaken(schemaFolder, source.filename().string())) refuse();
    const BaselineUpdate update(newStore);
    if (!fs::create_directories(destination)) refuse();  // another process was faster
    try {
        // Under this name, and before everything else: what a killed process leaves goes at the next start.
        ReplaceWithCopy(source / "schemadata.bin2", newStore);
        CopyFolder(source, destination);
        auto copy = std::make_unique<SchemaManager>(errors, newStore);
        MakeNew(*copy);
        copy->Unlock();
        store = std::move(copy);
    } catch (...) {
        fs::remove_all(destination);
        throw;
    }
    return true;
}

}  // namespace Zireru4
