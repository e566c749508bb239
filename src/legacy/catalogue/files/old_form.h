#pragma once

#include <string>

#include <boost/filesystem/path.hpp>

/// Mission files from before there were versions. Only a program of the site knows what they say:
/// "bin/ZoltLoad" below the folder that the setting "Shared/ZOLTHome" names.
namespace Legacy {

struct OldForm {
    std::string name = {}, id = {};
};

/// Throws MissionFileError when the folder has no such mission file.
OldForm ReadOldForm(const boost::filesystem::path& folder);

/// Lets the program read the mission file in `source`. It gets a copy in `folder`, where it leaves a
/// versioned one in backup/, or a store that this engine can open. Throws when it fails.
void LoadOldForm(const boost::filesystem::path& source, const boost::filesystem::path& folder,
                 bool available);

}  // namespace Legacy
