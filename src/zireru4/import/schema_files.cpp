#include "zireru4/import/schema_files.h"

#include "runtime/platform/folders.h"

namespace Zireru4::Storage {

SchemaFiles FindSchemaFiles(const boost::filesystem::path& folder) {
    return {FindFileIgnoringCase(folder, "fields.xsd"), FindFileIgnoringCase(folder, "composites.xsd"),
            FindFileIgnoringCase(folder, "sets.xsd"), FindFileIgnoringCase(folder, "messages.xsd")};
}

}  // namespace Zireru4::Storage
