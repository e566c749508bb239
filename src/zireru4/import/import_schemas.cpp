#include "zireru4/import/import_schemas.h"

#include <algorithm>
#include <new>
#include <string>

#include <boost/filesystem/operations.hpp>
#include <boost/interprocess/exceptions.hpp>
#include <boost/system/system_error.hpp>
#include <libxml/xmlerror.h>

#include "runtime/default_variables.h"
#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/import/builders.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/store_records.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;
using Dunex::Engine::MtfProgress;
using Dunex::Engine::SchemaReference;

namespace {

constexpr std::size_t kNewStoreSize = 15'000'000;

/// Lies beside the folder with the schemas of a standard, among them, or in both places. An import keeps it
/// in the same way: in its own folder, and with the schemas.
constexpr char kDefaultVariablesFile[] = "Zolt-Default-Variables.xml";

std::unique_ptr<MappedStore> BuildDefinition(const SchemaReference& identity, const fs::path& schemaFiles,
                                             const fs::path& file) {
    auto definition = MappedStore::Create<Definition::Standard>(file, kNewStoreSize);
    ApplyStandardIdentity(definition->MakeRoot<Definition::Standard>(), identity);
    ImportElementalFields(FindFileIgnoringCase(schemaFiles, "fields.xsd"), *definition);
    ImportCompositeFields(FindFileIgnoringCase(schemaFiles, "composites.xsd"), *definition);
    ImportSets(FindFileIgnoringCase(schemaFiles, "sets.xsd"), *definition);
    ImportMessages(FindFileIgnoringCase(schemaFiles, "messages.xsd"), *definition);
    for (const fs::path& folder : {schemaFiles.parent_path(), schemaFiles}) {
        const fs::path variables = folder / kDefaultVariablesFile;
        if (exists(variables)) Dunex::ImportDefaultVariables(variables);
    }
    definition->ShrinkToFit();
    return definition;
}

void TakeAlong(const fs::path& file, const fs::path& folder) {
    const fs::path copy = folder / file.filename();
    if (!fs::is_regular_file(file) || fs::exists(copy)) return;
    ReplaceWithCopy(file, copy);  // on the disk when it returns
    MakeWritable(copy);
}

/// Stylesheets of a host lie in the folder of the last edition, with what they read. Its schemas do only when
/// they are what is imported.
void TakeHostFilesAlong(const fs::path& lastEdition, const fs::path& schemaFiles, const fs::path& folder) {
    boost::system::error_code isMissing;
    if (!fs::is_directory(lastEdition, isMissing)) return;
    const bool isSource = fs::equivalent(lastEdition, schemaFiles, isMissing);
    for (const fs::path name : ListFolder(lastEdition)) {
        const bool isSchema = std::ranges::find(kSchemaFiles, name) != std::end(kSchemaFiles);
        const bool isOfHost =
            name.extension() == ".xsl" || name.extension() == ".xml" || name.extension() == ".xsd";
        if (isOfHost && (isSource || !isSchema)) TakeAlong(lastEdition / name, folder);
    }
}

void AddSchemaSet(BaselineImport& target, const SchemaReference& identity, const fs::path& schemaFiles,
                  const fs::path& lastEdition) {
    target.Add(identity.messageName, [&](const fs::path& folder) {
        std::vector<std::string> messages;
        const fs::path file = DefinitionStore(folder);
        {
            const auto definition = BuildDefinition(identity, schemaFiles, file);
            const auto& standard = *definition->FindRoot<Definition::Standard>();
            AddMessageRecords(target.Root(), standard, identity);
            for (const auto& format : standard.messageFormats) messages.emplace_back(format->name);
        }
        FlushToDisk(file);
        KeepSchemas(schemaFiles, folder);
        TakeAlong(schemaFiles / kDefaultVariablesFile, folder / "backup");
        TakeAlong(schemaFiles.parent_path() / kDefaultVariablesFile, folder);
        TakeHostFilesAlong(lastEdition, schemaFiles, folder);
        return messages;
    });
}

/// What lay in the folder from which an import was made.
void UnpackSource(const fs::path& importFolder, const fs::path& target) {
    UnpackSchemas(importFolder, target);
    TakeAlong(importFolder / "backup" / kDefaultVariablesFile, target);
}

void Tell(MtfProgress* progress, const SchemaReference& identity) {
    if (progress) progress->Report(0, (MakeStandardTitle(identity) + " - " + identity.messageName).c_str());
}

fs::path FolderOfLastEdition(BaselineImport& import, const std::string& schemaSet) {
    const ImportData* const last = import.Root().FindImportOf(schemaSet);
    return last ? import.BaselineFolder() / std::string(last->folder) : fs::path();
}

template <class... Kinds> bool IsOneOf(const std::exception& failure) {
    return (dynamic_cast<const Kinds*>(&failure) || ...);
}

/// False when `read` fails because of what the kept schemas say. That the system fails says nothing about
/// them.
bool AreUsable(const fs::path& importFolder, const std::function<void()>& read) try {
    xmlResetLastError();
    read();
    return true;
} catch (const std::exception& failure) {
    if (IsOneOf<std::bad_alloc, boost::interprocess::interprocess_exception, boost::system::system_error,
                ZOLT::IOException, ZOLT::NotFoundException, ZOLT::PermissionException>(failure))
        throw;
    const xmlError* const ofXml = xmlGetLastError();
    if (ofXml && ofXml->code == XML_ERR_NO_MEMORY) throw std::bad_alloc();
    ReportError(Here(), "Cannot import again " + importFolder.string() + ": " + failure.what());
    return false;
}

}  // namespace

void ImportSchemas(MtfProgress* progress, BaselineImport& import, const SchemaReference& identity,
                   const fs::path& schemaFiles) {
    Tell(progress, identity);
    AddSchemaSet(import, identity, schemaFiles, FolderOfLastEdition(import, identity.messageName));
}

bool ImportKeptSchemas(MtfProgress* progress, BaselineImport& import, const ListedImport& kept) {
    const fs::path folder = import.BaselineFolder() / kept.folder;
    ReportError(Here(), "Reimporting schema from backup: " + (folder / "backup").string());
    const WorkFolder schemas(folder);
    SchemaReference identity;
    const auto readIdentity = [&] {
        UnpackSource(folder, schemas.path);
        identity = ReadStandardInfo(schemas.path);
    };
    if (!AreUsable(folder, readIdentity)) return false;
    Tell(progress, identity);  // outside: the host may throw what it likes
    return AreUsable(folder, [&] { AddSchemaSet(import, identity, schemas.path, folder); });
}

bool MendDefinition(const fs::path& importFolder) {
    RequireKeptSchemas(importFolder);  // what is missing may still come, such as with a copy of the site
    ReportError(Here(), "The definition cannot be read and is made anew: " + importFolder.string());
    const fs::path file = importFolder / "standard.tmp";
    const bool isMade = AreUsable(importFolder, [&] {
        const WorkFolder schemas(importFolder);
        UnpackSource(importFolder, schemas.path);
        BuildDefinition(ReadStandardInfo(schemas.path), schemas.path, file);
    });
    if (isMade) ReplaceFile(file, DefinitionStore(importFolder));
    return isMade;
}

}  // namespace Zireru4
