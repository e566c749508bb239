/*
 * Gives every pure virtual operation of Delegate a fixed reply that does no work and looks at no
 * argument. Result parameters stay as the caller passed them, except for the two flags of
 * UpdateSchemas and DataUpdateNeeded. Questions about all that is installed succeed with nothing
 * in them, while requests for a particular thing answer that it was not found or that the call
 * failed. A back-end should mark its own versions with `override`: if a signature changes in
 * Delegate, a method without it would no longer replace the reply here, and the empty answer would
 * stay in force unnoticed.
 */
#pragma once

#include "api/back_end/delegate.h"
#include "api/back_end/status.h"

namespace Dunex::Engine {

/// Answers as a back-end in which nothing is installed. Back-ends derive from it and override what they have.
class EmptyDelegate : public Delegate {
public:
    // ---- Messages

    int IdentifyMsg(RAW_T, MessageIdList*&) override { return Status::kNotIdentified; }
    // The same answer with or without identifyOnly: nothing is validated when no message is known.
    int IdentifyAndValidateMsg(RAW_T, int, MsgId*&, MSG_ERRORCODE_LIST_T*&, TreeHandle&, bool) override {
        return Status::kNotIdentified;
    }
    int ParseMsg(const MsgId*, int, int, int, RAW_T, char&, TreeHandle&, SET_LINE_LIST_T*&,
                 MSG_ERRORCODE_LIST_T*&, bool, const MsgId*) override {
        return Status::kNotRead;
    }
    // Answers kNothingFound, where ValidateMsg and ValidateField say kNoDefinition. A caller that
    // tests for one of these statuses has to allow for the other.
    int ValidateBuffer(const MsgId*, int, int, int, RAW_T, MSG_ERRORCODE_LIST_T*&, bool, bool,
                       RAW_T&) override {
        return Status::kNothingFound;
    }
    int ValidateMsg(const MsgId*, int, int, int, int, const MtfNode*, MSG_ERRORCODE_LIST_T*&, bool,
                    bool) override {
        return Status::kNoDefinition;
    }
    int ValidateField(const MsgId*, const MtfNode*, MSG_ERRORCODE_LIST_T*&, bool) override {
        return Status::kNoDefinition;
    }
    int ValidateElmField(const MsgId*, const FieldId*, int, int, const char*, char,
                         MSG_ERRORCODE_LIST_T*&) override {
        return Status::kNothingFound;
    }
    int SplitField(const FieldId*, const char*, MTFSS_SPLITFIELD_A_T*&) override {
        return Status::kNothingFound;
    }
    int ExtractBuffer(std::string_view, const MsgId*, OptionalText&, OptionalText&, OptionalText&,
                      bool) override {
        return Status::kNoText;
    }
    // Negative, thus a failure and not merely another outcome: the caller asked for a text and
    // `out` holds none. ReformatMsg does the same.
    int FormatMsg(const MsgId*, const MtfNode*, int, bool, char, RAW_T&, bool&, bool) override { return -1; }
    int ReformatMsg(const MsgId*, RAW_T, char, RAW_T&) override { return -1; }
    int BuildLongVers(const MsgId*, RAW_T, RAW_T&) override { return Status::kNothingFound; }
    int MsgGhost(const MsgId&, const MtfNode*, GHOST_ITEM_T*&) override { return Status::kNothingFound; }
    int GenerateErrorDesc(MSG_ERRORCODE_LIST_T*, const MESSAGE_DEFINITION_T*, OptionalText&, int, int, bool,
                          int, int, char***) override {
        return Status::kNothingFound;
    }
    // The text is dropped, yet the answer is 0, so success here does not show that anything was
    // stored.
    int SetErrorString(unsigned, const char*) override { return 0; }

    // ---- Definitions

    int GetMsgDef(const MsgId&, MESSAGE_DEFINITION_T*&) override { return Status::kNothingFound; }
    int GetDeepMsgDef(const MsgId&, MESSAGE_DEFINITION_T*&, SET_DEFINITION_LIST_T*&) override {
        return Status::kNothingFound;
    }
    int GetSetDef(const SetId&, SET_DEFINITION_T*&) override { return Status::kNothingFound; }
    int GetClsDef(const std::string&, const std::string&, CLASS_DEFINITION_T*&) override {
        return Status::kNothingFound;
    }
    int GetCmpFldDef(const FieldId&, CMP_FLD_LIST_T*&) override { return Status::kNothingFound; }
    int GetTemplateDef(const FieldId&, TEMPLATE_LIST_T*&) override { return Status::kNothingFound; }
    int GetLegalFieldValues(const FieldId&, int, TEXT_LIST_T*&, TEXT_LIST_T*&, TEXT_LIST_T*&) override {
        return Status::kNothingFound;
    }
    int GetRangeSpec(const FieldId&, int, TEXT_LIST_T*&, TEXT_LIST_T*&, TEXT_LIST_T*&) override {
        return Status::kNothingFound;
    }
    int LegalChars(const ClsDef*, const FieldId*, unsigned, OptionalText&, int&) override {
        return Status::kNothingFound;
    }
    int GetLegalChars(const ClsDef*, const FieldId*, unsigned, bool, std::string&) override {
        return Status::kNothingFound;
    }
    int GenerateHelp(const std::string&, const MsgId&, const HelpPages&, const std::string&) override {
        return Status::kNothingFound;
    }
    int GetHelpPath(const MsgId*, const SetId*, const FieldId*, std::string&) override { return -1; }

    // ---- Catalogues

    int GetZoroIDList(TEXT_LIST_T*&) override { return 0; }
    // Asks about one named catalogue, which cannot be here, so this is not the 0 that the lists of
    // all catalogues give.
    int GetMtfList(const std::string&, MTF_MESSAGE_LIST_T*&) override { return Status::kNothingFound; }
    // An empty list is a complete answer. As with GetZoroIDList, which leaves its pointer as it
    // came, callers must cope with status 0 and no entries.
    int GetAllZoroList(CatalogueList&) override { return 0; }
    int SaveAllZoroList(const CatalogueList&) override { return Status::kNothingFound; }
    int DeleteZoro(const std::string&) override { return Status::kNothingFound; }
    // Refuses whatever the path names, without opening it, and `imported` stays empty.
    int ImportFile(MtfProgress*, const char*, bool, CatalogueList&) override {
        return Status::kNotImportable;
    }
    int GetSchemaIdentity(const char*, std::string&) override { return Status::kNothingFound; }
    // The empty result names no messages, and neither `exportedCatalogues` nor `proceed` is
    // touched: a caller that starts with `proceed` true goes on with its export.
    Texts ExportToFolder(const Path&, const Texts&, Texts&, MtfProgress*, bool&) override { return {}; }
    int UpdateSchemas(MtfProgress*, bool& failed) override {
        // Written although nothing was done, because status 0 makes the caller read the flag, and
        // it may hold anything before.
        failed = false;
        return 0;
    }
    int DataUpdateNeeded(bool& needed) override {
        // Nothing is installed that could be out of date; the flag is set for the same reason as
        // in UpdateSchemas.
        needed = false;
        return 0;
    }

    // ---- Templates

    int GetMtfTemplateList(char, const MessageIdList*, int, MtfTemplateList*&) override { return 0; }
    int GetMtfTemplate(const TemplateId&, MtfTemplate*&) override { return Status::kNothingFound; }
    // Nothing is kept, so this must read as a failure, or the caller would take the template for
    // saved.
    int SaveMtfTemplate(const TemplateId&, const MtfTemplate*, const char*) override { return -1; }
    int DeleteMtfTemplate(const TemplateId&) override { return Status::kNothingFound; }
    int UpdateMtfTemplateUsage(const TemplateId&) override { return Status::kNothingFound; }
    int GetTemplatePath(const TemplateId&, Path&) override { return -1; }
    // `number` is not written, so it must not be used as a template's number after this status.
    int CreateBookEntry(const MsgId&, const char*, const char*, int&) override {
        return Status::kNothingFound;
    }
    int SaveBookEntry(const TemplateId&, const char*, const char*) override { return Status::kNothingFound; }
    int FormatTemplate(const MtfTemplateFile&, int, std::string&) override { return Status::kNothingFound; }
    int ParseTemplate(RAW_T, int, MtfTemplateFile*&) override { return Status::kNothingFound; }

protected:
    // Being protected, it also keeps EmptyDelegate from being used by itself: a local variable or
    // make_shared of it does not compile. A derived class gets a public destructor by default and
    // can be owned as usual.
    ~EmptyDelegate() = default;
};

}  // namespace Dunex::Engine
