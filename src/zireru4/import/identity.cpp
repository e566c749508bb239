#include "zireru4/import/identity.h"

#include <dunex/exception.h>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/import/xsd/documents.h"

namespace Zireru4 {

using Dunex::Engine::SchemaReference;

SchemaReference ReadStandardInfo(const boost::filesystem::path& folder) {
    const boost::filesystem::path messages = FindFileIgnoringCase(folder, "messages.xsd");
    const auto schema = XSD::OpenSchema(messages.empty() ? folder / "messages.xsd" : messages);
    SchemaReference standard;
    try {
        standard = SchemaReference(schema->targetNamespace);
    } catch (const ZOLT::Exception& unknownForm) {
        ReportAndThrow(unknownForm.GetLocation(), unknownForm.what());
    }
    return standard;
}

boost::filesystem::path BaselineFolderFor(const SchemaReference& standard,
                                          const boost::filesystem::path& schemaFolder) {
    constexpr int kUnusableName = 30000;
    for (const std::string& name :
         {standard.messageName, MakeStandardTitle(standard), MakeStandardKey(standard)}) {
        if (!IsPlainFileName(name)) {
            throw Dunex::Engine::Exception(kUnusableName, "importSchemas", 0, name);
        }
    }
    return schemaFolder / MakeStandardKey(standard);
}

std::string MakeStandardTitle(const SchemaReference& standard) {
    return standard.standard + " " + standard.version;
}

}  // namespace Zireru4
