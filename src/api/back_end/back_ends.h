#pragma once

#include <memory>

#include "api/back_end/back_end.h"

namespace Dunex::Engine {

/// The two kinds of catalogues that the dispatcher asks.
struct BackEnds {
    std::shared_ptr<BackEnd> legacy;     ///< catalogues whose id begins with a digit
    std::shared_ptr<BackEnd> standards;  ///< message standards
};

/// Loads the settings, starts the log and makes the back-ends. Test programs define their own.
BackEnds CreateBackEnds();

}  // namespace Dunex::Engine
