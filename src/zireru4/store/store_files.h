#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"

// The files of a baseline folder, which holds a schema data store, and of the standard folders in it. A store
// passes through stages: ".tmp" while an import builds it, ".unc2" until the import is accepted, ".bin2" in
// use.

namespace Zireru4 {

/// The schemas of a standard. Where they are kept, the last one shows that the others are there.
inline constexpr const char* kSchemaFiles[] = {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"};

/// Lies beside the folder with the schemas of a standard, and in the folder of its definition.
inline constexpr char kDefaultVariablesFile[] = "Zolt-Default-Variables.xml";

/// Three times a failure is reported and tried again; the fourth goes to the caller.
void RemoveWithRetry(const boost::filesystem::path& file, ErrorHandler::IErrorHandler& errorHandler,
                     const std::string& message);

/// Says that a baseline is deleted, also when its store cannot be read any more.
boost::filesystem::path DeletionMark(const boost::filesystem::path& baselineFolder);

/// Removes what an import that was not accepted, or a change that was not finished, has left in a baseline
/// folder.
void RemoveStages(const boost::filesystem::path& baselineFolder, ErrorHandler::IErrorHandler& errorHandler);

/// Removes the ".tmp" folders in which killed processes have made help pages. Nobody else may use the
/// baseline.
void RemoveWorkFolders(const boost::filesystem::path& baselineFolder);

/// Absolute, and one text for each folder: without ".", ".." and a "/" at the end.
boost::filesystem::path AbsoluteFolder(const boost::filesystem::path& folder);

/// The folders in a folder, in the order of their names.
std::vector<boost::filesystem::path> ListFolders(const boost::filesystem::path& folder);

}  // namespace Zireru4
