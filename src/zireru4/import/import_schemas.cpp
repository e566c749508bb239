#include "zireru4/import/import_schemas.h"

#include <algorithm>
#include <new>
#include <optional>
#include <string>

#include <boost/filesystem/operations.hpp>
#include <boost/interprocess/exceptions.hpp>
#include <libxml/xmlerror.h>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/schema_set.h"
#include "zireru4/import/store_records.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/standard_manager.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;
using Dunex::Engine::MtfProgress;
using Dunex::Engine::SchemaReference;

namespace {

std::unique_ptr<StandardManager> BuildDefinition(const SchemaReference& identity, const fs::path& schemaFiles,
                                                 const fs::path& file) {
    auto definition = StandardManager::Create(file);
    ApplyStandardIdentity(definition->Root(), identity);
    ReadSchemaSet(schemaFiles, *definition);
    definition->ShrinkToFit();
    return definition;
}

void TakeAlong(const fs::path& file, const fs::path& folder) {
    const fs::path copy = folder / file.filename();
    if (!fs::is_regular_file(file) || fs::exists(copy)) return;
    CopyNew(file, copy);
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
        const fs::path file = folder / "standard.bin2";
        {
            const auto definition = BuildDefinition(identity, schemaFiles, file);
            AddMessageRecords(target.Root(), definition->Root(), identity);
            for (const auto& format : definition->Root().messageFormats) messages.emplace_back(format->name);
        }
        FlushToDisk(file);
        KeepSchemas(schemaFiles, folder);
        TakeAlong(schemaFiles.parent_path() / kDefaultVariablesFile, folder);
        TakeHostFilesAlong(lastEdition, schemaFiles, folder);
        return messages;
    });
}

void Tell(MtfProgress* progress, const SchemaReference& identity) {
    if (progress) progress->Report(0, (MakeStandardTitle(identity) + " - " + identity.messageName).c_str());
}

fs::path FolderOfLastEdition(BaselineImport& import, const std::string& schemaSet) {
    for (const ImportData& listed : import.Root().imports) {
        if (listed.schemaSet == schemaSet) return import.BaselineFolder() / std::string(listed.folder);
    }
    return {};
}

/// False when `read` fails because of what the kept schemas say. That the system fails says nothing about
/// them.
bool AreUsable(const fs::path& importFolder, const std::function<void()>& read) {
    xmlResetLastError();
    try {
        read();
        return true;
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const boost::interprocess::interprocess_exception&) {
        throw;
    } catch (const boost::system::system_error&) {
        throw;
    } catch (const ZOLT::IOException&) {
        throw;
    } catch (const ZOLT::NotFoundException&) {
        throw;
    } catch (const ZOLT::PermissionException&) {
        throw;
    } catch (const std::exception& failure) {
        const xmlError* const ofXml = xmlGetLastError();
        if (ofXml && ofXml->code == XML_ERR_NO_MEMORY) throw std::bad_alloc();
        ReportError(Here(), "Cannot import again " + importFolder.string() + ": " + failure.what());
        return false;
    }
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
    std::optional<UnpackedSchemas> schemas;
    SchemaReference identity;
    const auto readIdentity = [&] {
        schemas.emplace(folder);
        identity = ReadStandardInfo(schemas->Folder());
    };
    if (!AreUsable(folder, readIdentity)) return false;
    Tell(progress, identity);  // outside: the host may throw what it likes
    return AreUsable(folder, [&] { AddSchemaSet(import, identity, schemas->Folder(), folder); });
}

bool MendDefinition(const fs::path& importFolder) {
    ReportError(Here(), "The definition is damaged and is made anew: " + importFolder.string());
    const fs::path file = importFolder / "standard.tmp";
    const bool isMade = AreUsable(importFolder, [&] {
        const UnpackedSchemas schemas(importFolder);
        BuildDefinition(ReadStandardInfo(schemas.Folder()), schemas.Folder(), file);
    });
    if (isMade) ReplaceFile(file, importFolder / "standard.bin2");
    return isMade;
}

}  // namespace Zireru4
