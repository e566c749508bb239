#include <algorithm>
#include <iterator>
#include <utility>

#include <boost/algorithm/string/join.hpp>
#include <boost/filesystem/operations.hpp>
#include <dunex/exception.h>

#include "runtime/own_exceptions.h"
#include "runtime/report.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/import/import_schemas.h"

// Keeps the list of open baselines in step with the schema folder, and the folder with what the host decides.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

/// What the host may change in its list of catalogues.
void StoreChanges(const MtfMfmLmcList& catalogue, SchemaData& baseline) {
    baseline.state = static_cast<RecordState>(catalogue.state);
    baseline.description = catalogue.description;
    for (const auto& entry : catalogue.messages) {
        for (const auto& message : baseline.messages) {
            if (!entry || message->name != entry->mtfId) continue;
            message->state = static_cast<RecordState>(entry->state);
            message->validFrom = static_cast<std::uint32_t>(entry->validFrom);
            message->validTo = static_cast<std::uint32_t>(entry->validTo);
            message->enabled = entry->enabled == 'Y';
        }
    }
}

std::vector<boost::filesystem::path> OutdatedDefinitions(const OpenStores& baselines) {
    std::vector<boost::filesystem::path> all;
    for (const auto& baseline : baselines) {
        SchemaManager* const accepted = baseline->Accepted();
        if (accepted)
            std::ranges::move(FindOutdatedDefinitions(accepted->Root(), baseline->BaselineFolder()),
                              std::back_inserter(all));
    }
    return all;
}

/// Who may only read a baseline cannot keep others from removing it. What cannot be looked at just now is
/// there, and a volume that is away for a moment has no schema folder either.
bool IsGone(const SchemaManager& baseline) {
    const boost::filesystem::path folder = baseline.BaselineFolder();
    boost::system::error_code isUnknown;
    const auto found = status(baseline.IsWaiting() ? folder : baseline.Path(), isUnknown);
    return found.type() == boost::filesystem::file_not_found && exists(folder.parent_path(), isUnknown);
}

struct GivenUp {
    std::string schemaSet;
};

}  // namespace

SchemaFolderUpdate Zireru4BackEnd::FolderUpdate(MtfProgress* progress) {
    return {baselines_, schemaFolder_,
            [this, progress](BaselineImport& import, const std::vector<ListedImport>& imports) {
                ImportKept(progress, import, imports);
            }};
}

void Zireru4BackEnd::ImportKept(MtfProgress* progress, BaselineImport& import,
                                const std::vector<ListedImport>& imports) {
    for (const ListedImport& kept : imports) {
        if (!ImportKeptSchemas(progress, import, kept)) import.AddRefused(kept);
    }
    RestoreTemplates(import, true);
}

void Zireru4BackEnd::OpenStoresIfNone() {
    if (!baselines_.empty() || schemaFolder_.empty()) return;
    WithOwnExceptions([&] { FolderUpdate(nullptr).Run(false); });
}

/// One that cannot be opened concerns nobody who asks for others.
void Zireru4BackEnd::OpenInstalled() try {
    messages_.clear();  // those of a copy count no more when the standard itself is there again
    if (!schemaFolder_.empty()) FolderUpdate(nullptr).Run(false);
} catch (const std::exception& failure) {
    ReportError(Here(), failure.what());
}

void Zireru4BackEnd::List(std::unique_ptr<SchemaManager> store) {
    messages_.clear();
    PutInPlace(std::move(store), baselines_);
}

Answer<bool> Zireru4BackEnd::UpdateSchemas(MtfProgress* progress) {
    bool succeeded = schemaFolder_.empty() || FolderUpdate(progress).Run(progress != nullptr);
    DropUnacceptedBaselines();
    const std::vector<Path> outdated = OutdatedDefinitions(baselines_);
    for (const Path& import : outdated) {
        try {
            succeeded &= MendImport(import);
        } catch (const Exception&) {  // another process is doing it
            succeeded = false;
        }
    }
    if (!outdated.empty()) succeeded &= FolderUpdate(progress).Run(false);  // schemas may have been refused
    messages_.clear();
    return {0, succeeded};
}

void Zireru4BackEnd::DropUnacceptedBaselines() {
    offers_.clear();
    for (std::size_t place = baselines_.size(); place-- > 0;) {
        SchemaManager& baseline = *baselines_[place];
        const bool isGone = IsGone(baseline);
        if (!isGone && baseline.Root().isAccepted) continue;
        const bool isDeleted = isGone || baseline.Root().state == RecordState::Deleted;
        if (isDeleted || !baseline.GiveUpWaiting()) DropBaseline(baseline);
    }
}

void Zireru4BackEnd::DropBaseline(const SchemaManager& baseline) {
    const Path folder = baseline.BaselineFolder();
    std::erase_if(baselines_, [&](const auto& listed) { return listed.get() == &baseline; });
    std::erase_if(standards_, [&](const auto& standard) {
        return standard->File().parent_path().parent_path() == folder;
    });
    messages_.clear();
    RemoveBaselineFolderIfUnlocked(folder);
}

Answer<bool> Zireru4BackEnd::DataUpdateNeeded() {
    const bool needed = IsDataUpdateNeeded(schemaFolder_);
    if (needed) ReportError(Here(), "The imported schemas needs an update!");
    return {0, needed};
}

int Zireru4BackEnd::SaveAllZoroList(const CatalogueList& catalogues) {
    messages_.clear();  // also when a later baseline cannot be accepted
    std::vector<std::string> deleted;
    for (const auto& catalogue : catalogues) {
        const bool isDeleted = static_cast<RecordState>(catalogue->state) == RecordState::Deleted;
        if (!isDeleted && ReportLostOffer(catalogue->zoroId)) return -1;
        for (const auto& baseline : baselines_) {
            if (baseline->Root().zoroId != catalogue->zoroId) continue;
            if (isDeleted) {
                deleted.push_back(catalogue->zoroId);
            } else {
                if (!Accept(*baseline, *catalogue)) return -1;
            }
        }
    }
    for (const std::string& catalogueId : deleted) {
        if (const int status = DeleteZoro(catalogueId); status != 0) return status;
    }
    return 0;
}

void Zireru4BackEnd::RememberOffer(const SchemaData& baseline) {
    std::set<std::string>& offer = offers_[std::string(baseline.zoroId)];
    for (const ImportData& import : baseline.imports) offer.emplace(import.schemaSet);
}

/// What counts now is no offer any more. What others have given up still is: the next list says so.
void Zireru4BackEnd::ForgetOffer(const SchemaData& accepted) {
    std::set<std::string>& offer = offers_[std::string(accepted.zoroId)];
    for (const ImportData& import : accepted.imports) offer.erase(std::string(import.schemaSet));
}

bool Zireru4BackEnd::ReportLostOffer(const std::string& catalogueId) {
    if (offers_[catalogueId].empty() || FindBaseline(catalogueId)) return false;
    OpenInstalled();  // others may have accepted it
    if (FindBaseline(catalogueId)) return false;
    ReportError(Here(), "An import that failed has taken the place of those that waited for " + catalogueId +
                            ". Please import again: " +
                            boost::algorithm::join(std::exchange(offers_[catalogueId], {}), ", "));
    return true;
}

bool Zireru4BackEnd::Accept(SchemaManager& baseline, const MtfMfmLmcList& decisions) try {
    const std::set<std::string> offer = std::exchange(offers_[decisions.zoroId], {});
    baseline.Accept([&](SchemaData& stored) {
        for (const std::string& schemaSet : offer) {
            if (!stored.FindImportOf(schemaSet)) throw GivenUp{schemaSet};
        }
        StoreChanges(decisions, stored);
    });
    return true;
} catch (const GivenUp& offer) {
    ReportError(Here(), "Another process has given up the imports that waited for " + decisions.zoroId +
                            ". Please import again: " + offer.schemaSet);
    if (baseline.IsGivenUp()) DropBaseline(baseline);
    return false;
}

int Zireru4BackEnd::DeleteZoro(const std::string& catalogueId) {
    OpenInstalled();
    offers_.erase(catalogueId);
    SchemaManager* baseline = FindBaseline(catalogueId);
    if (!baseline) return Status::kNothingFound;

    baseline->MarkDeleted();
    DropBaseline(*baseline);
    return 0;
}

}  // namespace Dunex::Engine
