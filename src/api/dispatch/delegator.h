#pragma once

#include <array>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "api/back_end/back_ends.h"
#include "api/dispatch/free_text_repair.h"
#include "api/dispatch/message_answer.h"

namespace Dunex::Engine {

/// Stands between the exported functions and the back-ends. Most operations go to the back-end that the id of
/// the catalogue names, and return what it answers; a few join or improve the answers of both.
class Delegator {
public:
    using Path = Delegate::Path;
    using OptionalText = Delegate::OptionalText;

    /// The dispatcher of the process. A back-end must not call this: it may still be in the making.
    static Delegator& Instance();

    explicit Delegator(BackEnds backEnds);

    // ---- Messages

    /// True when the text names a message of a standard. The first three texts of `standard` then are the
    /// name of the message, the standard and the version; else they are empty. Throws ZOLT::Exception for an
    /// XML document in a namespace of no known form.
    bool IdentifyText(const std::string& text, SchemaReference& standard);

    /// The messages that a text may be: 0 one, 20005 none, 20006 several.
    int IdentifyMsg(RAW_T text, MessageIdListHandle& candidates, SchemaReference& standard);

    /// The best answer of the back-ends; 20001 when none knows the message.
    MessageAnswer IdentifyAndValidateMsg(RAW_T text, int options, SchemaReference& standard,
                                         bool identifyOnly);

    MessageAnswer ParseMsg(const MsgId* message, int options, int firstSet, int lastSet, RAW_T text,
                           bool keepUnrecognised, const MsgId* unused);
    MessageAnswer ValidateBuffer(const MsgId* message, int options, int firstSet, int lastSet, RAW_T text,
                                 bool longNames, RAW_T& unused);
    int ValidateMsg(const MsgId* message, int options, int segmentStart, int firstSet, int lastSet,
                    const MtfNode* tree, MSG_ERRORCODE_LIST_T*& errors, bool longNames, bool upperCaseNames);
    int ValidateField(const MsgId* message, const MtfNode* field, MSG_ERRORCODE_LIST_T*& errors,
                      bool checkEmpty);
    int ValidateElmField(const MsgId* message, const FieldId* component, int setNumber, int componentNumber,
                         const char* value, char occurrence, MSG_ERRORCODE_LIST_T*& errors);
    int SplitField(const FieldId* field, const char* value, MTFSS_SPLITFIELD_A_T*& parts);

    /// Finds a message in a longer text; 22 when there is no text.
    int ExtractBuffer(const char* text, std::size_t length, const MsgId* message, OptionalText& before,
                      OptionalText& content, OptionalText& after, bool binary);

    int FormatMsg(const MsgId* message, const MtfNode* tree, int options, bool wrapLines, char form,
                  RAW_T& out, bool& lineTooLong, bool trimFields);
    int ReformatMsg(const MsgId* message, RAW_T text, char form, RAW_T& out);
    int BuildLongVers(const MsgId* message, RAW_T text, RAW_T& out);
    int MsgGhost(const MsgId& message, const MtfNode* tree, GHOST_ITEM_T*& ghosts);
    int GenerateErrorDesc(const std::string& catalogueId, MSG_ERRORCODE_LIST_T* error,
                          const MESSAGE_DEFINITION_T* definition, OptionalText& text, int useElementName,
                          int keepCase, int longText, int placeholders, char*** values);
    void SetErrorString(unsigned code, const char* text);

    // ---- Definitions

    int GetMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition);
    int GetDeepMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition, SET_DEFINITION_LIST_T*& sets);
    int GetSetDef(const SetId& set, SET_DEFINITION_T*& definition);
    int GetClsDef(const std::string& className, const std::string& catalogueId,
                  CLASS_DEFINITION_T*& definition);
    int GetCmpFldDef(const FieldId& field, CMP_FLD_LIST_T*& elements);
    int GetLegalFieldValues(const FieldId& field, TEXT_LIST_T*& codes, TEXT_LIST_T*& items,
                            TEXT_LIST_T*& explanations);
    int GetRangeSpec(const FieldId& field, TEXT_LIST_T*& codes, TEXT_LIST_T*& items,
                     TEXT_LIST_T*& explanations);
    int LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, OptionalText& text,
                   int& unused);
    int GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, bool markers,
                      std::string& text);
    int GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                     const std::string& language);
    int GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field, std::string& path);

    // ---- Catalogues

    int GetZoroIDList(TEXT_LIST_T*& ids);
    int GetMtfList(const std::string& catalogueId, MTF_MESSAGE_LIST_T*& messages);
    int GetAllZoroList(CatalogueList& catalogues);
    int SaveAllZoroList(const CatalogueList* catalogues);
    int DeleteZoro(const std::string& catalogueId);
    int UpdateSchemas(MtfProgress* progress, bool& failed);
    int DataUpdateNeeded(bool& needed);

    /// Imports a file, or all importable files of a folder: 1 not importable, 20008 stopped by the host.
    int ImportFile(MtfProgress* progress, const char* path, bool commit, CatalogueList& imported);

    // ---- Templates

    int GetMtfTemplateList(char kind, const MessageIdList* messages, int options,
                           TemplateListHandle& entries);
    int GetMtfTemplate(const TemplateId& id, MtfTemplate*& found);
    int SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name);
    int DeleteMtfTemplate(const TemplateId& id);
    int UpdateMtfTemplateUsage(const TemplateId& id);
    int GetTemplatePath(const TemplateId& id, Path& path);
    int CreateBookEntry(const MsgId& message, const char* name, const char* description, int& number);
    int SaveBookEntry(const TemplateId& id, const char* name, const char* description);

    /// The text of a template file. It arrives also when a back-end failed.
    int FormatTemplate(const MtfTemplateFile* templates, int options, RAW_T& out);

    /// 1 when no back-end found a template in the text.
    int ParseTemplate(RAW_T text, int options, TemplateFileHandle& entries);

private:
    struct KnownSetTypes {
        unsigned revision = 0;
        SetTypes types;
    };

    /// Lives while definitions may change. What was known about them is forgotten at its end.
    struct DefinitionChange {
        explicit DefinitionChange(Delegator& itsDelegator) : delegator(itsDelegator) {}
        ~DefinitionChange() { delegator.setTypes_.clear(); }

        Delegator& delegator;
    };

    Delegate& BackEndOf(const std::string& catalogueId) const;
    /// That of standards for null.
    template <class Id> Delegate& BackEndOf(const Id* id) const {
        return id ? BackEndOf(id->zoroId) : *backEnds_.standards;
    }
    /// For null the one that the text names.
    Delegate& BackEndOf(const MsgId* message, const std::string& text);
    /// Those that may know the text: that of standards alone when IdentifyText is true.
    std::span<Delegate* const> BackEndsFor(const std::string& text, SchemaReference& standard);

    /// Empty when the back-end has no such class.
    ClassDefinitionHandle ClassOf(const MsgId* message);
    const SetTypes& GetSetTypes(const MsgId& message);
    /// The text as it is when nothing is known about the message.
    std::string RepairText(const MsgId& message, const ClassDefinitionHandle& messageClass,
                           const std::string& text);
    MsgId MsgIdFromMsgidSet(const std::string& text);

    int ImportDirectory(MtfProgress* progress, const Path& folder, bool commit, CatalogueList& imported);
    void FindImportableFiles(const Path& folder, std::vector<Path>& files);
    int ImportSingleFile(MtfProgress* progress, const Path& file, bool commit, CatalogueList& imported);

    BackEnds backEnds_;
    std::array<Delegate*, 2> inOrder_;  ///< both, as they are asked: legacy, then standards
    std::map<std::tuple<std::string, std::string, std::string>, KnownSetTypes> setTypes_;
};

}  // namespace Dunex::Engine
