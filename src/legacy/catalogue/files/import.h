#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/files/catalogue.h"
#include "legacy/catalogue/files/import_lock.h"

namespace Legacy {

struct MissionImport {
    boost::filesystem::path file;  ///< decides the form; the others are found beside it by their names
    bool available = true;         ///< the catalogue is on offer at once, and may replace one that is
    std::function<void(const std::string& name)> tellName = {};
    /// Gets the new catalogue before it takes its place. When this throws, the import has failed.
    std::function<void(const Catalogue&)> use = {};
};

inline constexpr int kAwaitsRemoval = 26;

/// Writes what belongs into the folder of a catalogue.
using FillFolder = std::function<void(const boost::filesystem::path& folder)>;

/// Makes mission files the catalogues that they describe. They are built beside the present ones, and proved,
/// before any counts: whatever fails until then changes nothing. Others who import wait from the first one
/// on.
class MissionImports {
public:
    /// Answers 0, kNoDefinition, kCatalogueExists, kAwaitsRemoval, or -1 for all else, with a line in the
    /// log.
    int Add(const MissionImport& import);
    /// One rename puts each in place. Who is reading the old one goes on with it until his next question.
    void Place();

private:
    int AddVersioned(const MissionImport& import);
    int AddOldForm(const MissionImport& import);
    int Make(const MissionImport& import, std::string_view missionId, const FillFolder& fill);

    std::optional<ImportLock> lock_;
    std::set<std::string> proven_;  ///< the ids of those that can take their places
};

/// Makes the definitions of a catalogue anew, from the mission file in its backup/. What hosts have changed
/// stays. False when that is not possible, with a line in the log.
bool ImportAgain(const boost::filesystem::path& catalogueFolder);

}  // namespace Legacy
