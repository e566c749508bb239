#pragma once

#include <memory>

#include <boost/filesystem/path.hpp>

#include "zireru4/import/xsd/nodes.h"

namespace XSD {

// Reads the part of XML Schema that message standards use. What it does not know it reports and passes over.
// A file that is missing, damaged or no schema is fatal.

/// What builders of a schema with qualified elements report. The schema of messages has it done already.
inline constexpr char kElementsAreUnqualified[] =
    "Elements of XML messages are written without a namespace, whatever elementFormDefault says.";

/// A schema with everything at its top level as children, imports too.
std::shared_ptr<Schema> OpenSchema(const boost::filesystem::path& file);

/// The schema of messages: its global elements as children, imports apart, with language and security
/// namespace.
std::shared_ptr<Schema> OpenMessageSchema(const boost::filesystem::path& file);

}  // namespace XSD
