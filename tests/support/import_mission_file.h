#pragma once

#include "legacy/catalogue/files/import.h"

namespace Legacy {

/// Imports one alone.
inline int ImportMissionFile(const MissionImport& import) {
    MissionImports imports;
    const int status = imports.Add(import);
    if (status == 0) imports.Place();
    return status;
}

}  // namespace Legacy
