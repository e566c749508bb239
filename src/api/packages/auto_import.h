#pragma once

#include <dunex/results.h>

// A site drops configuration packages into the folder "import" below that of the setting "Shared/ZOLTData",
// and the next host that starts imports them:
//
//     site.icp         waits, or is being imported
//     site.icp.lock    a process is importing it
//     site.icp.done    was imported, all of it

namespace Dunex::Engine {

/// Each package is imported by one process. One that cannot be imported costs a line in the log, and is tried
/// again by the next host that starts.
void ImportWaitingPackages(MtfProgress* progress);

/// True while a process does that.
bool IsPackageImportRunning();

}  // namespace Dunex::Engine
