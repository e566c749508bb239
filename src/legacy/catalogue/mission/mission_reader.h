#pragma once

#include <functional>
#include <string>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/mission/mission_file_error.h"
#include "legacy/catalogue/mission/records.h"

namespace Legacy::Mission {

/// Reads the eight files of a mission file, text or binary, in any version. `tellName` gets the name of the
/// catalogue before the long part begins. Throws MissionFileError.
File ReadMissionFile(const boost::filesystem::path& folder,
                     const std::function<void(const std::string&)>& tellName = {});

/// One of these files, however its name is written; empty when it is missing.
boost::filesystem::path FindMissionFile(const boost::filesystem::path& folder, const std::string& name);

}  // namespace Legacy::Mission
