#pragma once

#include <dunex/results.h>

// A site drops configuration packages into the folder "import" below that of the setting "Shared/ZOLTData",
// and the next host that starts imports them:
//
//     site.icp         waits, or is being imported
//     site.icp.lock    a process is importing it
//     site.icp.done    was imported

namespace Dunex::Engine {

/// Each package is imported by one process. The first damaged one ends the work; it is tried again next time.
void ImportWaitingPackages(MtfProgress* progress);

/// True while a process does that.
bool IsPackageImportRunning();

}  // namespace Dunex::Engine
