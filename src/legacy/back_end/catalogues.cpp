/*
 * Passes requests about whole catalogues on to the functions in Legacy and wraps what they give in
 * an Answer, whose first member is the status, 0 for success. The constructor sets the root
 * folder, which no later call here passes along. An import takes several steps: BeginImport hands
 * out a MissionFiles object, Add takes one file at a time, and Finish places the result and
 * answers what was added.
 */
#include <memory>
#include <utility>

#include "legacy/back_end/legacy_back_end.h"
#include "legacy/back_end/with_message.h"
#include "legacy/catalogue/answers/lists.h"
#include "legacy/catalogue/files/import.h"
#include "legacy/catalogue/files/import_lock.h"
#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/removal.h"
#include "legacy/catalogue/files/root_folder.h"
#include "runtime/configuration.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

// Catalogues as a whole: where they lie, and how they come, change and go.

namespace Dunex::Engine {

namespace {

// One import of several files. It gathers the description of each file that succeeded until Finish
// hands them out. The progress object may be null; it is not owned and has to outlive the import.
class MissionFiles final : public Import {
public:
    MissionFiles(MtfProgress* progress, bool accept) : progress_(progress), accept_(accept) {}

    int Add(const boost::filesystem::path& file) override {
        const auto tellName = [&](const std::string& name) {
            if (progress_) progress_->Report(0, name.c_str());
        };
        // Filled by `use` while the import has the catalogue at hand, and kept only if the status
        // is 0, so that a failed file leaves nothing in the list.
        CatalogueList added;
        const auto use = [&](const Legacy::Catalogue& catalogue) {
            added = {Legacy::DescribeCatalogue(catalogue, 1)};
        };
        const int status =
            imports_.Add({.file = file, .available = accept_, .tellName = tellName, .use = use});
        if (status == 0) imported_.insert(imported_.end(), added.begin(), added.end());
        return status;
    }
    CatalogueList Finish() override {
        // Placing comes first: if it throws, the list is not handed out. The list is moved away,
        // so Finish is meant for one call.
        imports_.Place();
        return std::move(imported_);
    }

private:
    MtfProgress* const progress_;
    const bool accept_;
    Legacy::MissionImports imports_;
    CatalogueList imported_;
};

}  // namespace

LegacyBackEnd::LegacyBackEnd() {
    Legacy::SetRootFolder(GetConfigPath(GetConfiguration(), ConfigKeys::kDatabasePath, "."));
}

void LegacyBackEnd::Refresh() {
    Legacy::OpenCatalogues::Instance().Refresh();
}

Answer<Owned<TEXT_LIST_T>> LegacyBackEnd::GetZoroIDList() {
    return {0, Legacy::ListAvailableCatalogues()};
}

/// An unknown catalogue has no messages.
Answer<Owned<MTF_MESSAGE_LIST_T>> LegacyBackEnd::GetMtfList(const std::string& catalogueId) {
    // Only the result is taken and the status becomes 0, so the host gets no error here.
    return {0, AnswerOf("mtfss_GetMtfList", catalogueId, Legacy::ListValidMessages).result};
}

Answer<CatalogueList> LegacyBackEnd::GetAllZoroList() {
    return {0, Legacy::DescribeCatalogues()};
}

int LegacyBackEnd::SaveAllZoroList(const CatalogueList& catalogues) {
    return Legacy::SaveCatalogues(catalogues);
}

int LegacyBackEnd::DeleteZoro(const std::string& catalogueId) {
    return Legacy::RemoveCatalogue(catalogueId);
}

std::unique_ptr<Import> LegacyBackEnd::BeginImport(MtfProgress* progress, bool accept) {
    return std::make_unique<MissionFiles>(progress, accept);
}

/// Catalogues of other versions are imported again when somebody asks for them.
Answer<bool> LegacyBackEnd::UpdateSchemas(MtfProgress*) {
    // A failed clean-up is logged and the answer is still true, so it cannot keep the host from
    // starting work.
    try {
        Legacy::RemoveLeftovers();
    } catch (const std::exception& failure) {  // such as missing rights; nothing depends on it
        Log_WriteAt(Here(), "Cannot remove what killed processes have left: %s", failure.what());
    }
    return {0, true};
}

}  // namespace Dunex::Engine
