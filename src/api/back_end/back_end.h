#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include <boost/filesystem/path.hpp>

#include <dunex/identifiers.h>
#include <dunex/plain_types.h>
#include <dunex/results.h>

#include "api/back_end/answers.h"
#include "shared/error_texts/error_texts.h"
#include "shared/message_view/message_view.h"

namespace Dunex::Engine {

/// Files that are imported together. All that is added is read and built first; it counts with Finish.
/// Without that nothing has changed.
class Import {
public:
    virtual ~Import() = default;

    /// 0, or why the file is left out.
    virtual int Add(const boost::filesystem::path& file) = 0;
    /// Answers what the import has brought, at least.
    virtual CatalogueList Finish() = 0;
};

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"  // the names say what is asked

/// One kind of catalogue behind the dispatcher. Most operations are those of <dunex/functions.h>. The answers
/// here are those of a back-end in which nothing is installed; each overrides what it has.
///
/// A status is 0 when it is done, negative when it has failed, positive for another outcome (status.h).
class BackEnd {
public:
    using Path = boost::filesystem::path;
    using Texts = std::vector<std::string>;
    using Templates = std::vector<const MtfTemplateFile*>;
    using Errors = Owned<MSG_ERRORCODE_LIST_T>;

    /// At the beginning of every exported call: takes over what other processes have changed. What was found
    /// before may be gone afterwards, and definitions stay as they are until the call ends or changes them.
    virtual void Refresh() {}

    // ---- Messages

    virtual Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view text) {
        return {Status::kNotIdentified};
    }
    virtual MessageAnswer IdentifyAndValidateMsg(std::string_view text, int options, bool identifyOnly) {
        return {Status::kNotIdentified};
    }
    virtual MessageAnswer ParseMsg(const MsgId* message, std::string_view text, int options, int firstSet,
                                   int lastSet, bool keepUnrecognised) {
        return {Status::kNotRead};
    }
    /// Without a message the text says which it is.
    virtual Answer<Errors> ValidateBuffer(const MsgId* message, std::string_view text, int options,
                                          int firstSet, int lastSet, bool longNames) {
        return {Status::kNoDefinition};
    }
    virtual Answer<Errors> ValidateMsg(const MsgId* message, const MtfNode* tree, int options,
                                       int segmentStart, int firstSet, int lastSet, bool longNames,
                                       bool upperCaseNames) {
        return {Status::kNoDefinition};
    }
    virtual Answer<Errors> ValidateField(const MsgId* message, const MtfNode* field, bool checkEmpty) {
        return {Status::kNoDefinition};
    }
    virtual Answer<Errors> ValidateElmField(const MsgId* message, const FieldId* component, int setNumber,
                                            int componentNumber, const char* value, char occurrence) {
        return {Status::kNoDefinition};
    }
    virtual Answer<Owned<MTFSS_SPLITFIELD_A_T>> SplitField(const FieldId* field, const char* value) {
        return {};
    }
    virtual Answer<MessageParts> ExtractBuffer(std::string_view text, const MsgId* message, bool binary) {
        return {Status::kNoText};
    }
    virtual Answer<WrittenMessage> FormatMsg(const MsgId* message, const MtfNode* tree, int options,
                                             bool wrapLines, char form, bool trimFields) {
        return {-1};
    }
    virtual Answer<OptionalText> ReformatMsg(const MsgId* message, std::string_view text, char form) {
        return {-1};
    }
    virtual Answer<Owned<GHOST_ITEM_T>> MsgGhost(const MsgId& message, const MtfNode* tree) { return {}; }
    /// The rule that an error record names, in English. Those of message standards are already.
    virtual std::string DescribeRule(const std::string& rule, const Shared::RuleWording& wording) {
        return rule;
    }
    virtual void SetErrorString(unsigned code, const char* text) {}

    // ---- Definitions

    virtual Answer<Owned<MESSAGE_DEFINITION_T>> GetMsgDef(const MsgId& message) { return {}; }
    virtual Answer<DeepDefinition> GetDeepMsgDef(const MsgId& message) { return {}; }
    virtual Answer<Owned<SET_DEFINITION_T>> GetSetDef(const SetId& set) { return {}; }
    virtual Answer<Owned<CLASS_DEFINITION_T>> GetClsDef(const std::string& className,
                                                        const std::string& catalogueId) {
        return {};
    }
    virtual Answer<Owned<CMP_FLD_LIST_T>> GetCmpFldDef(const FieldId& field) { return {}; }
    virtual Answer<LegalValues> GetLegalFieldValues(const FieldId& field) { return {}; }
    virtual Answer<LegalValues> GetRangeSpec(const FieldId& field) { return {}; }
    virtual Answer<OptionalText> LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask) {
        return {};
    }
    virtual Answer<std::string> GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask,
                                              bool markers) {
        return {};
    }
    virtual int GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                             const std::string& language) {
        return Status::kNothingFound;
    }
    virtual Answer<std::string> GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field) {
        return {-1};
    }

    /// What shared code needs to know of a message: templates and long versions ask nothing else.
    virtual Shared::MessageView ViewOf(const MsgId& message) { return {}; }

    // ---- Catalogues

    /// For who decides by what the lists say: another process may have installed something since.
    virtual void OpenInstalled() {}
    virtual Answer<Owned<TEXT_LIST_T>> GetZoroIDList() { return {0}; }
    virtual Answer<Owned<MTF_MESSAGE_LIST_T>> GetMtfList(const std::string& catalogueId) { return {}; }
    virtual Answer<CatalogueList> GetAllZoroList() { return {0}; }
    virtual int SaveAllZoroList(const CatalogueList& catalogues) { return Status::kNothingFound; }
    virtual int DeleteZoro(const std::string& catalogueId) { return Status::kNothingFound; }
    /// Without `accept` what the files bring is only offered: SaveAllZoroList accepts it.
    virtual std::unique_ptr<Import> BeginImport(MtfProgress* progress, bool accept) { return {}; }
    virtual Answer<std::string> GetSchemaIdentity(const Path& file) { return {}; }
    /// Answers the messages that are left out because files are missing. Appends to `exportedCatalogues`, and
    /// sets `proceed` to false when the host stops the export.
    virtual Texts ExportToFolder(const Path& folder, const Texts& items, Texts& exportedCatalogues,
                                 MtfProgress* progress, bool& proceed) {
        return {};
    }
    /// False when a catalogue could not be brought up to date.
    virtual Answer<bool> UpdateSchemas(MtfProgress* progress) { return {0, true}; }
    virtual Answer<bool> DataUpdateNeeded() { return {0, false}; }

    // ---- Templates

    virtual Answer<std::unique_ptr<MtfTemplateList>>
    GetMtfTemplateList(char kind, const MessageIdList* messages, int options) {
        return {0};
    }
    virtual Answer<std::unique_ptr<MtfTemplate>> GetMtfTemplate(const TemplateId& id) { return {}; }
    virtual int SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) {
        return -1;
    }
    /// Gives messages of the catalogue templates of the user's own, all in one change. Who has one, or has
    /// filled that of the message, keeps it. Answers those that are left out: their messages are not here, or
    /// have no place for the content.
    virtual Answer<Templates> AddOwnTemplates(const std::string& catalogueId, const Templates& templates) {
        return {0, templates};
    }
    virtual int DeleteMtfTemplate(const TemplateId& id) { return Status::kNothingFound; }
    virtual int UpdateMtfTemplateUsage(const TemplateId& id) { return Status::kNothingFound; }
    virtual Answer<Path> GetTemplatePath(const TemplateId& id) { return {-1}; }
    /// The number of the new template.
    virtual Answer<int> CreateBookEntry(const MsgId& message, const char* name, const char* description) {
        return {Status::kNothingFound, -1};
    }
    virtual int SaveBookEntry(const TemplateId& id, const char* name, const char* description) {
        return Status::kNothingFound;
    }

protected:
    ~BackEnd() = default;  // owned through a shared_ptr to the concrete type
};

#pragma GCC diagnostic pop

}  // namespace Dunex::Engine
