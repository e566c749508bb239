#include <utility>

#include <dunex/functions.h>

#include "api/back_end/status.h"
#include "api/calls/check.h"
#include "api/dispatch/delegator.h"
#include "runtime/log.h"

// Installing definitions. Configuration packages are not built yet: there is nothing to import or to export.

namespace Dunex::Engine {

void UpdateSchemasIfNeeded(MtfProgress* progress) {
    static bool done = false;
    if (std::exchange(done, true)) return;

    bool failed = false;
    const int status = Delegator::Instance().UpdateSchemas(progress, failed);
    AutoImportConfigurationPackages(progress);
    Check(status < 0, 40002, "UpdateSchemasIfNeeded", status);
}

bool DataUpdateNeeded() {
    bool needed = false;
    const int status = Delegator::Instance().DataUpdateNeeded(needed);
    Check(status < 0, 40039, "DataUpdateNeeded", status);
    return needed;
}

bool UpdateSchemas(MtfProgress* progress) {
    bool failed = false;
    const int status = Delegator::Instance().UpdateSchemas(progress, failed);
    Check(status < 0, 40040, "UpdateSchemas", status);
    return !failed;
}

boost::tuple<CatalogueListHandle, bool> ImportMissionFile(MtfProgress* progress, const char* path,
                                                          bool commit) {
    CatalogueListHandle imported(new CatalogueList);
    const int status = Delegator::Instance().ImportFile(progress, path ? path : "", commit, *imported);
    Check(status < 0, 40041, "ImportMissionFile", status);
    return {imported, status == Status::kCatalogueExists};
}

void AutoImportConfigurationPackages(MtfProgress*) {}

bool IsAutoImportInProgress() {
    return false;
}

std::vector<std::string> ExportConfigurationPackage(const std::string& fileName, const std::string&,
                                                    const std::vector<std::string>&, MtfProgress*,
                                                    bool& proceed) {
    Delegator::Instance();  // starts the log
    proceed = false;
    Log_Write("Configuration package '%s' is not written: packages are not supported yet", fileName.c_str());
    return {};
}

}  // namespace Dunex::Engine
