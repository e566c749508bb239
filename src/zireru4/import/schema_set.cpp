#include "zireru4/import/schema_set.h"

#include <boost/filesystem/operations.hpp>

#include "runtime/default_variables.h"
#include "runtime/platform/folders.h"
#include "zireru4/import/builders.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

SchemaFiles FindSchemaFiles(const boost::filesystem::path& folder) {
    return {FindFileIgnoringCase(folder, "fields.xsd"), FindFileIgnoringCase(folder, "composites.xsd"),
            FindFileIgnoringCase(folder, "sets.xsd"), FindFileIgnoringCase(folder, "messages.xsd")};
}

void ReadSchemaSet(const boost::filesystem::path& folder, StandardManager& store) {
    const SchemaFiles files = FindSchemaFiles(folder);
    ImportElementalFields(files.fields, store);
    ImportCompositeFields(files.composites, store);
    ImportSets(files.sets, store);
    ImportMessages(files.messages, store);

    const boost::filesystem::path variables = folder.parent_path() / kDefaultVariablesFile;
    if (exists(variables)) Dunex::ImportDefaultVariables(variables);
}

}  // namespace Zireru4
