#pragma once

#include <functional>
#include <memory>
#include <string>

#include <boost/filesystem/path.hpp>

#include <dunex/identifiers.h>
#include <dunex/results.h>

#include "zireru4/store/baseline_import.h"

namespace Zireru4 {

/// Builds the definition that the schema files of a folder describe, and adds it to an import. Whatever is
/// wrong with them is thrown: then the import must not be accepted.
void ImportSchemas(Dunex::Engine::MtfProgress* progress, BaselineImport& import,
                   const Dunex::Engine::SchemaReference& identity,
                   const boost::filesystem::path& schemaFiles);

/// Does the same with the schemas that an earlier import has kept. False when they are damaged or refused;
/// all else, such as a full disk, is thrown.
bool ImportKeptSchemas(Dunex::Engine::MtfProgress* progress, BaselineImport& import,
                       const ListedImport& kept);

/// Makes the definition in the folder of an import anew, from the schemas that lie beside it. False and
/// thrown as above.
bool MendDefinition(const boost::filesystem::path& importFolder);

/// Whether the standard may come; one that was only offered gives way to it.
using MakeRoom = std::function<bool(const std::string& catalogueId)>;

/// Begins the import of a folder with prepared store files: a whole baseline folder of another installation.
/// Refusals are fatal, also that of a standard for which there is no room: of two folders with one standard
/// only one counts, however they are called.
std::unique_ptr<BaselineImport> ImportPreparedStores(const boost::filesystem::path& sourceFolder,
                                                     const boost::filesystem::path& schemaFolder,
                                                     const MakeRoom& makeRoom);

}  // namespace Zireru4
