#pragma once

#include <memory>

#include "runtime/xml_reader.h"
#include "zireru4/import/xsd/nodes.h"
#include "zireru4/import/xsd/placed_errors.h"

namespace XSD {

/// A named simple type: String, Integer or Decimal. Null when it restricts anything else. Prefixes count:
/// only "xsd:string", "xsd:integer" and "xsd:decimal" are known.
std::shared_ptr<IElement> ReadSimpleType(XmlReader& reader, PlacedErrors& errors);

}  // namespace XSD
