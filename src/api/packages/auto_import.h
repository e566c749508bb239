#pragma once

#include <dunex/results.h>

// A site drops configuration packages into the folder "import" below that of the setting "Shared/ZOLTData",
// and the next host that starts imports them:
//
//     site.icp         waits, or is being imported
//     site.icp.lock    a process is importing it
//     site.icp.done    was imported, all of it
//
// They count in the order of their names: the last one that has a message judges it. So whoever finds one
// locked leaves the next ones to that process, too, and a process looks into the folder again after each
// import. All wait for the next start when somebody else is updating the standard of one. A package that
// fails for another reason keeps no other one waiting.
//
// A start tries each package once: one that is back under its name waits for the next start, unless it says
// something new.

namespace Dunex::Engine {

/// Each package is imported by one process. One that cannot be imported costs a line in the log, and is tried
/// again by the next host that starts.
void ImportWaitingPackages(MtfProgress* progress);

/// True while a process does that.
bool IsPackageImportRunning();

}  // namespace Dunex::Engine
