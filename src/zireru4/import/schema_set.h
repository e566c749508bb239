#pragma once

#include <boost/filesystem/path.hpp>

#include <dunex/identifiers.h>

#include "runtime/error_handler.h"
#include "zireru4/store/standard_manager.h"

namespace Zireru4::Storage {

/// Which standard the schemas of a folder describe.
Dunex::Engine::SchemaReference ReadStandardInfo(const boost::filesystem::path& folder,
                                                ErrorHandler::IErrorHandler& errors);

/// Reads the four schema files of a folder into the standard, and the default variables beside the folder
/// into the settings.
void ReadSchemaSet(const boost::filesystem::path& folder, StandardManager& store,
                   ErrorHandler::IErrorHandler& errors);

}  // namespace Zireru4::Storage
