/*
 * Brings the schemas up to date, imports files and packages of definitions, and exports packages.
 * The first call of UpdateSchemasIfNeeded in a process runs the update and then the import of
 * waiting packages, and later calls return at once. UpdateSchemas can be called again and again.
 */
#include <utility>

#include <boost/filesystem/operations.hpp>

#include <dunex/functions.h>
#include <dunex/internal_exception.h>

#include "api/calls/check.h"
#include "api/dispatch/dispatcher.h"
#include "api/packages/auto_import.h"
#include "api/packages/export.h"
#include "api/packages/import.h"
#include "api/plain/status.h"
#include "runtime/own_exceptions.h"
#include "runtime/platform/folders.h"

// Installing definitions, and handing them on.

namespace Dunex::Engine {

namespace {

/// Fails, and says why in the log, when the schema folder cannot be read.
Answer<bool> BringUpToDate(MtfProgress* progress) {
    // Opened outside the try block, so an exception from opening the frame reaches the caller and
    // is not turned into -1.
    const Dispatcher::Frame engine = Dispatcher::Call();
    try {
        return WithOwnExceptions([&] { return engine->UpdateSchemas(progress); });
    } catch (const ZOLT::IOException& failure) {
        failure.Log();
        // Being negative, this makes the callers throw, with 40002 or 40040.
        return {-1};
    }
}

}  // namespace

void UpdateSchemasIfNeeded(MtfProgress* progress) {
    static bool done = false;
    // The flag is set before the work begins, so a first run that fails is not repeated, and a
    // call made during the run returns at once.
    if (std::exchange(done, true)) return;

    // The status is kept and checked last, so that waiting packages are imported even after a
    // failed update. With -1 the import still runs, and then 40002 is thrown.
    const int status = BringUpToDate(progress).status;
    AutoImportConfigurationPackages(progress);
    Check(status < 0, 40002, status);
}

bool DataUpdateNeeded() {
    const auto [status, needed] =
        WithOwnExceptions([] { return Dispatcher::Call()->Standards().DataUpdateNeeded(); });
    Check(status < 0, 40039, status);
    return needed;
}

bool UpdateSchemas(MtfProgress* progress) {
    const auto [status, succeeded] = BringUpToDate(progress);
    Check(status < 0, 40040, status);
    return succeeded;
}

boost::tuple<CatalogueListHandle, bool> ImportMissionFile(MtfProgress* progress, const char* path,
                                                          bool commit) {
    auto answer = WithOwnExceptions([&] { return ImportFile(progress, path ? path : "", commit); });
    // Read before the answer is moved away below. Status 24 is positive, so Accept lets it pass
    // and the host learns of it through the flag.
    const bool exists = answer.status == Status::kCatalogueExists;
    return {Accept<CatalogueListHandle>(std::move(answer), 40041), exists};
}

void AutoImportConfigurationPackages(MtfProgress* progress) {
    WithOwnExceptions([&] { ImportWaitingPackages(progress); });
}

bool IsAutoImportInProgress() {
    return WithOwnExceptions(IsPackageImportRunning);
}

std::vector<std::string> ExportConfigurationPackage(const std::string& fileName, const std::string& folder,
                                                    const std::vector<std::string>& messages,
                                                    MtfProgress* progress, bool& proceed) {
    return WithOwnExceptions([&] {
        // Built inside the wrapper, so that exceptions from handling the path go through it too.
        const boost::filesystem::path package = boost::filesystem::path(folder) / fileName;
        return ExportPackage(AbsolutePath(package), messages, progress, proceed);
    });
}

}  // namespace Dunex::Engine
