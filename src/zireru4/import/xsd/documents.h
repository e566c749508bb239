#pragma once

#include <memory>

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"
#include "zireru4/import/xsd/nodes.h"

/// Reads a whole schema file with ReadXsdFile, or that of the messages with ReadMessageSchema. Fatal for a
/// file that is missing, damaged or no schema.
std::shared_ptr<XSD::Schema> OpenSchema(const boost::filesystem::path& file,
                                        ErrorHandler::IErrorHandler& errors);
std::shared_ptr<XSD::Schema> OpenMessageSchema(const boost::filesystem::path& file,
                                               ErrorHandler::IErrorHandler& errors);
