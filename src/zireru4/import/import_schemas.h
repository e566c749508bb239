#pragma once

#include <memory>

#include <boost/filesystem/path.hpp>

#include <dunex/results.h>

#include "runtime/error_handler.h"
#include "zireru4/store/schema_manager.h"

namespace Zireru4 {

/// Imports the schema files of a folder as an uncommitted baseline below `schemaFolder`; `store` is the open
/// store of the baseline, or empty, and receives the new one. False when a file is missing. What was
/// committed before stays as it is until SchemaManager::Commit; after a failure `store` does, too.
///
/// `reimport`: the files are the backup that lies in the folder of their standard, and the standard stays
/// there.
bool ImportSchemas(Dunex::Engine::MtfProgress* progress, ErrorHandler::IErrorHandler& errors,
                   std::unique_ptr<SchemaManager>& store, const boost::filesystem::path& schemaFiles,
                   const boost::filesystem::path& schemaFolder, bool reimport);

/// Imports a folder with prepared store files, in the same way. Refusals are fatal. False without a progress
/// object.
bool ImportPreparedStores(Dunex::Engine::MtfProgress* progress, ErrorHandler::IErrorHandler& errors,
                          std::unique_ptr<SchemaManager>& store, const boost::filesystem::path& sourceFolder,
                          const boost::filesystem::path& schemaFolder);

}  // namespace Zireru4
