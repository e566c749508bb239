#pragma once

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"

namespace Zireru4::Storage {

/// The four files that describe a standard. Names count exactly first, then without regard to case.
struct SchemaFiles {
    boost::filesystem::path fields;
    boost::filesystem::path composites;
    boost::filesystem::path sets;
    boost::filesystem::path messages;
};

/// Fatal when one is missing.
SchemaFiles FindSchemaFiles(const boost::filesystem::path& folder, ErrorHandler::IErrorHandler& errors);

}  // namespace Zireru4::Storage
