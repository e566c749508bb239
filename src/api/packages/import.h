#pragma once

#include <string>

#include <dunex/results.h>

#include "api/back_end/answers.h"

namespace Dunex::Engine {

/// Like that of the dispatcher, and takes configuration packages, too. These are always imported for good,
/// and throw Exception 40052 when they are damaged.
Answer<CatalogueList> ImportFile(MtfProgress* progress, const std::string& path, bool accept);

}  // namespace Dunex::Engine
