#pragma once

#include <string>

#include <boost/filesystem/path.hpp>

// The schemas of an import, compressed in the folder "backup" beside its definition: from these a later
// version of the engine, or whoever finds the definition damaged, makes it anew. Somebody may have unpacked
// them; a compressed one counts before the plain file beside it.

namespace Zireru4 {

void KeepSchemas(const boost::filesystem::path& schemaFiles, const boost::filesystem::path& importFolder);

bool KeepsSchemas(const boost::filesystem::path& importFolder);

/// Throws DamagedGzipFile when one is missing.
void RequireKeptSchemas(const boost::filesystem::path& importFolder);

/// Makes the plain file `target` out of a kept schema, such as "sets.xsd". Throws DamagedGzipFile when that
/// is damaged or missing.
void UnpackSchema(const boost::filesystem::path& importFolder, const std::string& name,
                  const boost::filesystem::path& target);

/// The same for all of them, in the folder `target`. When it throws it has made nothing.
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
