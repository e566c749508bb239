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

/// Makes a template of a file that outlived its record; false when the baseline has no such message.
using TemplateRestore = std::function<bool(SchemaManager& baseline, const boost::filesystem::path& file)>;

/// The walk over the schema folder: fills the list of open stores and imports outdated baselines again.
///
/// "schemadata.bin" in a baseline folder asks for such an import. It stays until the import is through, so
/// that the next walk takes up what a killed process has left.
class SchemaFolderUpdate {
public:
    SchemaFolderUpdate(OpenStores& stores, boost::filesystem::path schemaFolder,
                       boost::filesystem::path homeFolder, SchemaImport import,
                       TemplateRestore restoreTemplate);

    /// False when a standard has no definition because its import has failed. The others work; a failure that
    /// ends a re-import is thrown when all baselines have had their turn.
    bool Run(bool removeLeftovers);
    /// The same for one baseline.
    bool Update(const boost::filesystem::path& baselineFolder, bool removeLeftovers);

private:
    void OpenOrReimport(const boost::filesystem::path& baselineFolder);
    SchemaManager* FindListed(const boost::filesystem::path& baselineFolder) const;
    void List(std::unique_ptr<SchemaManager> store);
    void Reimport(const boost::filesystem::path& baselineFolder);
    void RestoreTemplates(SchemaManager& store);
    void ImportBackups(const boost::filesystem::path& baselineFolder, std::unique_ptr<SchemaManager>& store);

    OpenStores& stores_;
    boost::filesystem::path schemaFolder_;
    boost::filesystem::path homeFolder_;
    SchemaImport import_;
    TemplateRestore restoreTemplate_;
};

/// Whether a walk would import a baseline again. Only looks.
bool IsDataUpdateNeeded(const boost::filesystem::path& schemaFolder);

/// Baselines of the folder that are not among the open ones: they cannot be read, or others have brought
/// them.
std::vector<boost::filesystem::path> FindClosedBaselines(const boost::filesystem::path& schemaFolder,
                                                         const OpenStores& open);

/// Removes a baseline that is deleted or was never accepted, unless somebody uses it.
void RemoveBaselineFolderIfUnlocked(const boost::filesystem::path& baselineFolder);

}  // namespace Zireru4
