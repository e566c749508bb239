#pragma once

#include <memory>
#include <string>

#include <libxml/parser.h>
#include <libxml/xmlschemas.h>

/// The schema files of a standard and its messages as libxml2 takes them, to compare the engine with.
namespace LibXml {

using Schema = std::unique_ptr<xmlSchema, void (*)(xmlSchemaPtr)>;
using Document = std::unique_ptr<xmlDoc, void (*)(xmlDocPtr)>;

inline Schema Compile(const std::string& file) {
    const std::unique_ptr<xmlSchemaParserCtxt, void (*)(xmlSchemaParserCtxtPtr)> parser(
        xmlSchemaNewParserCtxt(file.c_str()), &xmlSchemaFreeParserCtxt);
    return {xmlSchemaParse(parser.get()), &xmlSchemaFree};
}

inline Document Read(const std::string& xml) {
    return {xmlReadMemory(xml.data(), static_cast<int>(xml.size()), nullptr, nullptr, XML_PARSE_NONET),
            &xmlFreeDoc};
}

inline bool IsValid(const Document& document, const Schema& schema) {
    const std::unique_ptr<xmlSchemaValidCtxt, void (*)(xmlSchemaValidCtxtPtr)> check(
        xmlSchemaNewValidCtxt(schema.get()), &xmlSchemaFreeValidCtxt);
    return document && xmlSchemaValidateDoc(check.get(), document.get()) == 0;
}

}  // namespace LibXml
