#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/delegator.h"

namespace Dunex::Engine {

TemplateListHandle GetMtfTemplateList(char kind, const MessageIdList* messages, int options) {
    TemplateListHandle entries;
    const int status = Delegator::Instance().GetMtfTemplateList(kind, messages, options, entries);
    Check(status < 0, 40024, "GetMtfTemplateList", status);
    return entries;
}

TemplateHandle GetMtfTemplate(const TemplateId& id) {
    TemplateHandle found;
    const int status = Delegator::Instance().GetMtfTemplate(id, found.slot());
    Check(status < 0 || !found, 40023, "GetMtfTemplate", status);
    found->SetMessage({id.zoroId, id.className, found->GetMessage().mtfId});
    return found;
}

int CreateBookEntry(const MsgId& message, const char* name, const char* description) {
    int number = -1;
    const int status = Delegator::Instance().CreateBookEntry(message, name, description, number);
    Check(status != 0 || number == -1, 40029, "CreateBookEntry", status);
    return number;
}

void SaveBookEntry(const TemplateId& id, const char* name, const char* description) {
    const int status = Delegator::Instance().SaveBookEntry(id, name, description);
    Check(status != 0, 40030, "SaveBookEntry", status);
}

void SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) {
    const int status = Delegator::Instance().SaveMtfTemplate(id, content, name);
    Check(status < 0, 40027, "SaveMtfTemplate", status);
}

void UpdateMtfTemplateUsage(const TemplateId* id) {
    const int status = Delegator::Instance().UpdateMtfTemplateUsage(OrEmpty(id));
    Check(status < 0, 40037, "UpdateMtfTemplateUsage", status);
}

void DeleteMtfTemplate(const TemplateId& id) {
    const int status = Delegator::Instance().DeleteMtfTemplate(id);
    Check(status < 0, 40028, "DeleteMtfTemplate", status);
}

boost::filesystem::path GetTemplatePath(const TemplateId* id) {
    boost::filesystem::path path;
    const int status = Delegator::Instance().GetTemplatePath(OrEmpty(id), path);
    Check(status < 0, 40051, "GetTemplatePath", status);
    return path;
}

TextHandle FormatTemplate(const MtfTemplateFile* templates) {
    TextHandle text;
    const int status = Delegator::Instance().FormatTemplate(templates, 0, text.slot());
    Check(status < 0, 40025, "FormatTemplate", status);
    return text;
}

TemplateFileHandle ParseTemplate(const RAW_T& text) {
    TemplateFileHandle templates;
    const int status = Delegator::Instance().ParseTemplate(text, 0, templates);
    Check(status < 0 || !templates, 40026, "ParseTemplate", status);
    return templates;
}

}  // namespace Dunex::Engine
