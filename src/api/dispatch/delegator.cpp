#include "api/dispatch/delegator.h"

#include <utility>

#include "api/dispatch/host_text.h"
#include "runtime/ascii.h"

namespace Dunex::Engine {

namespace {

/// Every other id names a message standard.
bool IsLegacy(const std::string& catalogueId) {
    return !catalogueId.empty() && Ascii::IsDigit(catalogueId.front());
}

}  // namespace

Delegator& Delegator::Instance() {
    // A creation that throws is tried again by the next call. Never destroyed: a host may call until its end.
    static Delegator* const instance = new Delegator(CreateBackEnds());
    return *instance;
}

Delegator::Delegator(BackEnds backEnds)
    : backEnds_(std::move(backEnds)), inOrder_{backEnds_.legacy.get(), backEnds_.standards.get()} {}

Delegate& Delegator::BackEndOf(const std::string& catalogueId) const {
    return IsLegacy(catalogueId) ? *backEnds_.legacy : *backEnds_.standards;
}

Delegate& Delegator::BackEndOf(const MsgId* message, const std::string& text) {
    if (message) return BackEndOf(message->zoroId);
    SchemaReference standard;
    return IdentifyText(text, standard) ? *backEnds_.standards : *backEnds_.legacy;
}

// ---- Messages

int Delegator::ValidateMsg(const MsgId* message, int options, int segmentStart, int firstSet, int lastSet,
                           const MtfNode* tree, MSG_ERRORCODE_LIST_T*& errors, bool longNames,
                           bool upperCaseNames) {
    return BackEndOf(message).ValidateMsg(message, options, segmentStart, firstSet, lastSet, tree, errors,
                                          longNames, upperCaseNames);
}

int Delegator::ValidateField(const MsgId* message, const MtfNode* field, MSG_ERRORCODE_LIST_T*& errors,
                             bool checkEmpty) {
    return BackEndOf(message).ValidateField(message, field, errors, checkEmpty);
}

int Delegator::ValidateElmField(const MsgId* message, const FieldId* component, int setNumber,
                                int componentNumber, const char* value, char occurrence,
                                MSG_ERRORCODE_LIST_T*& errors) {
    return BackEndOf(message).ValidateElmField(message, component, setNumber, componentNumber, value,
                                               occurrence, errors);
}

int Delegator::SplitField(const FieldId* field, const char* value, MTFSS_SPLITFIELD_A_T*& parts) {
    return BackEndOf(field).SplitField(field, value, parts);
}

int Delegator::FormatMsg(const MsgId* message, const MtfNode* tree, int options, bool wrapLines, char form,
                         RAW_T& out, bool& lineTooLong, bool trimFields) {
    return BackEndOf(message).FormatMsg(message, tree, options, wrapLines, form, out, lineTooLong,
                                        trimFields);
}

int Delegator::ReformatMsg(const MsgId* message, RAW_T text, char form, RAW_T& out) {
    std::string copy = TextOf(text);
    return BackEndOf(message).ReformatMsg(message, AsRaw(copy), form, out);
}

int Delegator::BuildLongVers(const MsgId* message, RAW_T text, RAW_T& out) {
    std::string copy = TextOf(text);
    return BackEndOf(message, copy).BuildLongVers(message, AsRaw(copy), out);
}

int Delegator::MsgGhost(const MsgId& message, const MtfNode* tree, GHOST_ITEM_T*& ghosts) {
    return BackEndOf(message.zoroId).MsgGhost(message, tree, ghosts);
}

int Delegator::GenerateErrorDesc(const std::string& catalogueId, MSG_ERRORCODE_LIST_T* error,
                                 const MESSAGE_DEFINITION_T* definition, OptionalText& text,
                                 int useElementName, int keepCase, int longText, int placeholders,
                                 char*** values) {
    // The texts of all errors are in the legacy back-end.
    return backEnds_.legacy->GenerateErrorDesc(error, definition, text, useElementName, keepCase,
                                               IsLegacy(catalogueId), longText, placeholders, values);
}

void Delegator::SetErrorString(unsigned code, const char* text) {
    for (Delegate* const backEnd : inOrder_) backEnd->SetErrorString(code, text);
}

// ---- Definitions

int Delegator::GetMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition) {
    return BackEndOf(message.zoroId).GetMsgDef(message, definition);
}

int Delegator::GetDeepMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition,
                             SET_DEFINITION_LIST_T*& sets) {
    return BackEndOf(message.zoroId).GetDeepMsgDef(message, definition, sets);
}

int Delegator::GetSetDef(const SetId& set, SET_DEFINITION_T*& definition) {
    return BackEndOf(set.zoroId).GetSetDef(set, definition);
}

int Delegator::GetClsDef(const std::string& className, const std::string& catalogueId,
                         CLASS_DEFINITION_T*& definition) {
    return BackEndOf(catalogueId).GetClsDef(className, catalogueId, definition);
}

int Delegator::GetCmpFldDef(const FieldId& field, CMP_FLD_LIST_T*& elements) {
    return BackEndOf(field.zoroId).GetCmpFldDef(field, elements);
}

int Delegator::GetLegalFieldValues(const FieldId& field, TEXT_LIST_T*& codes, TEXT_LIST_T*& items,
                                   TEXT_LIST_T*& explanations) {
    return BackEndOf(field.zoroId).GetLegalFieldValues(field, 0, codes, items, explanations);
}

int Delegator::GetRangeSpec(const FieldId& field, TEXT_LIST_T*& codes, TEXT_LIST_T*& items,
                            TEXT_LIST_T*& explanations) {
    return BackEndOf(field.zoroId).GetRangeSpec(field, 0, codes, items, explanations);
}

int Delegator::LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, OptionalText& text,
                          int& unused) {
    return BackEndOf(field).LegalChars(characters, field, mask, text, unused);
}

int Delegator::GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask, bool markers,
                             std::string& text) {
    return BackEndOf(field).GetLegalChars(characters, field, mask, markers, text);
}

int Delegator::GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                            const std::string& language) {
    return BackEndOf(message.zoroId).GenerateHelp(folder, message, pages, language);
}

int Delegator::GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field, std::string& path) {
    const MsgId* const first = message ? message : set ? set : static_cast<const MsgId*>(field);
    return BackEndOf(first).GetHelpPath(message, set, field, path);
}

// ---- Catalogues

int Delegator::GetZoroIDList(TEXT_LIST_T*& ids) {
    return backEnds_.legacy->GetZoroIDList(ids);
}

int Delegator::GetMtfList(const std::string& catalogueId, MTF_MESSAGE_LIST_T*& messages) {
    return BackEndOf(catalogueId).GetMtfList(catalogueId, messages);
}

int Delegator::DeleteZoro(const std::string& catalogueId) {
    const DefinitionChange change(*this);
    return BackEndOf(catalogueId).DeleteZoro(catalogueId);
}

int Delegator::UpdateSchemas(MtfProgress* progress, bool& failed) {
    const DefinitionChange change(*this);
    return backEnds_.standards->UpdateSchemas(progress, failed);
}

int Delegator::DataUpdateNeeded(bool& needed) {
    return backEnds_.standards->DataUpdateNeeded(needed);
}

// ---- Templates

int Delegator::GetMtfTemplate(const TemplateId& id, MtfTemplate*& found) {
    return BackEndOf(id.zoroId).GetMtfTemplate(id, found);
}

int Delegator::SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) {
    return BackEndOf(id.zoroId).SaveMtfTemplate(id, content, name);
}

int Delegator::DeleteMtfTemplate(const TemplateId& id) {
    return BackEndOf(id.zoroId).DeleteMtfTemplate(id);
}

int Delegator::UpdateMtfTemplateUsage(const TemplateId& id) {
    return BackEndOf(id.zoroId).UpdateMtfTemplateUsage(id);
}

int Delegator::GetTemplatePath(const TemplateId& id, Path& path) {
    return BackEndOf(id.zoroId).GetTemplatePath(id, path);
}

int Delegator::CreateBookEntry(const MsgId& message, const char* name, const char* description, int& number) {
    return BackEndOf(message.zoroId).CreateBookEntry(message, name, description, number);
}

int Delegator::SaveBookEntry(const TemplateId& id, const char* name, const char* description) {
    return BackEndOf(id.zoroId).SaveBookEntry(id, name, description);
}

}  // namespace Dunex::Engine
