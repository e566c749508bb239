#include <string>

#include <boost/filesystem/exception.hpp>
#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/import/import_schemas.h"
#include "zireru4/store/definition/standard.h"
#include "zireru4/store/schema_folder_update.h"
#include "zireru4/store/schema_manager.h"
#include "zireru4/store/store_files.h"

// Prepared store files are a whole baseline folder of another installation.

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

constexpr char kRefusal[] = "Cannot import .bin2 file.";

/// Looks without a lock and creates nothing: the folder may lie on a medium that cannot be written.
template <class Root> std::unique_ptr<MappedStore> OpenPrepared(const fs::path& file) {
    if (!fs::exists(file)) {
        ReportAndThrow(Here(),
                       std::string(kRefusal) + " The " + file.filename().string() + " file is missing.");
    }
    std::unique_ptr<MappedStore> store = OpenStore<Root>(file);
    if (!store) {
        ReportAndThrow(Here(),
                       std::string(kRefusal) + " The file was created with another version of Dunex.");
    }
    return store;
}

/// What a deleted baseline or a killed import has left at the place goes first. The name may come out of a
/// store from outside.
bool IsTaken(const fs::path& schemaFolder, const std::string& name) {
    if (IsPlainFileName(name)) RemoveBaselineFolderIfUnlocked(schemaFolder / name);
    return fs::exists(schemaFolder / name);
}

void CheckPrepared(const fs::path& source, const SchemaData& baseline, const fs::path& schemaFolder,
                   const MakeRoom& makeRoom) {
    for (const ImportData& import : baseline.imports) {
        const std::string folder(import.folder);
        if (!IsPlainFileName(folder)) throw ZOLT::Exception(Here(), "Not a standard folder: " + folder);
        if (!import.isRefused) OpenPrepared<Definition::Standard>(DefinitionStore(source / folder));
    }
    if (!makeRoom(std::string(baseline.zoroId)) || IsTaken(schemaFolder, MakeStandardKey(baseline))) {
        ReportAndThrow(Here(), std::string(kRefusal) + " The " + std::string(baseline.standard) + "_" +
                                   std::string(baseline.version) +
                                   " baseline is already imported. Please delete it before proceeding.");
    }
}

/// Files and folders. Links and devices stay behind, and so do stores and the order of imports in all stages:
/// the import makes its own.
void CopyFolder(const fs::path& source, const fs::path& destination) {
    fs::create_directories(destination);
    for (const std::string& name : ListFolder(source)) {
        const fs::file_type type = fs::symlink_status(source / name).type();
        if (type == fs::directory_file) CopyFolder(source / name, destination / name);
        const bool isOurs =
            name.starts_with("schemadata.") || name.starts_with("importing.") || name == kImportOrderFile;
        if (type != fs::regular_file || isOurs) continue;
        ReplaceWithCopy(source / name, destination / name);
        MakeWritable(destination / name);
    }
}

/// Templates of users stay where they were made.
void RemoveOwnTemplates(SchemaData& baseline, const fs::path& folder) {
    const auto remove = [&](const TemplateData& record) {
        if (record.IsOwn()) fs::remove(SchemaManager::FindTemplateFile(folder, record));
        return record.IsOwn();
    };
    for (const auto& message : baseline.messages) message->RemoveTemplates(remove);
}

}  // namespace

std::unique_ptr<BaselineImport> ImportPreparedStores(const fs::path& sourceFolder,
                                                     const fs::path& schemaFolder, const MakeRoom& makeRoom) {
    const fs::path source = AbsoluteFolder(sourceFolder);
    const auto prepared = OpenPrepared<SchemaData>(AcceptedStore(source));
    CheckPrepared(source, *prepared->FindRoot<SchemaData>(), schemaFolder, makeRoom);

    const fs::path destination = schemaFolder / source.filename();
    const auto refuse = [&] {
        throw fs::filesystem_error("Cannot import prepared stores", source, destination,
                                   make_error_code(boost::system::errc::file_exists));
    };
    // Before there is a lock file: with one, the folder would count as ours and be cleaned up.
    if (IsTaken(schemaFolder, source.filename().string())) refuse();
    auto import = std::make_unique<BaselineImport>(destination, prepared.get());
    if (!import->IsNew()) refuse();  // another process was faster
    CopyFolder(source, destination);
    RemoveOwnTemplates(import->Root(), destination);
    return import;
}

}  // namespace Zireru4
