#pragma once

#include "api/back_end/empty_delegate.h"

namespace Dunex::Engine {

/// The back-end of message standards. The operations stand in one file for each family.
///
/// Not built yet: operations that only pass on to EmptyDelegate.
class Zireru4Delegate final : public EmptyDelegate {
public:
    // ---- Lists of baselines, messages and templates (lists.cpp)

    int GetAllZoroList(CatalogueList& catalogues) override;
    int GetMtfList(const std::string& catalogueId, MTF_MESSAGE_LIST_T*& messages) override;
    int GetMtfTemplateList(char kind, const MessageIdList* filter, int flags,
                           MtfTemplateList*& entries) override;

    // ---- Templates (book_entries.cpp)

    int CreateBookEntry(const MsgId& message, const char* name, const char* description,
                        int& number) override;
    int SaveBookEntry(const TemplateId& id, const char* name, const char* description) override;
    int DeleteMtfTemplate(const TemplateId& id) override;
    int UpdateMtfTemplateUsage(const TemplateId& id) override;
    int GetMtfTemplate(const TemplateId& id, MtfTemplate*& found) override;

    // ---- Care of baselines (maintenance.cpp)

    int UpdateSchemas(MtfProgress* progress, bool& failed) override;
    int SaveAllZoroList(const CatalogueList& catalogues) override;
    int DeleteZoro(const std::string& catalogueId) override;
    int DataUpdateNeeded(bool& needed) override;

    // ---- Import and export (import_export.cpp)

    int ImportFile(MtfProgress* progress, const char* path, bool commit, CatalogueList& imported) override;
    int GetSchemaIdentity(const char* path, std::string& identity) override;
    Texts ExportToFolder(const Path& folder, const Texts& items, Texts& exportedCatalogues,
                         MtfProgress* progress, bool& proceed) override;

    // ---- Help pages (help.cpp)

    int GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                     const std::string& language) override;
    int GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field, std::string& path) override;

    // ---- Messages (messages.cpp)

    int IdentifyMsg(RAW_T text, MessageIdList*& candidates) override;
    int IdentifyAndValidateMsg(RAW_T text, int flags, MsgId*& message, MSG_ERRORCODE_LIST_T*& errors,
                               TreeHandle& tree, bool identifyOnly) override;
    int ParseMsg(const MsgId* message, int flags, int first, int last, RAW_T text, char& form,
                 TreeHandle& tree, SET_LINE_LIST_T*& lines, MSG_ERRORCODE_LIST_T*& errors,
                 bool keepUnrecognised, const MsgId* unused) override;
    int ValidateMsg(const MsgId* message, int flags, int segmentStart, int first, int last,
                    const MtfNode* tree, MSG_ERRORCODE_LIST_T*& errors, bool longNames,
                    bool upperCaseNames) override;
    int ValidateBuffer(const MsgId* message, int flags, int first, int last, RAW_T text,
                       MSG_ERRORCODE_LIST_T*& errors, bool keepUnrecognised, bool longNames,
                       RAW_T& unused) override;
    int ExtractBuffer(std::string_view text, const MsgId* message, OptionalText& before,
                      OptionalText& content, OptionalText& after, bool binary) override;

    // ---- Writing messages (formatting.cpp)

    int FormatMsg(const MsgId* message, const MtfNode* tree, int flags, bool wrapLines, char form, RAW_T& out,
                  bool& lineTooLong, bool trimFields) override;
    int ReformatMsg(const MsgId* message, RAW_T text, char form, RAW_T& out) override;
    int MsgGhost(const MsgId& message, const MtfNode* tree, GHOST_ITEM_T*& ghosts) override;
    int BuildLongVers(const MsgId* message, RAW_T text, RAW_T& out) override;
    int SetErrorString(unsigned code, const char* text) override;

    // ---- Single fields (fields.cpp)

    int ValidateField(const MsgId* message, const MtfNode* node, MSG_ERRORCODE_LIST_T*& errors,
                      bool checkEmpty) override;
    int ValidateElmField(const MsgId* message, const FieldId* field, int setNumber, int component,
                         const char* value, char occurrence, MSG_ERRORCODE_LIST_T*& errors) override;
    int SplitField(const FieldId* field, const char* value, MTFSS_SPLITFIELD_A_T*& parts) override;

    // ---- Definitions (definitions.cpp)

    int GetClsDef(const std::string& className, const std::string& catalogueId,
                  CLASS_DEFINITION_T*& definition) override;
    int GetSetDef(const SetId& set, SET_DEFINITION_T*& definition) override;
    int GetCmpFldDef(const FieldId& field, CMP_FLD_LIST_T*& elements) override;
    int GetMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition) override;
    int GetDeepMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition,
                      SET_DEFINITION_LIST_T*& sets) override;

    // ---- Legal values and characters (legal_values.cpp)

    int GetLegalFieldValues(const FieldId& field, int templateNumber, TEXT_LIST_T*& codes,
                            TEXT_LIST_T*& items, TEXT_LIST_T*& explanations) override;
    int GetRangeSpec(const FieldId& field, int templateNumber, TEXT_LIST_T*& a, TEXT_LIST_T*& b,
                     TEXT_LIST_T*& c) override;
    int LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, OptionalText& text,
                   int& unused) override;
    int GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, bool markers,
                      std::string& text) override;
};

}  // namespace Dunex::Engine
