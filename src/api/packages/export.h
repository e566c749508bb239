#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

#include <dunex/results.h>

namespace Dunex::Engine {

/// Writes a configuration package with the messages, each named as zoroId + ":" + mtfId + className, or with
/// all for none. Answers what it leaves out because definition files are missing or cannot be read.
/// `proceed` becomes false when the host stops the export or the package cannot be written; then there is
/// none.
std::vector<std::string> ExportPackage(const boost::filesystem::path& package,
                                       const std::vector<std::string>& messages, MtfProgress* progress,
                                       bool& proceed);

}  // namespace Dunex::Engine
