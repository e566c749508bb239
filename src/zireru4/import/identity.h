#pragma once

#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include <dunex/identifiers.h>

#include "runtime/error_handler.h"

namespace Zireru4::Storage {

/// Names the folder of a standard: organization, version and standard, joined by "_".
std::string MakeStandardKey(const Dunex::Engine::SchemaReference& standard);

/// Standard and version, as users read them.
std::string MakeStandardTitle(const Dunex::Engine::SchemaReference& standard);

/// "SetFormatName" becomes "SET FORMAT NAME".
std::string ToUpperWords(std::string_view name);

/// What the target namespace of a "messages.xsd" says. Fatal for a file without a schema.
Dunex::Engine::SchemaReference ReadStandardInfoXsd(const boost::filesystem::path& messagesFile,
                                                   ErrorHandler::IErrorHandler& errors);

}  // namespace Zireru4::Storage
