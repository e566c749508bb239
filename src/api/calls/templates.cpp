/*
 * Lists, reads, saves and deletes templates and book entries, and converts template files to text
 * and back. Changes go to the back-end that the id names, while listing, reading, formatting and
 * parsing go to the dispatcher as a whole. Trees from the host are measured for depth before they
 * are saved or formatted.
 */
#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/dispatcher.h"
#include "api/dispatch/host_text.h"
#include "api/plain/status.h"
#include "api/tree/owned_tree.h"
#include "api/tree/tree_depth.h"
#include "runtime/own_exceptions.h"

namespace Dunex::Engine {

namespace {

// The default of `function` is filled in where this is called, so the exception names the exported
// function and not this helper.
void CheckDepth(const MtfTemplate& content, int code, const char* function = __builtin_FUNCTION()) {
    const OwnedTree tree(content.GetTree());
    Check(IsTooDeep(tree.get()), code, Status::kTreeTooDeep, function);
}

}  // namespace

TemplateListHandle GetMtfTemplateList(char kind, const MessageIdList* messages, int options) {
    return Accept<TemplateListHandle>(Dispatcher::Call()->GetMtfTemplateList(kind, messages, options), 40024);
}

TemplateHandle GetMtfTemplate(const TemplateId& id) {
    return Require<TemplateHandle>(Dispatcher::Call()->GetMtfTemplate(id), 40023);
}

int CreateBookEntry(const MsgId& message, const char* name, const char* description) {
    const auto [status, number] = WithOwnExceptions(
        [&] { return Dispatcher::Call()->BackEndOf(message).CreateBookEntry(message, name, description); });
    // Positive statuses fail here too, and so does the number -1 when the status is 0.
    Check(status != 0 || number == -1, 40029, status);
    return number;
}

void SaveBookEntry(const TemplateId& id, const char* name, const char* description) {
    const int status = WithOwnExceptions(
        [&] { return Dispatcher::Call()->BackEndOf(id).SaveBookEntry(id, name, description); });
    Check(status != 0, 40030, status);
}

void SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) {
    // Null is passed on to the back-end, as there is no tree to measure.
    if (content) CheckDepth(*content, 40027);
    const int status = WithOwnExceptions(
        [&] { return Dispatcher::Call()->BackEndOf(id).SaveMtfTemplate(id, content, name); });
    Check(status < 0, 40027, status);
}

void UpdateMtfTemplateUsage(const TemplateId* id) {
    // The pointer itself chooses the back-end, so null is allowed there, and the operation then
    // gets an empty id.
    const int status = WithOwnExceptions(
        [&] { return Dispatcher::Call()->BackEndOf(id).UpdateMtfTemplateUsage(OrEmpty(id)); });
    Check(status < 0, 40037, status);
}

void DeleteMtfTemplate(const TemplateId& id) {
    const int status =
        WithOwnExceptions([&] { return Dispatcher::Call()->BackEndOf(id).DeleteMtfTemplate(id); });
    Check(status < 0, 40028, status);
}

boost::filesystem::path GetTemplatePath(const TemplateId* id) {
    const auto [status, path] = Dispatcher::Call()->BackEndOf(id).GetTemplatePath(OrEmpty(id));
    Check(status < 0, 40051, status);
    return path;
}

TextHandle FormatTemplate(const MtfTemplateFile* templates) {
    // The whole chain is measured before formatting starts, so one tree that is too deep fails the
    // call with 40025 and no text is made.
    for (const MtfTemplateFile* entry = templates; entry; entry = entry->next.get())
        CheckDepth(entry->content, 40025);
    return Accept<TextHandle>(Dispatcher::Call()->FormatTemplate(templates), 40025);
}

TemplateFileHandle ParseTemplate(const RAW_T& text) {
    // The text goes in uncut, unlike that of messages. Finding no entry is a failure even when the
    // status is not negative.
    return Require<TemplateFileHandle>(Dispatcher::Call()->ParseTemplate(TextOf(text)), 40026);
}

}  // namespace Dunex::Engine
