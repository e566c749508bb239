#include "legacy/catalogue/files/frame.h"

#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/root_lock.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

int Run(const char* operation, const std::function<int()>& work) try {
    return work();
} catch (const NoAnswer& missing) {
    return missing.status;
} catch (const CannotOpenCatalogue& failure) {
    if (*failure.what()) Log_WriteAt(Here(), "%s(): %s", operation, failure.what());
    return failure.status;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "%s(): %s", operation, failure.what());
    return -1;
}

}  // namespace

int WithCatalogue(const char* operation, std::string_view id,
                  const std::function<int(const Catalogue&)>& work) {
    return Run(operation, [&] {
        const std::shared_ptr<Catalogue> catalogue = OpenCatalogues::Instance().Get(id);
        return work(*catalogue);
    });
}

int ChangeSettings(const char* operation, std::string_view id,
                   const std::function<int(const Catalogue&, Model::Settings&)>& work,
                   const std::function<void()>& afterwards) {
    return Run(operation, [&] {
        for (;;) {
            const std::shared_ptr<Catalogue> catalogue = OpenCatalogues::Instance().Get(id);
            const RootLock lock(RootLock::For::Changes);
            if (!catalogue->IsLatest()) {  // replaced while we waited
                OpenCatalogues::Instance().Close(id);
                continue;
            }
            const int status = catalogue->ChangeSettings(
                [&](Model::Settings& settings) { return work(*catalogue, settings); });
            if (status == 0 && afterwards) afterwards();
            return status;
        }
    });
}

}  // namespace Legacy
