#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

// The users' own templates in a package: a folder for each message, with a template file and the files that
// the editor uses for it:
//
//     custom templates/2024061501BERTH ORDER/BERTH ORDER.eft
//                                            custom mode/…

namespace Dunex::Engine {

/// Writes the first one of each message below the folder, of those that are named as zoroId + ":" + mtfId +
/// className, or of all for none.
void ExportOwnTemplates(const boost::filesystem::path& folder, const std::vector<std::string>& messages);

/// Stores the templates of a folder for messages that have none of the user's own: those of a catalogue
/// together. Throws when they cannot be stored.
void ImportOwnTemplates(const boost::filesystem::path& folder);

}  // namespace Dunex::Engine
