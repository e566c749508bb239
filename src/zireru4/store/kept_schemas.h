#pragma once

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"

// The schemas of a standard, compressed in the folder "backup" beside its definition: a later version of the
// engine imports them again.

namespace Zireru4 {

/// Where an import puts its schemas until it is accepted. What is not compressed there moves to the
/// standard's folder.
boost::filesystem::path WaitingSchemas(const boost::filesystem::path& standardFolder);

/// Those that wait take the place of the old ones. A killed call can be made again.
void AcceptSchemas(const boost::filesystem::path& standardFolder);

/// Schemas are there, but their import has failed, or they are damaged. Importing the standard again mends
/// it.
bool LacksDefinition(const boost::filesystem::path& standardFolder);

/// Whether one of the standards of a baseline has kept schemas.
bool KeepsSchemas(const boost::filesystem::path& baselineFolder);

enum class KeptSchemas { None, Unpacked, Damaged };

/// Puts the four files into the folder "backup" as plain files. The log names one that is damaged or missing.
KeptSchemas UnpackSchemas(const boost::filesystem::path& standardFolder, ErrorHandler::IErrorHandler& errors);

}  // namespace Zireru4
