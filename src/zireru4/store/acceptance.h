#pragma once

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"

// An import is accepted in two steps. The first one decides: a complete schema data store appears under a
// name of its own. Then the definitions and schemas that wait, and at last the store, take the places of the
// old ones. What a killed process has left of that is finished by whoever works on the baseline next.
//
// Whoever calls these functions has the right to update the baseline.

namespace Zireru4 {

/// The name for the first step.
boost::filesystem::path AcceptedStore(const boost::filesystem::path& baselineFolder);

/// The second step; does nothing when there is nothing to finish.
void FinishAcceptance(const boost::filesystem::path& baselineFolder, ErrorHandler::IErrorHandler& errors);

}  // namespace Zireru4
