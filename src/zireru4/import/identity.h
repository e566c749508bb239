#pragma once

#include <string>

#include <boost/filesystem/path.hpp>

#include <dunex/identifiers.h>

#include "zireru4/store/store_files.h"

namespace Zireru4 {

/// Which standard the schemas of a folder describe: what the target namespace of "messages.xsd" says. Fatal
/// for a file without a schema.
Dunex::Engine::SchemaReference ReadStandardInfo(const boost::filesystem::path& folder);

/// Where the baseline of a standard lies when it is new. Throws Dunex::Engine::Exception 30000 when a name
/// out of the schema cannot be that of a folder.
boost::filesystem::path BaselineFolderFor(const Dunex::Engine::SchemaReference& standard,
                                          const boost::filesystem::path& schemaFolder);

/// Standard and version, as users read them.
std::string MakeStandardTitle(const Dunex::Engine::SchemaReference& standard);

}  // namespace Zireru4
