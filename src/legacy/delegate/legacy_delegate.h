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

    // ---- Definitions

    Answer<Owned<MESSAGE_DEFINITION_T>> GetMsgDef(const MsgId& message) override;
    Answer<DeepDefinition> GetDeepMsgDef(const MsgId& message) override;
    Answer<Owned<SET_DEFINITION_T>> GetSetDef(const SetId& set) override;
    Answer<Owned<CLASS_DEFINITION_T>> GetClsDef(const std::string& className,
                                                const std::string& catalogueId) override;
    Answer<Owned<CMP_FLD_LIST_T>> GetCmpFldDef(const FieldId& field) override;
    Answer<LegalValues> GetLegalFieldValues(const FieldId& field) override;
    Answer<LegalValues> GetRangeSpec(const FieldId& field) override;
    Answer<OptionalText> LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask) override;
    Answer<std::string> GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask,
                                      bool markers) override;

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
