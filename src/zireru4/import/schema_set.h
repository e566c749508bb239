#pragma once

#include <boost/filesystem/path.hpp>

#include "zireru4/store/standard_manager.h"

namespace Zireru4 {

/// The four files that describe a standard. The path of a missing one is empty.
struct SchemaFiles {
    boost::filesystem::path fields;
    boost::filesystem::path composites;
    boost::filesystem::path sets;
    boost::filesystem::path messages;

    bool AreComplete() const {
        return !fields.empty() && !composites.empty() && !sets.empty() && !messages.empty();
    }
};

/// Names count exactly first, then without regard to case.
SchemaFiles FindSchemaFiles(const boost::filesystem::path& folder);

/// Reads the four schema files of a folder into the standard, and the default variables beside the folder
/// into the settings.
void ReadSchemaSet(const boost::filesystem::path& folder, StandardManager& store);

}  // namespace Zireru4
