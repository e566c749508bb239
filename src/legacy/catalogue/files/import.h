#pragma once

#include <functional>
#include <string>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/files/catalogue.h"

namespace Legacy {

struct MissionImport {
    boost::filesystem::path file;  ///< decides the form; the others are found beside it by their names
    bool available = true;         ///< the catalogue is on offer at once, and may replace one that is
    std::function<void(const std::string& name)> tellName = {};
    /// Gets the new catalogue before it takes its place. When this throws, the import has failed.
    std::function<void(const Catalogue&)> use = {};
};

inline constexpr int kNoMissionFile = -20099;
inline constexpr int kIsAvailable = 24;  ///< the catalogue that is there must not be replaced
inline constexpr int kAwaitsRemoval = 26;

/// Makes a mission file the catalogue that it describes. It is built beside the present one, and proved,
/// before one rename puts it in place: whatever fails until then changes nothing, and who is reading the old
/// one goes on with it until his next question. Answers 0, one of the numbers above, or -1 for all else, with
/// a line in the log.
int ImportMissionFile(const MissionImport& import);

/// Makes the definitions of a catalogue anew, from the mission file in its backup/. What hosts have changed
/// stays. False when that is not possible, with a line in the log.
bool ImportAgain(const boost::filesystem::path& catalogueFolder);

}  // namespace Legacy
