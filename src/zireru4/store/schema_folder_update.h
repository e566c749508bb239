#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "zireru4/store/baseline_import.h"
#include "zireru4/store/schema_manager.h"

namespace Zireru4 {

/// Imports again what imports have kept in their folders, with the templates whose files have outlived their
/// records. What is damaged, or what this engine refuses, becomes a refused import; all else is thrown.
using Reimport = std::function<void(BaselineImport& import, const std::vector<ListedImport>& kept)>;

/// The walk over the schema folder: fills the list of open stores, and imports again what lies in stores that
/// this engine cannot read.
///
/// Such a store stays until the import is through, so that the next walk takes up what a killed process has
/// left, or one that had no room on the disk.
class SchemaFolderUpdate {
public:
    SchemaFolderUpdate(OpenStores& stores, const boost::filesystem::path& schemaFolder, Reimport reimport);

    /// False when messages have no definition because their schemas were refused. The others work; a failure
    /// that ends a re-import is thrown when all baselines have had their turn.
    bool Run(bool removeLeftovers);

private:
    bool Update(const boost::filesystem::path& baselineFolder, bool removeLeftovers);
    /// False when parts are missing that may still come.
    bool MakeAnew(const boost::filesystem::path& baselineFolder);

    OpenStores& stores_;
    boost::filesystem::path schemaFolder_;
    Reimport reimport_;
};

/// The folders of imports whose definition another engine has finished, in a layout that this one does not
/// read.
std::vector<boost::filesystem::path> FindOutdatedDefinitions(const SchemaData& baseline,
                                                             const boost::filesystem::path& baselineFolder);

/// Whether a walk would import a baseline again, or a definition is outdated. Only looks.
bool IsDataUpdateNeeded(const boost::filesystem::path& schemaFolder);

/// Baselines of the folder that are not among the open ones, since they cannot be read.
std::vector<boost::filesystem::path> FindClosedBaselines(const boost::filesystem::path& schemaFolder,
                                                         const OpenStores& open);

/// Removes a baseline that is deleted or was never accepted, unless somebody uses it.
void RemoveBaselineFolderIfUnlocked(const boost::filesystem::path& baselineFolder);

}  // namespace Zireru4
