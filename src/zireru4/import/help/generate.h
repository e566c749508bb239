#pragma once

#include <string>

#include <boost/filesystem/path.hpp>

#include <dunex/results.h>

namespace Zireru4 {

/// Makes the help pages of the standard whose schemas are kept in `messageFolder`: into `pages` when it holds
/// a map, else as files in that folder. Throws when it fails; pages that are finished stay.
void MakeHelpPages(const boost::filesystem::path& messageFolder,
                   const boost::filesystem::path& stylesheetFolder, const Dunex::Engine::HelpPages& pages,
                   const std::string& language);

}  // namespace Zireru4
