#pragma once

#include <memory>

#include "runtime/error_handler.h"
#include "runtime/xml_reader.h"
#include "zireru4/import/xsd/nodes.h"

// Reads the part of XML Schema that message standards use. What it does not know it reports and passes over.

/// The schema with everything at its top level as children, imports too; null when the document has no schema
/// element.
std::shared_ptr<XSD::Schema> ReadXsdFile(XmlReader& reader, ErrorHandler::IErrorHandler& errors);

/// The schema of messages: its global elements as children, imports apart, with language and security
/// namespace.
std::shared_ptr<XSD::Schema> ReadMessageSchema(XmlReader& reader, ErrorHandler::IErrorHandler& errors);
