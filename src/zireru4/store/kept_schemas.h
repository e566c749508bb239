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

/// The same in a folder that goes with the object.
class UnpackedSchemas {
public:
    explicit UnpackedSchemas(const boost::filesystem::path& importFolder);
    UnpackedSchemas(const UnpackedSchemas&) = delete;
    UnpackedSchemas& operator=(const UnpackedSchemas&) = delete;
    ~UnpackedSchemas();

    const boost::filesystem::path& Folder() const { return folder_; }

private:
    boost::filesystem::path folder_;
};

}  // namespace Zireru4
