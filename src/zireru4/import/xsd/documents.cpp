#include "zireru4/import/xsd/documents.h"

#include <string>
#include <string_view>

#include "runtime/ascii.h"
#include "zireru4/import/xsd/frame.h"
#include "zireru4/import/xsd/placed_errors.h"

namespace XSD {
namespace {

/// Remembers what is wrong with a document.
class SchemaFileReader final : public XmlReader {
public:
    using XmlReader::XmlReader;
    const std::string& LastError() const { return lastError_; }

protected:
    void OnError(const char* message) override { lastError_ = Ascii::Trim(message); }

private:
    std::string lastError_;
};

std::string ReadTargetNamespace(const XmlReader& reader, PlacedErrors& errors) {
    if (reader.GetAttribute("targetNamespace").empty())
        Report(errors, "Error parsing schema, targetNamespace is missing");
    return ReadUri(reader, "targetNamespace", errors);
}

/// Its definitions are missing, since a standard has one file of each kind.
void ReportInclusion(const XmlReader& reader, PlacedErrors& errors) {
    if (reader.IsEndElement()) return;
    Report(errors, "Definitions in other files are not imported: '%s'",
           reader.GetAttribute("schemaLocation"));
}

bool HasQualifiedElements(const XmlReader& reader) {
    return reader.GetAttribute("elementFormDefault") == "qualified";
}

/// Reads what stands at the top level.
void AddChild(Schema& schema, const XmlReader& reader, const auto& read) {
    const Place place = PlaceOf(reader);
    const std::shared_ptr<Node> child = read();
    if (!child) return;
    child->place = place;
    schema.children.push_back(child);
}

std::shared_ptr<Schema> ReadSchemaElement(XmlReader& reader, PlacedErrors& errors) {
    auto schema = std::make_shared<Schema>();
    schema->targetNamespace = ReadTargetNamespace(reader, errors);
    schema->hasQualifiedElements = HasQualifiedElements(reader);
    ForEachNode(reader, [&](std::string_view name) {
        if (name == "import") {
            AddChild(*schema, reader, [&] { return ReadImport(reader); });
        } else if (name == "include" || name == "redefine") {
            ReportInclusion(reader, errors);
        } else if (name == "group") {
            PassOverGroup(reader, errors);
        } else if (name == "simpleType") {
            AddChild(*schema, reader, [&] { return ReadSimpleType(reader, errors); });
        } else if (name == "complexType") {
            AddChild(*schema, reader, [&] { return ReadComplexType(reader, errors, ""); });
        } else if (name == "element") {
            AddChild(*schema, reader, [&] { return ReadGlobalElement(reader, errors); });
        }
    });
    return schema;
}

/// Null when the document has no schema element.
std::shared_ptr<Schema> ReadXsdFile(XmlReader& reader, PlacedErrors& errors) {
    std::shared_ptr<Schema> schema;
    while (reader.Read()) {
        if (reader.IsStartElementNamed("schema")) schema = ReadSchemaElement(reader, errors);
    }
    return schema;
}

std::shared_ptr<ComplexType> ReadMessage(XmlReader& reader, PlacedErrors& errors) {
    const std::string name = reader.GetAttribute("name");
    auto message = ReadGlobalElement(reader, errors);
    if (!message) Report(errors, "Message '%s' has no content, and is not imported.", name);
    return message;
}

/// Takes the root element as the schema, whatever its name; null when there is none.
std::shared_ptr<Schema> ReadMessageSchema(XmlReader& reader, PlacedErrors& errors) {
    do {
        if (!reader.Read()) return nullptr;
    } while (!reader.IsStartElement());

    auto schema = std::make_shared<Schema>();
    schema->targetNamespace = ReadTargetNamespace(reader, errors);
    if (HasQualifiedElements(reader)) errors.ReportError(Here(), kElementsAreUnqualified);
    schema->xmlLang = ReadUri(reader, "xml:lang", errors);
    schema->ismNamespace = ReadUri(reader, "xmlns:ism", errors);
    ForEachNode(reader, [&](std::string_view name) {
        if (name == "import") {
            schema->imports.push_back(ReadImport(reader));
        } else if (name == "include" || name == "redefine") {
            ReportInclusion(reader, errors);
        } else if (name == "group") {
            PassOverGroup(reader, errors);
        } else if (name == "element") {
            AddChild(*schema, reader, [&] { return ReadMessage(reader, errors); });
        }
    });
    return schema;
}

using ReadDocument = std::shared_ptr<Schema>(XmlReader&, PlacedErrors&);

std::shared_ptr<Schema> Open(const boost::filesystem::path& file, ReadDocument& read) {
    SchemaFileReader reader(file);
    PlacedErrors placed(file, [&] { return PlaceOf(reader); });
    std::shared_ptr<Schema> schema;
    placed.Watch([&] { schema = read(reader, placed); });
    if (!schema || !reader.IsOpen()) {
        placed.ReportError(Here(), "Cannot read schema '" + file.string() + "'. " + reader.LastError());
        ReportAndThrow(Here(), "Invalid or empty XSD Schema.");
    }
    return schema;
}

}  // namespace

std::shared_ptr<Schema> OpenSchema(const boost::filesystem::path& file) {
    return Open(file, ReadXsdFile);
}

std::shared_ptr<Schema> OpenMessageSchema(const boost::filesystem::path& file) {
    return Open(file, ReadMessageSchema);
}

}  // namespace XSD
