#pragma once

#include <memory>
#include <string>

#include "runtime/xml_reader.h"
#include "zireru4/import/xsd/nodes.h"
#include "zireru4/import/xsd/placed_errors.h"

namespace XSD {

// Elements and complex types. A type is the node of its content, so one without content is null.

/// The type that a global element defines. It has the name of the element, unless it has one of its own.
std::shared_ptr<IComplexType> ReadGlobalElement(XmlReader& reader, PlacedErrors& errors);

/// `name` is for a type that has none of its own.
std::shared_ptr<IComplexType> ReadComplexType(XmlReader& reader, PlacedErrors& errors,
                                              const std::string& name);

}  // namespace XSD
