#pragma once

#include <string>

#include <boost/filesystem/path.hpp>

#include <dunex/identifiers.h>

#include "runtime/error_handler.h"

namespace Zireru4 {

/// Which standard the schemas of a folder describe: what the target namespace of "messages.xsd" says. Fatal
/// for a file without a schema.
Dunex::Engine::SchemaReference ReadStandardInfo(const boost::filesystem::path& folder,
                                                ErrorHandler::IErrorHandler& errors);

/// Names the folder of a standard: organization, version and standard, joined by "_".
std::string MakeStandardKey(const Dunex::Engine::SchemaReference& standard);

/// Standard and version, as users read them.
std::string MakeStandardTitle(const Dunex::Engine::SchemaReference& standard);

}  // namespace Zireru4
