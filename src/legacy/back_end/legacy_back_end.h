#pragma once

#include <string>

#include "api/back_end/back_end.h"

namespace Dunex::Engine {

/// The back-end of legacy catalogues.
class LegacyBackEnd final : public BackEnd {
public:
    LegacyBackEnd();  ///< reads where the catalogues lie, and opens none

    void Refresh() override;

    // ---- Messages

    Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view text) override;
    MessageAnswer IdentifyAndValidateMsg(std::string_view text, int options, bool identifyOnly) override;
    MessageAnswer ParseMsg(const MsgId* message, std::string_view text, int options, int firstSet,
                           int lastSet, bool keepUnrecognised) override;
    Answer<Errors> ValidateBuffer(const MsgId* message, std::string_view text, int options, int firstSet,
                                  int lastSet, bool longNames) override;
    Answer<Errors> ValidateMsg(const MsgId* message, const MtfNode* tree, int options, int segmentStart,
                               int firstSet, int lastSet, bool longNames, bool upperCaseNames) override;
    Answer<MessageParts> ExtractBuffer(std::string_view text, const MsgId* message, bool binary) override;
    Answer<WrittenMessage> FormatMsg(const MsgId* message, const MtfNode* tree, int options, bool wrapLines,
                                     char form, bool trimFields) override;
    Answer<OptionalText> ReformatMsg(const MsgId* message, std::string_view text, char form) override;
    Answer<Owned<GHOST_ITEM_T>> MsgGhost(const MsgId& message, const MtfNode* tree) override;

    Answer<Errors> ValidateField(const MsgId* message, const MtfNode* field, bool checkEmpty) override;
    Answer<Errors> ValidateElmField(const MsgId* message, const FieldId* component, int setNumber,
                                    int componentNumber, const char* value, char occurrence) override;
    Answer<Owned<MTFSS_SPLITFIELD_A_T>> SplitField(const FieldId* field, const char* value) override;

    // ---- Definitions

    Answer<Owned<MESSAGE_DEFINITION_T>> GetMsgDef(const MsgId& message) override;
    Answer<DeepDefinition> GetDeepMsgDef(const MsgId& message) override;
    Shared::MessageView ViewOf(const MsgId& message) override;
    Answer<Owned<SET_DEFINITION_T>> GetSetDef(const SetId& set) override;
    Answer<Owned<CLASS_DEFINITION_T>> GetClsDef(const std::string& className,
                                                const std::string& catalogueId) override;
    Answer<Owned<CMP_FLD_LIST_T>> GetCmpFldDef(const FieldId& field) override;
    Answer<LegalValues> GetLegalFieldValues(const FieldId& field) override;
    Answer<LegalValues> GetRangeSpec(const FieldId& field) override;
    Answer<OptionalText> LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask) override;
    Answer<std::string> GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask,
                                      bool markers) override;
    int GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                     const std::string& language) override;
    Answer<std::string> GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field) override;

    // ---- Catalogues

    Answer<Owned<TEXT_LIST_T>> GetZoroIDList() override;
    Answer<Owned<MTF_MESSAGE_LIST_T>> GetMtfList(const std::string& catalogueId) override;
    Answer<CatalogueList> GetAllZoroList() override;
    int SaveAllZoroList(const CatalogueList& catalogues) override;
    int DeleteZoro(const std::string& catalogueId) override;
    std::unique_ptr<Import> BeginImport(MtfProgress* progress, bool accept) override;
    Texts ExportToFolder(const Path& folder, const Texts& items, Texts& exportedCatalogues,
                         MtfProgress* progress, bool& proceed) override;
    Answer<bool> UpdateSchemas(MtfProgress* progress) override;

    // ---- Templates

    Answer<std::unique_ptr<MtfTemplateList>> GetMtfTemplateList(char kind, const MessageIdList* messages,
                                                                int options) override;
    Answer<int> CreateBookEntry(const MsgId& message, const char* name, const char* description) override;
    int SaveBookEntry(const TemplateId& id, const char* name, const char* description) override;
    int UpdateMtfTemplateUsage(const TemplateId& id) override;
    int DeleteMtfTemplate(const TemplateId& id) override;
    Answer<std::unique_ptr<MtfTemplate>> GetMtfTemplate(const TemplateId& id) override;
    int SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) override;
    Answer<Templates> AddOwnTemplates(const std::string& catalogueId, const Templates& templates) override;
    Answer<Path> GetTemplatePath(const TemplateId& id) override;

    std::string DescribeRule(const std::string& rule, const Shared::RuleWording& wording) override;
};

}  // namespace Dunex::Engine
