#include "zireru4/import/import_schemas.h"

#include <string>

#include <boost/filesystem/operations.hpp>

#include <dunex/exception.h>

#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/schema_set.h"
#include "zireru4/import/store_records.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/store_files.h"

// An import builds new stores beside those that are in use, as ".tmp" files, and renames them to ".unc2" when
// they are complete. SchemaManager::Commit puts them in the place of the old ones. So a faulty schema, a full
// disk or a killed process costs nobody a definition.

namespace Zireru4 {

namespace fs = boost::filesystem;
using Dunex::Engine::SchemaReference;

namespace {

struct Folders {
    fs::path baseline;  ///< holds the schema data store
    fs::path standard;  ///< in it; holds the definition, its schemas and help pages
};

/// Names out of a schema become folders.
void CheckImportName(const std::string& name) {
    constexpr int kUnusableName = 30000;
    if (!IsPlainFileName(name)) throw Dunex::Engine::Exception(kUnusableName, "importSchemas", 0, name);
}

/// A standard that is known stays where it is. Another one may have brought its message along: the folder of
/// that one is not taken. Earlier engines appended a number to some folders: "LOGPLAN.1".
Folders ChooseFolders(const SchemaReference& identity, SchemaManager* store, const fs::path& schemaFiles,
                      const fs::path& schemaFolder, bool reimport) {
    if (reimport) return {schemaFiles.parent_path().parent_path(), schemaFiles.parent_path()};
    const fs::path baseline = store ? store->BaselineFolder() : schemaFolder / MakeStandardKey(identity);
    const MessageData* message = store ? FindNamedMessage(store->Root(), identity.messageName) : nullptr;
    const fs::path known = message ? store->StandardFolder(*message) : "";
    return {baseline, known.stem() == identity.messageName ? known : baseline / identity.messageName};
}

void CreateFolder(const fs::path& folder, ErrorHandler::IErrorHandler& errors) {
    boost::system::error_code error;
    fs::create_directories(folder, error);
    if (!fs::is_directory(folder)) errors.Fatal(Here(), "Unable to create destination directory.");
}

/// Messages of earlier imports stay in the new schema data store, accepted or not.
void StageSchemaData(const fs::path& baselineFolder) {
    fs::remove(baselineFolder / "schemadata.tmp");
    for (const char* stage : {"schemadata.unc2", "schemadata.bin2"}) {
        if (!fs::exists(baselineFolder / stage)) continue;
        CopyNew(baselineFolder / stage, baselineFolder / "schemadata.tmp");
        return;
    }
}

/// While others use a deleted baseline it stays on the disk. Nothing of it comes back with a new import, nor
/// with a later re-import of what lies in its folder.
void ForgetIfDeleted(SchemaManager& store, const fs::path& newFolder) {
    SchemaData& baseline = store.Root();
    if (baseline.kind != RecordState::Deleted) return;
    for (const fs::path& folder : ListFolders(newFolder.parent_path())) {
        if (folder != newFolder) fs::remove_all(folder);
    }
    while (!baseline.messages.empty()) baseline.RemoveMessage(*baseline.messages.back());
    baseline.identifyingFields.clear();
}

void BuildStores(const SchemaReference& identity, const fs::path& schemaFiles, const Folders& folders,
                 ErrorHandler::IErrorHandler& errors) {
    StageSchemaData(folders.baseline);
    SchemaManager store(errors, folders.baseline / "schemadata.tmp");
    ForgetIfDeleted(store, folders.standard);
    const auto definition = StandardManager::Create(folders.standard / "standard.tmp");

    ApplyStandardIdentity(definition->Root(), identity);
    ReadSchemaSet(schemaFiles, *definition, errors);
    AddMessageRecords(store, definition->Root(), identity, folders.standard);
    store.Root().committed = false;

    store.ShrinkToFit();
    definition->ShrinkToFit();
}

bool AreSame(const fs::path& left, const fs::path& right) {
    boost::system::error_code missing;
    return fs::equivalent(left, right, missing);
}

void Compress(const fs::path& schemaFiles, const fs::path& folder, ErrorHandler::IErrorHandler& errors) {
    CreateFolder(folder, errors);
    for (const std::string name : kSchemaFiles) {
        GzipFile(FindFileIgnoringCase(schemaFiles, name), folder / (name + ".gz"));
    }
}

/// From these a later version of the engine builds the stores anew. They take the place of the old ones when
/// the import is accepted.
void KeepSchemas(const fs::path& schemaFiles, const fs::path& standardFolder,
                 ErrorHandler::IErrorHandler& errors) {
    const fs::path waiting = WaitingSchemas(standardFolder);
    fs::remove_all(waiting);
    Compress(schemaFiles, waiting, errors);
    const auto takeAlong = [&](const fs::path& file) {
        if (!fs::exists(file)) return;
        CopyNew(file, waiting / file.filename());
        MakeWritable(waiting / file.filename());
    };
    takeAlong(schemaFiles.parent_path() / kDefaultVariablesFile);
    if (!AreSame(schemaFiles, standardFolder)) return;
    for (const char* const name : kSchemaFiles)
        takeAlong(standardFolder / name);  // the host's own files stay
}

/// After a re-import; earlier engines kept them as plain files.
void CompressBackup(const fs::path& backup, ErrorHandler::IErrorHandler& errors) {
    Compress(backup, backup, errors);
    for (const fs::path& folder : {backup, backup.parent_path()}) {
        for (const char* name : kSchemaFiles) fs::remove(folder / name);
    }
}

}  // namespace

bool ImportSchemas(Dunex::Engine::MtfProgress* progress, ErrorHandler::IErrorHandler& errors,
                   std::unique_ptr<SchemaManager>& store, const fs::path& schemaFiles,
                   const fs::path& schemaFolder, bool reimport) {
    if (!FindSchemaFiles(schemaFiles).AreComplete()) {
        errors.Error(Here(), "Error importing folder " + schemaFiles.string() +
                                 ". All of the files messages.xsd, sets.xsd, fields.xsd and composites.xsd "
                                 "must be available.");
        return false;
    }
    const SchemaReference identity = ReadStandardInfo(schemaFiles, errors);
    const std::string title = MakeStandardTitle(identity);
    for (const std::string& name : {identity.messageName, title, MakeStandardKey(identity)}) {
        CheckImportName(name);
    }
    if (progress) progress->Report(0, (title + " - " + identity.messageName).c_str());

    const Folders folders = ChooseFolders(identity, store.get(), schemaFiles, schemaFolder, reimport);
    const fs::path newStore = folders.baseline / "schemadata.unc2";
    const BaselineUpdate update(newStore);
    CreateFolder(folders.standard, errors);

    BuildStores(identity, schemaFiles, folders, errors);
    if (reimport) {
        CompressBackup(schemaFiles, errors);
    } else {
        KeepSchemas(schemaFiles, folders.standard, errors);
    }
    // The records come last: they say that the definition is there. Commit brings both safely to the disk.
    fs::rename(folders.standard / "standard.tmp", folders.standard / "standard.unc2");
    fs::rename(folders.baseline / "schemadata.tmp", newStore);
    StageImportOrder(folders.standard);

    store = std::make_unique<SchemaManager>(errors, newStore);
    store->Unlock();
    return true;
}

}  // namespace Zireru4
