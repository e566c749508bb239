#pragma once

#include <boost/filesystem/path.hpp>

namespace Zireru4::Storage {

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

}  // namespace Zireru4::Storage
