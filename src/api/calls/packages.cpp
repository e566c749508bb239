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

    const int status = Delegator::Call()->UpdateSchemas(progress).status;
    AutoImportConfigurationPackages(progress);
    Check(status < 0, 40002, "UpdateSchemasIfNeeded", status);
}

bool DataUpdateNeeded() {
    const auto [status, needed] = Delegator::Call()->Standards().DataUpdateNeeded();
    Check(status < 0, 40039, "DataUpdateNeeded", status);
    return needed;
}

bool UpdateSchemas(MtfProgress* progress) {
    const auto [status, succeeded] = Delegator::Call()->UpdateSchemas(progress);
    Check(status < 0, 40040, "UpdateSchemas", status);
    return succeeded;
}

boost::tuple<CatalogueListHandle, bool> ImportMissionFile(MtfProgress* progress, const char* path,
                                                          bool commit) {
    auto answer = Delegator::Call()->ImportFile(progress, path ? path : "", commit);
    const bool exists = answer.status == Status::kCatalogueExists;
    return {Accept<CatalogueListHandle>(std::move(answer), 40041, "ImportMissionFile"), exists};
}

void AutoImportConfigurationPackages(MtfProgress*) {}

bool IsAutoImportInProgress() {
    return false;
}

std::vector<std::string> ExportConfigurationPackage(const std::string& fileName, const std::string&,
                                                    const std::vector<std::string>&, MtfProgress*,
                                                    bool& proceed) {
    Delegator::Call();  // starts the log
    proceed = false;
    Log_Write("Configuration package '%s' is not written: packages are not supported yet", fileName.c_str());
    return {};
}

}  // namespace Dunex::Engine
