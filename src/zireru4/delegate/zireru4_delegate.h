#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "api/back_end/empty_delegate.h"
#include "runtime/error_handler.h"
#include "zireru4/sn/evaluation/phrases.h"
#include "zireru4/store/schema_folder_update.h"
#include "zireru4/store/schema_manager.h"
#include "zireru4/store/standard_manager.h"
#include "zireru4/store/template_list.h"

namespace Dunex::Engine {

/// The back-end of message standards. The operations stand in one file for each family; core.cpp holds what
/// they share.
///
/// Not built yet: operations that only pass on to EmptyDelegate.
class Zireru4Delegate final : public EmptyDelegate {
public:
    Zireru4Delegate();  ///< reads two settings and opens no file

    unsigned DefinitionsRevision() override;

    // ---- Lists of baselines, messages and templates (lists.cpp)

    int GetZoroIDList(TEXT_LIST_T*& ids) override;
    int GetAllZoroList(CatalogueList& catalogues) override;
    int GetMtfList(const std::string& catalogueId, MTF_MESSAGE_LIST_T*& messages) override;
    int GetMtfTemplateList(char kind, const MessageIdList* messages, int options,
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
    /// The dispatcher never asks for it here: the other back-end puts the errors of both into words.
    int GenerateErrorDesc(MSG_ERRORCODE_LIST_T* error, const MESSAGE_DEFINITION_T* definition,
                          OptionalText& text, int useElementName, int keepCase, bool isLegacy, int longText,
                          int placeholders, char*** values) override;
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
    /// The definition of a message, out of its standard store, which is opened on first use. Null, with a
    /// line in the log, when nobody knows the message or its import is not accepted yet.
    const Zireru4::Definition::MessageFormat* LocateMessageFormat(const MsgId& id);
    const Zireru4::Definition::MessageFormat* LocateMessageFormat(const MsgId* id) {
        return id ? LocateMessageFormat(*id) : nullptr;
    }

    // ---- Legal values and characters (legal_values.cpp)

    int GetLegalFieldValues(const FieldId& field, int templateNumber, TEXT_LIST_T*& codes,
                            TEXT_LIST_T*& items, TEXT_LIST_T*& explanations) override;
    int GetRangeSpec(const FieldId& field, int templateNumber, TEXT_LIST_T*& codes, TEXT_LIST_T*& items,
                     TEXT_LIST_T*& explanations) override;
    int LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, OptionalText& text,
                   int& unused) override;
    int GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, bool markers,
                      std::string& text) override;

private:
    /// A record and what it belongs to. Valid until a SchemaManager::WriteScope begins: look it up again
    /// there.
    struct TemplatePlace {
        Zireru4::SchemaManager* baseline;
        Zireru4::MessageData* message;
        Zireru4::TemplateData* record;
    };
    struct MessagePlace {
        Zireru4::StandardManager* standard = nullptr;
        const Zireru4::Definition::MessageFormat* format = nullptr;
    };

    /// The first line of every operation: maps what other processes have changed and closes definitions that
    /// are replaced. What was found before may be gone afterwards.
    void RefreshStores();
    /// For operations that also answer before the first UpdateSchemas.
    void OpenStoresIfNone();
    Zireru4::SchemaFolderUpdate FolderUpdate(MtfProgress* progress);
    void DropUncommittedBaselines();
    /// Takes a baseline from the list; its folder goes, too, when nobody else uses it.
    void DropBaseline(const Zireru4::SchemaManager& baseline);
    bool CanImport(const Path& file);  ///< else the log says why not
    /// `place` is that of the baseline in the list, or its end for a new one.
    bool Import(const Zireru4::SchemaImport& importer, const Path& folder, std::size_t place, bool commit);

    /// The standard that holds the message: the same search without its report.
    Zireru4::StandardManager* OpenStandardOf(const MsgId& id);
    /// Calls visit(standard) for the standards of the catalogue that hold the message, until it answers true.
    /// False when there is none.
    template <class Visit> bool ForEachStandard(const MsgId& id, const Visit& visit);
    /// A host may name a baseline by its id, or by a text that gives the baseline's namespace with the
    /// message.
    static bool IsNamed(const Zireru4::SchemaData& baseline, const MsgId& id);
    /// Null when no open baseline has exactly this id.
    Zireru4::SchemaManager* FindBaseline(const std::string& catalogueId) const;
    /// By catalogue id and number; the message in the id does not count.
    std::optional<TemplatePlace> FindTemplate(const TemplateId& id) const;
    std::vector<Zireru4::ListedTemplate> TemplatesOf(const MessageIdList& messages) const;
    /// Stores what `change` does to the template; false when there is none.
    bool ChangeTemplate(const TemplateId& id, const std::function<void(const TemplatePlace&)>& change);

    MessagePlace FindMessage(const MsgId& id, Zireru4::Definition::Report report);
    Path FindDefinitionFolder(const MsgId& id) const;
    Path HelpFolderOfUnknown(const MsgId& id) const;
    Zireru4::StandardManager* OpenStandard(const Path& file);
    void ForgetMessages();  ///< definitions have changed

    ErrorHandler::DefaultErrorHandler errors_;
    Path schemaFolder_;  ///< of all baselines; empty when none is set
    Path homeFolder_;
    Zireru4::OpenStores schemaManagers_;
    std::vector<std::unique_ptr<Zireru4::StandardManager>> standardManagers_;
    std::map<std::pair<std::string, std::string>, MessagePlace> messages_;  ///< found ones, by both ids
    unsigned revision_ = 0;
    Zireru4::SN::PhraseTable phrases_ = Zireru4::SN::MakeHostPhrases();  ///< the words of rule texts
};

template <class Visit> bool Zireru4Delegate::ForEachStandard(const MsgId& id, const Visit& visit) {
    OpenStandardOf(id);  // the answer must not depend on earlier questions
    bool found = false;
    for (const auto& store : standardManagers_) {
        const Zireru4::Definition::Standard& standard = store->Root();
        if (standard.GetNamespaceComponent() != id.zoroId) continue;
        if (!standard.FindMessageFormat(id.mtfId, Zireru4::Definition::Report::No)) continue;
        found = true;
        if (visit(standard)) break;
    }
    return found;
}

}  // namespace Dunex::Engine
