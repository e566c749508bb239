#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "api/back_end/back_end.h"
#include "api/plain/error_codes.h"
#include "zireru4/sn/evaluation/phrases.h"
#include "zireru4/store/definition/standard.h"
#include "zireru4/store/schema_folder_update.h"
#include "zireru4/store/schema_manager.h"

namespace Dunex::Engine {

/// The back-end of message standards. The operations stand in one file for each family; core.cpp holds what
/// they share.
class Zireru4BackEnd final : public BackEnd {
public:
    Zireru4BackEnd();  ///< reads two settings and opens no file

    void Refresh() override;

    // ---- Lists of baselines, messages and templates (lists.cpp)

    Answer<Owned<TEXT_LIST_T>> GetZoroIDList() override;
    Answer<CatalogueList> GetAllZoroList() override;
    Answer<Owned<MTF_MESSAGE_LIST_T>> GetMtfList(const std::string& catalogueId) override;
    Answer<std::unique_ptr<MtfTemplateList>> GetMtfTemplateList(char kind, const MessageIdList* messages,
                                                                int options) override;

    // ---- Templates (book_entries.cpp)

    Answer<int> CreateBookEntry(const MsgId& message, const char* name, const char* description) override;
    int SaveBookEntry(const TemplateId& id, const char* name, const char* description) override;
    int DeleteMtfTemplate(const TemplateId& id) override;
    int UpdateMtfTemplateUsage(const TemplateId& id) override;

    // ---- What they hold (templates.cpp)

    Answer<std::unique_ptr<MtfTemplate>> GetMtfTemplate(const TemplateId& id) override;
    int SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) override;
    Answer<Templates> AddOwnTemplates(const std::string& catalogueId, const Templates& templates) override;
    Answer<Path> GetTemplatePath(const TemplateId& id) override;

    // ---- Care of baselines (maintenance.cpp)

    void OpenInstalled() override;
    Answer<bool> UpdateSchemas(MtfProgress* progress) override;
    int SaveAllZoroList(const CatalogueList& catalogues) override;
    int DeleteZoro(const std::string& catalogueId) override;
    Answer<bool> DataUpdateNeeded() override;

    // ---- Import and export (import.cpp, export.cpp)

    std::unique_ptr<Import> BeginImport(MtfProgress* progress, bool accept) override;
    Answer<std::string> GetSchemaIdentity(const Path& file) override;
    Texts ExportToFolder(const Path& folder, const Texts& items, Texts& exportedCatalogues,
                         MtfProgress* progress, bool& proceed) override;

    // ---- Help pages (help.cpp)

    int GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                     const std::string& language) override;
    Answer<std::string> GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field) override;

    // ---- Messages (messages.cpp)

    Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view text) override;
    MessageAnswer IdentifyAndValidateMsg(std::string_view text, int options, bool identifyOnly) override;
    MessageAnswer ParseMsg(const MsgId* message, std::string_view text, int options, int firstSet,
                           int lastSet, bool keepUnrecognised) override;
    Answer<Errors> ValidateMsg(const MsgId* message, const MtfNode* tree, int options, int segmentStart,
                               int firstSet, int lastSet, bool longNames, bool upperCaseNames) override;
    Answer<Errors> ValidateBuffer(const MsgId* message, std::string_view text, int options, int firstSet,
                                  int lastSet, bool longNames) override;
    Answer<MessageParts> ExtractBuffer(std::string_view text, const MsgId* message, bool binary) override;

    // ---- Writing messages (formatting.cpp)

    Answer<WrittenMessage> FormatMsg(const MsgId* message, const MtfNode* tree, int options, bool wrapLines,
                                     char form, bool trimFields) override;
    Answer<OptionalText> ReformatMsg(const MsgId* message, std::string_view text, char form) override;
    Answer<Owned<GHOST_ITEM_T>> MsgGhost(const MsgId& message, const MtfNode* tree) override;
    void SetErrorString(unsigned code, const char* text) override;

    // ---- Single fields (fields.cpp)

    Answer<Errors> ValidateField(const MsgId* message, const MtfNode* node, bool checkEmpty) override;
    Answer<Errors> ValidateElmField(const MsgId* message, const FieldId* field, int setNumber, int component,
                                    const char* value, char occurrence) override;
    Answer<Owned<MTFSS_SPLITFIELD_A_T>> SplitField(const FieldId* field, const char* value) override;

    // ---- Definitions (definitions.cpp)

    Answer<Owned<CLASS_DEFINITION_T>> GetClsDef(const std::string& className,
                                                const std::string& catalogueId) override;
    Answer<Owned<SET_DEFINITION_T>> GetSetDef(const SetId& set) override;
    Answer<Owned<CMP_FLD_LIST_T>> GetCmpFldDef(const FieldId& field) override;
    Answer<Owned<MESSAGE_DEFINITION_T>> GetMsgDef(const MsgId& message) override;
    Answer<DeepDefinition> GetDeepMsgDef(const MsgId& message) override;
    Shared::MessageView ViewOf(const MsgId& message) override;
    /// The definition of a message, out of its standard store, which is opened on first use. Null when nobody
    /// knows the message or its import is not accepted yet.
    const Zireru4::Definition::MessageFormat*
    LocateMessageFormat(const MsgId& id,
                        Zireru4::Definition::Report report = Zireru4::Definition::Report::Yes);
    const Zireru4::Definition::MessageFormat* LocateMessageFormat(const MsgId* id) {
        return id ? LocateMessageFormat(*id) : nullptr;
    }

    // ---- Legal values and characters (legal_values.cpp)

    Answer<LegalValues> GetLegalFieldValues(const FieldId& field) override;
    Answer<LegalValues> GetRangeSpec(const FieldId& field) override;
    Answer<OptionalText> LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask) override;
    Answer<std::string> GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask,
                                      bool markers) override;

private:
    /// A record and what it belongs to. Valid until a SchemaManager::WriteScope begins: look it up again
    /// there.
    struct TemplatePlace {
        Zireru4::SchemaManager* baseline;
        Zireru4::MessageData* message;
        Zireru4::TemplateData* record;
    };

    /// As IdentifyAndValidateMsg, but with other findings about the layout.
    MessageAnswer Judge(std::string_view text, int options, LayoutFindings layout);

    class SchemaSets;  ///< an import

    /// For operations that also answer before the first UpdateSchemas.
    void OpenStoresIfNone();
    Zireru4::SchemaFolderUpdate FolderUpdate(MtfProgress* progress);
    /// What Zireru4::Reimport asks for.
    void ImportKept(MtfProgress* progress, Zireru4::BaselineImport& import,
                    const std::vector<Zireru4::ListedImport>& imports);
    void DropUnacceptedBaselines();
    /// Takes a baseline from the list; its folder goes, too, when nobody else uses it.
    void DropBaseline(const Zireru4::SchemaManager& baseline);
    /// In the place of what the list has of the same baseline.
    void List(std::unique_ptr<Zireru4::SchemaManager> store);
    void RememberOffer(const Zireru4::SchemaData& baseline);
    void ForgetOffer(const Zireru4::SchemaData& accepted);
    /// Tells the log, once, when prepared stores that failed have taken the place of what this host has
    /// offered. False when they have not.
    bool ReportLostOffer(const std::string& catalogueId);
    /// False when the baseline lacks something that this host has offered: another one has given it up, and
    /// nothing changes.
    bool Accept(Zireru4::SchemaManager& baseline, const MtfMfmLmcList& decisions);

    /// The standard by which the message is judged. Null, without a line in the log, when there is none.
    const Zireru4::Definition::Standard* StandardOf(const MsgId& id);
    /// A host may name a baseline by its id, or by a text that gives the baseline's namespace with the
    /// message.
    static bool IsNamed(const Zireru4::SchemaData& baseline, const MsgId& id);
    /// Null when no open baseline has exactly this id.
    Zireru4::SchemaManager* FindBaseline(const std::string& catalogueId) const;
    /// By catalogue id and number, and by the message when the id names one.
    std::optional<TemplatePlace> FindTemplate(const TemplateId& id) const;
    /// Of several with the name the one with the number of the id, else the last.
    std::optional<TemplatePlace> FindTemplateNamed(const TemplateId& id, const std::string& messageId,
                                                   std::string_view name) const;
    /// Lists the templates of the baseline whose files have outlived their records, and those of the home
    /// folder when the baseline is imported again.
    void RestoreTemplates(Zireru4::BaselineImport& import, bool withHomeFolder);
    bool RestoreTemplate(Zireru4::SchemaData& baseline, const Path& file);
    /// Stores what `change` does to the template; false when there is none. `afterwards` does what goes with
    /// it, before anybody else can change something.
    bool ChangeTemplate(const TemplateId& id, const std::function<void(const TemplatePlace&)>& change,
                        const std::function<void()>& afterwards = {});

    /// Several sets of a standard may have one identifier: that of the message goes before others. Null, with
    /// a line in the log, when the standard has none.
    static const Zireru4::Definition::SetFormat* FindSet(const Zireru4::Definition::MessageFormat& message,
                                                         const std::string& setId);
    Path FindDefinitionFolder(const MsgId& id) const;
    Path HelpFolderOfUnknown(const MsgId& id) const;
    const Zireru4::Definition::Standard* OpenDefinition(const MsgId& id);
    const Zireru4::Definition::Standard* OpenStandard(const Path& file);
    /// A definition that cannot be read is made anew. When its schemas are damaged, too, it is refused: then
    /// older imports judge its messages. False when the system does not let us.
    bool MendImport(const Path& importFolder);

    Path schemaFolder_;  ///< of all baselines; empty when none is set
    Path homeFolder_;
    Zireru4::OpenStores baselines_;
    /// By catalogue id, the schema sets that a baseline had with what this host has offered last.
    std::map<std::string, std::set<std::string>> offers_;
    std::vector<std::unique_ptr<Zireru4::MappedStore>> standards_;
    /// Found ones, by both ids. Whoever changes definitions clears them.
    std::map<std::pair<std::string, std::string>, const Zireru4::Definition::MessageFormat*> messages_;
    std::uint64_t seenChanges_ = 0;                                  ///< of FolderWatch
    Zireru4::SN::PhraseTable phrases_ = Zireru4::SN::MakePhrases();  ///< the words of rule texts
};

}  // namespace Dunex::Engine
