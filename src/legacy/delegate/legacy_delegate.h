#pragma once

#include <string>

#include "api/back_end/delegate.h"

namespace Dunex::Engine {

/// The back-end of legacy catalogues.
class LegacyDelegate final : public Delegate {
public:
    LegacyDelegate();  ///< reads where the catalogues lie, and opens none

    void Refresh() override;
    unsigned DefinitionsRevision() override;

    // ---- Catalogues

    Answer<Owned<TEXT_LIST_T>> GetZoroIDList() override;
    Answer<Owned<MTF_MESSAGE_LIST_T>> GetMtfList(const std::string& catalogueId) override;
    Answer<CatalogueList> GetAllZoroList() override;
    int SaveAllZoroList(const CatalogueList& catalogues) override;
    int DeleteZoro(const std::string& catalogueId) override;
    Answer<CatalogueList> ImportFile(MtfProgress* progress, const Path& file, bool commit) override;

    std::string DescribeRule(const std::string& rule, const Shared::RuleWording& wording) override;
};

}  // namespace Dunex::Engine
