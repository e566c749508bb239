#pragma once

#include <boost/filesystem/path.hpp>

// The schemas of an import, compressed in the folder "backup" beside its definition: from these a later
// version of the engine, or whoever finds the definition damaged, makes it anew.

namespace Zireru4 {

void KeepSchemas(const boost::filesystem::path& schemaFiles, const boost::filesystem::path& importFolder);

bool KeepsSchemas(const boost::filesystem::path& importFolder);

/// Makes the folder `target` with the kept schemas as plain files. Throws DamagedGzipFile, and makes nothing,
/// when one of them is damaged or missing.
void UnpackSchemas(const boost::filesystem::path& importFolder, const boost::filesystem::path& target);

/// A place for a folder in that of an import. Who needs it makes the folder; it goes with the object, and a
/// start removes those of killed processes.
class WorkFolder {
public:
    explicit WorkFolder(const boost::filesystem::path& importFolder);
    WorkFolder(const WorkFolder&) = delete;
    WorkFolder& operator=(const WorkFolder&) = delete;
    ~WorkFolder();

    const boost::filesystem::path path;
};

}  // namespace Zireru4
