#include "zireru4/import/identity.h"

#include "runtime/ascii.h"
#include "zireru4/import/xsd/documents.h"

namespace Zireru4::Storage {

using Dunex::Engine::SchemaReference;

std::string MakeStandardKey(const SchemaReference& standard) {
    return standard.organization + "_" + standard.version + "_" + standard.standard;
}

std::string MakeStandardTitle(const SchemaReference& standard) {
    return standard.standard + " " + standard.version;
}

std::string ToUpperWords(std::string_view name) {
    std::string words;
    for (const char c : name) {
        if (Ascii::IsUpper(c) && !words.empty()) words += ' ';
        words += Ascii::ToUpper(c);
    }
    return words;
}

SchemaReference ReadStandardInfoXsd(const boost::filesystem::path& messagesFile,
                                    ErrorHandler::IErrorHandler& errors) {
    const auto schema = XSD::OpenSchema(messagesFile, errors);
    SchemaReference standard;
    try {
        standard = SchemaReference(schema->targetNamespace);
    } catch (const ZOLT::Exception& unknownForm) {
        errors.Fatal(unknownForm.GetLocation(), unknownForm.what());
    }
    return standard;
}

}  // namespace Zireru4::Storage
