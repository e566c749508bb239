#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "zireru4/store/schema_manager.h"

namespace Zireru4 {

/// Imports the four schema files of a folder; `store` is empty when the baseline has none yet. The back-end
/// binds what else the import needs: progress, error handler, schema folder.
using SchemaImport =
    std::function<bool(std::unique_ptr<SchemaManager>& store, const boost::filesystem::path& schemaFiles)>;

/// The walk over the schema folder: fills the list of open stores and imports outdated baselines again.
class SchemaFolderUpdate {
public:
    SchemaFolderUpdate(OpenStores& stores, boost::filesystem::path schemaFolder,
                       boost::filesystem::path homeFolder, SchemaImport import);

    bool Run(bool removeLeftovers);  ///< false when a re-import failed
    /// Templates of users, to be attached to the baselines that were imported again.
    const std::vector<boost::filesystem::path>& TemplateFiles() const;
};

bool IsDataUpdateNeeded(const boost::filesystem::path& schemaFolder);
void RemoveBaselineFolderIfUnlocked(const boost::filesystem::path& baselineFolder);

}  // namespace Zireru4
