#pragma once

#include <map>
#include <string>

#include <boost/filesystem/path.hpp>

// The default variables of the settings, as a file hands them from one site to another:
//
//     <DefaultVariables><Name value="text"/>...</DefaultVariables>

namespace Dunex {

std::map<std::string, std::string> ReadDefaultVariables(const boost::filesystem::path& file);

/// Copies the variables of a file into the settings; one that is set keeps its value.
void ImportDefaultVariables(const boost::filesystem::path& file);

/// Writes all that the settings have. One whose name XML cannot hold is left out, with a line in the log.
void ExportDefaultVariables(const boost::filesystem::path& file);

}  // namespace Dunex
