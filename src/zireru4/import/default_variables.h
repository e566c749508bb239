#pragma once

#include <map>
#include <string>

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"

namespace Zireru4::Storage {

std::map<std::string, std::string> ReadDefaultVariables(const boost::filesystem::path& file,
                                                        ErrorHandler::IErrorHandler& errors);

/// Copies the variables of a file into the settings; one that is set keeps its value.
void ImportDefaultVariables(const boost::filesystem::path& file, ErrorHandler::IErrorHandler& errors);

}  // namespace Zireru4::Storage
