#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/mission/mission_file_error.h"

namespace Legacy::Mission {

/// A mission file from before there were versions. Only a program of the site knows what its files say.
struct OldForm {
    struct File {
        std::string name;
        std::string content;
    };

    std::string version = {};
    std::string name = {};
    std::string id = {};
    std::string description = {};
    std::vector<File> files = {};  ///< with the identity; line ends are line feeds
};

/// Reads those files that are there. Throws MissionFileError.
OldForm ReadOldForm(const boost::filesystem::path& folder);

}  // namespace Legacy::Mission
