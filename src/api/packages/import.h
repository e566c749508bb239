#pragma once

#include <string>

#include <boost/filesystem/path.hpp>

#include <dunex/results.h>

#include "api/back_end/answers.h"

namespace Dunex::Engine {

/// Like that of the dispatcher, and takes configuration packages, too. These are always imported for good,
/// and throw Exception 40052 when they are damaged.
Answer<CatalogueList> ImportFile(MtfProgress* progress, const std::string& path, bool accept);

/// The same for a package that will be imported again when this process is killed: call ForgetKnownMessages
/// as soon as nobody can.
Answer<CatalogueList> ImportPackage(MtfProgress* progress, const boost::filesystem::path& package);

}  // namespace Dunex::Engine
