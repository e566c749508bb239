#include "zireru4/import/identity.h"

#include "zireru4/import/schema_set.h"
#include "zireru4/import/xsd/documents.h"

namespace Zireru4 {

using Dunex::Engine::SchemaReference;

SchemaReference ReadStandardInfo(const boost::filesystem::path& folder, ErrorHandler::IErrorHandler& errors) {
    const boost::filesystem::path messages = FindSchemaFiles(folder).messages;
    const auto schema = XSD::OpenSchema(messages.empty() ? folder / "messages.xsd" : messages, errors);
    SchemaReference standard;
    try {
        standard = SchemaReference(schema->targetNamespace);
    } catch (const ZOLT::Exception& unknownForm) {
        errors.Fatal(unknownForm.GetLocation(), unknownForm.what());
    }
    return standard;
}

std::string MakeStandardKey(const SchemaReference& standard) {
    return standard.organization + "_" + standard.version + "_" + standard.standard;
}

std::string MakeStandardTitle(const SchemaReference& standard) {
    return standard.standard + " " + standard.version;
}

}  // namespace Zireru4
