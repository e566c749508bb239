/*
 * Declares what the dispatcher can ask of one kind of catalogue, from reading and checking
 * messages to definitions, imports and templates. Calls hand results back through reference
 * parameters beside the returned status; ExportToFolder and DefinitionsRevision return their
 * result directly instead. All operations but DefinitionsRevision are pure virtual, and
 * EmptyDelegate gives each of them a neutral answer, so a new operation here needs one there too,
 * or the classes derived from it become abstract.
 */
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <boost/filesystem/path.hpp>

#include <dunex/identifiers.h>
#include <dunex/plain_types.h>
#include <dunex/results.h>
#include <dunex/shared_resource.h>

namespace Dunex::Engine {

/// One kind of catalogue behind the dispatcher. Most operations are those of <dunex/functions.h>.
///
/// Each answers a status: 0 done, negative failed, positive another outcome (status.h). Results arrive empty;
/// what a back-end stores in them belongs to the caller, whatever the status.
class Delegate {
public:
    using Path = boost::filesystem::path;
    using Texts = std::vector<std::string>;
    using OptionalText = std::optional<std::string>;  // no value: the back-end gave no text

    // ---- Messages

    virtual int IdentifyMsg(RAW_T text, MessageIdList*& candidates) = 0;
    // Message, errors and tree are separate results, and any of them may be set beside a failing
    // status. The caller has to release what it got before it acts on the status.
    virtual int IdentifyAndValidateMsg(RAW_T text, int options, MsgId*& message,
                                       MSG_ERRORCODE_LIST_T*& errors, TreeHandle& tree,
                                       bool identifyOnly) = 0;
    // `form` is a result here, while FormatMsg and ReformatMsg take one by value. Give it a value
    // before the call, since an implementation may leave it untouched, as EmptyDelegate does.
    virtual int ParseMsg(const MsgId* message, int options, int firstSet, int lastSet, RAW_T text, char& form,
                         TreeHandle& tree, SET_LINE_LIST_T*& lines, MSG_ERRORCODE_LIST_T*& errors,
                         bool keepUnrecognised, const MsgId* unused) = 0;
    // Options and both set numbers are plain ints in a row, and the flags are neighbouring bools,
    // so swapped arguments compile without a word.
    virtual int ValidateBuffer(const MsgId* message, int options, int firstSet, int lastSet, RAW_T text,
                               MSG_ERRORCODE_LIST_T*& errors, bool keepUnrecognised, bool longNames,
                               RAW_T& unused) = 0;
    // Unlike ValidateBuffer, this has segmentStart between options and firstSet. An argument list
    // copied from there would shift the range of sets by one place.
    virtual int ValidateMsg(const MsgId* message, int options, int segmentStart, int firstSet, int lastSet,
                            const MtfNode* tree, MSG_ERRORCODE_LIST_T*& errors, bool longNames,
                            bool upperCaseNames) = 0;
    virtual int ValidateField(const MsgId* message, const MtfNode* field, MSG_ERRORCODE_LIST_T*& errors,
                              bool checkEmpty) = 0;
    virtual int ValidateElmField(const MsgId* message, const FieldId* component, int setNumber,
                                 int componentNumber, const char* value, char occurrence,
                                 MSG_ERRORCODE_LIST_T*& errors) = 0;
    virtual int SplitField(const FieldId* field, const char* value, MTFSS_SPLITFIELD_A_T*& parts) = 0;
    // Each part is optional by itself: no value means that the part is absent, an empty string
    // that it is there without content.
    virtual int ExtractBuffer(std::string_view text, const MsgId* message, OptionalText& before,
                              OptionalText& content, OptionalText& after, bool binary) = 0;
    // `lineTooLong` is reported apart from the status, so a caller that cares has to look at both.
    // Set it to false beforehand; EmptyDelegate does not write it.
    virtual int FormatMsg(const MsgId* message, const MtfNode* tree, int options, bool wrapLines, char form,
                          RAW_T& out, bool& lineTooLong, bool trimFields) = 0;
    virtual int ReformatMsg(const MsgId* message, RAW_T text, char form, RAW_T& out) = 0;
    virtual int BuildLongVers(const MsgId* message, RAW_T text, RAW_T& out) = 0;
    // Takes the message by reference, where the calls above take a pointer, so the caller must
    // have one before it asks.
    virtual int MsgGhost(const MsgId& message, const MtfNode* tree, GHOST_ITEM_T*& ghosts) = 0;
    // The error list is not const, so an implementation may change the records it describes. Mind
    // the order at the call: legacyCatalogue is a bool among ints, and the two convert into each
    // other silently.
    virtual int GenerateErrorDesc(MSG_ERRORCODE_LIST_T* error, const MESSAGE_DEFINITION_T* definition,
                                  OptionalText& text, int useElementName, int keepCase, bool legacyCatalogue,
                                  int longText, int placeholders, char*** values) = 0;
    virtual int SetErrorString(unsigned code, const char* text) = 0;

    // ---- Definitions

    virtual int GetMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition) = 0;
    virtual int GetDeepMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition,
                              SET_DEFINITION_LIST_T*& sets) = 0;
    virtual int GetSetDef(const SetId& set, SET_DEFINITION_T*& definition) = 0;
    virtual int GetClsDef(const std::string& className, const std::string& catalogueId,
                          CLASS_DEFINITION_T*& definition) = 0;
    virtual int GetCmpFldDef(const FieldId& field, CMP_FLD_LIST_T*& elements) = 0;
    virtual int GetTemplateDef(const FieldId& field, TEMPLATE_LIST_T*& definition) = 0;
    // The three lists describe the same values, so an implementation keeps them equally long, as
    // LegalValues asks. GetRangeSpec has the very same parameters, and the compiler cannot tell a
    // mix-up.
    virtual int GetLegalFieldValues(const FieldId& field, int templateNumber, TEXT_LIST_T*& codes,
                                    TEXT_LIST_T*& items, TEXT_LIST_T*& explanations) = 0;
    virtual int GetRangeSpec(const FieldId& field, int templateNumber, TEXT_LIST_T*& codes,
                             TEXT_LIST_T*& items, TEXT_LIST_T*& explanations) = 0;
    virtual int LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, OptionalText& text,
                           int& unused) = 0;
    // A plain string cannot say that there is no text, as the optional one of LegalChars can. Here
    // only the status tells a missing answer from an empty one.
    virtual int GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, bool markers,
                              std::string& text) = 0;
    virtual int GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                             const std::string& language) = 0;
    virtual int GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field,
                            std::string& path) = 0;

    // ---- Catalogues

    virtual int GetZoroIDList(TEXT_LIST_T*& ids) = 0;
    virtual int GetMtfList(const std::string& catalogueId, MTF_MESSAGE_LIST_T*& messages) = 0;
    virtual int GetAllZoroList(CatalogueList& catalogues) = 0;
    virtual int SaveAllZoroList(const CatalogueList& catalogues) = 0;
    virtual int DeleteZoro(const std::string& catalogueId) = 0;
    // Takes one path per call, and the list arrives empty, so who imports several files gathers
    // the catalogues between calls.
    virtual int ImportFile(MtfProgress* progress, const char* path, bool commit, CatalogueList& imported) = 0;
    virtual int GetSchemaIdentity(const char* path, std::string& identity) = 0;
    // There is no status here, so the rule of 0, negative and positive does not apply to the
    // result. `proceed` needs a value before the call, because an implementation may return
    // without writing it.
    virtual Texts ExportToFolder(const Path& folder, const Texts& items, Texts& exportedCatalogues,
                                 MtfProgress* progress, bool& proceed) = 0;
    virtual int UpdateSchemas(MtfProgress* progress, bool& failed) = 0;
    virtual int DataUpdateNeeded(bool& needed) = 0;
    /// Another number whenever definitions have changed, also through another process.
    virtual unsigned DefinitionsRevision() { return 0; }

    // ---- Templates

    virtual int GetMtfTemplateList(char kind, const MessageIdList* messages, int options,
                                   MtfTemplateList*& entries) = 0;
    virtual int GetMtfTemplate(const TemplateId& id, MtfTemplate*& found) = 0;
    virtual int SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) = 0;
    virtual int DeleteMtfTemplate(const TemplateId& id) = 0;
    virtual int UpdateMtfTemplateUsage(const TemplateId& id) = 0;
    virtual int GetTemplatePath(const TemplateId& id, Path& path) = 0;
    // `number` means something only when the status says that an entry was made; EmptyDelegate
    // leaves it as it was.
    virtual int CreateBookEntry(const MsgId& message, const char* name, const char* description,
                                int& number) = 0;
    virtual int SaveBookEntry(const TemplateId& id, const char* name, const char* description) = 0;
    // Not the mirror image of ParseTemplate: this borrows an entry that must exist and fills a
    // string, while ParseTemplate hands out a raw pointer that the caller has to release.
    virtual int FormatTemplate(const MtfTemplateFile& entry, int options, std::string& xml) = 0;
    virtual int ParseTemplate(RAW_T text, int options, MtfTemplateFile*& entries) = 0;

protected:
    // Protected and not virtual, so deleting through a Delegate pointer does not compile. A
    // shared_ptr made for the concrete type keeps that type's deleter when it is converted to
    // shared_ptr<Delegate>, and so destroys the whole object; a unique_ptr<Delegate> with the
    // default deleter could not.
    ~Delegate() = default;  // owned through a shared_ptr to the concrete type
};

}  // namespace Dunex::Engine
