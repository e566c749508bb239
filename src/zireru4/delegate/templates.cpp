/*
 * Reads, saves, locates and restores the stored content of templates. A record in a baseline names
 * the file, and the message's definition, seen through ViewOf, is needed to turn that file into
 * content or content into text. Saving finds the record once to prepare the text and again inside
 * the write scope, since the scope makes earlier record pointers invalid. Failures while files are
 * handled are caught, logged and turned into a failed answer.
 */
#include "shared/templates/template_codec.h"

#include <algorithm>

#include <boost/filesystem/operations.hpp>

#include "runtime/c_memory.h"
#include "runtime/files.h"
#include "runtime/source_location.h"
#include "zireru4/convert/definition_index.h"
#include "zireru4/delegate/zireru4_delegate.h"

// What templates hold. A message has one file, "templates/<message>.fmt" below the folder of its baseline;
// all its records name that.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

/// Message ids may hold characters that no file name should.
std::string TemplateFileName(std::string_view messageId) {
    constexpr std::string_view kUnsafe = "\\/:*?\"<>|";
    std::string name(messageId);
    // Replaces one character by one, so "A/B:C" becomes "A_B_C.fmt".
    std::ranges::replace_if(
        name,
        [=](char c) {
            // The cast matters where char is signed: bytes from 128 up would count as negative and
            // be replaced as control characters.
            return kUnsafe.find(c) != std::string_view::npos || static_cast<unsigned char>(c) < ' ';
        },
        '_');
    return name + ".fmt";
}

}  // namespace

Shared::MessageView Zireru4Delegate::ViewOf(const MsgId& message) {
    // A template may be asked for before the first UpdateSchemas, when no store is open yet.
    OpenStoresIfNone();
    const Definition::MessageFormat* const format = LocateMessageFormat(message);
    return format ? MessageFormatView::Of(*format).View() : Shared::MessageView();
}

Answer<std::unique_ptr<MtfTemplate>> Zireru4Delegate::GetMtfTemplate(const TemplateId& id) {
    const std::optional<TemplatePlace> place = FindTemplate(id);
    // The message of the stored record goes before the one in the id, which is used only when no
    // record is found.
    const MsgId message{id.zoroId, id.className, place ? std::string(place->message->name) : id.mtfId};
    const Path file = place ? place->baseline->FindTemplateFile(*place->record) : Path();
    // No record or no file is not an error: the caller gets a new, empty template with status 0
    // and no catalogue id. It counts as custom only if a record of type 'I' exists.
    if (file.empty()) {
        auto content = std::make_unique<MtfTemplate>();
        content->SetMessage({"", message.className, message.mtfId});
        content->SetCustom(place && place->record->type == 'I');
        return {0, std::move(content)};
    }

    const Shared::MessageView view = ViewOf(message);
    // An empty view means that the definition is unknown, and the stored text cannot be read
    // without it.
    if (!view.index) return {};
    try {
        auto content = Shared::ReadStoredTemplate(ReadFileContents(file), view);
        if (!content) return {};
        content->SetMessage(message);
        content->SetCustom(true);
        return {0, std::move(content)};
    } catch (const std::exception& failure) {
        errors_.Error(Here(), "Cannot read the template " + file.string() + ": " + failure.what());
        return {};
    }
}

std::optional<Zireru4Delegate::TemplatePlace>
Zireru4Delegate::FindTemplateNamed(const TemplateId& id, const std::string& messageId,
                                   std::string_view name) const {
    std::optional<TemplatePlace> found;
    for (const auto& store : baselines_) {
        SchemaManager* const baseline = store->Accepted();
        if (!baseline || baseline->Root().zoroId != id.zoroId) continue;
        for (const auto& message : baseline->Root().messages) {
            if (message->name != messageId) continue;
            for (const auto& record : message->templates) {
                if (record->name != name) continue;
                // Remembers the latest record of that name as a fallback, while a matching number
                // ends the search. With records 3 and 7 of the same name, number 3 finds 3, and
                // number 9 finds whichever comes last.
                found = TemplatePlace{baseline, message.get(), record.get()};
                if (record->number == id.number) return found;
            }
        }
    }
    return found;
}

/// The record names its file before there is one: whoever is killed in between leaves the old content, or
/// none.
int Zireru4Delegate::SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) {
    if (!content) return -1;
    // Class and message come from the content, only the catalogue from the id.
    const MsgId message{id.zoroId, content->GetMessage().className, content->GetMessage().mtfId};
    const std::optional<TemplatePlace> known = FindTemplateNamed(id, message.mtfId, TextOf(name));
    if (!known) {
        errors_.Error(Here(), "Cant find template to save, Zoro: " + id.zoroId +
                                  ", name: " + std::string(TextOf(name)));
        return -1;
    }

    // Name and description are copied out of the record while its pointer is still valid; the text
    // is finished before the scope begins.
    const MtfTemplateFile entry(std::string(known->record->name), std::string(known->record->description),
                                *content);
    const std::optional<std::string> text = Shared::StoredTemplateText(entry, ViewOf(message));
    const std::string fileName = TemplateFileName(message.mtfId);
    // Gives up before anything is changed if there is no text or the file name is not plain.
    if (!text || !IsPlainFileName(fileName)) return -1;
    const Path file = known->baseline->BaselineFolder() / "templates" / fileName;

    try {
        SchemaManager::WriteScope scope(*known->baseline);
        // Only the baseline pointer of the first search is still used; message and record are
        // looked up anew. Leaving here skips Commit.
        const std::optional<TemplatePlace> place = FindTemplateNamed(id, message.mtfId, TextOf(name));
        if (!place || place->baseline != known->baseline) return -1;  // another process has just deleted it
        create_directories(file.parent_path());
        place->record->fileName = file.string();
        scope.Commit();
        WriteWholeFile(file, *text);
        return 0;
    } catch (const std::exception& failure) {
        // If the exception comes after Commit, the answer is -1 although the record already names
        // the file.
        errors_.Error(Here(), "Cannot save the template " + file.string() + ": " + failure.what());
        return -1;
    }
}

/// That of a file beside the template, in which a host may keep something. The engine does not.
Answer<Delegate::Path> Zireru4Delegate::GetTemplatePath(const TemplateId& id) {
    const std::optional<TemplatePlace> place = FindTemplate(id);
    if (!place) return {-1};
    Path path = place->baseline->FindTemplateFile(*place->record);
    // Without a file the path is made from description and name. The last extension is then
    // replaced: description "plans" and name "v1.2" give "plans/v1.json".
    if (path.empty()) path = Path(std::string(place->record->description)) / std::string(place->record->name);
    return {0, path.replace_extension("json")};
}

// Makes a record for a template file found on disk, if its head names this baseline and one of its
// messages. It opens no write scope itself and does not look for an existing record, so a second
// call for the same file asks for a second record.
bool Zireru4Delegate::RestoreTemplate(SchemaManager& baseline, const Path& file) {
    try {
        const std::optional<Shared::TemplateHead> head = Shared::ReadTemplateHead(ReadFileContents(file));
        if (!head || baseline.Root().zoroId != head->message.zoroId) return false;
        for (const auto& message : baseline.Root().messages) {
            if (message->name != head->message.mtfId) continue;
            TemplateData& record = baseline.CreateTemplateData(*message);
            record.type = 'I';
            record.name = head->name;
            record.description = head->description;
            record.fileName = file.string();
            return true;
        }
    } catch (const std::exception& failure) {
        errors_.Error(Here(), "Cannot read the template " + file.string() + ": " + failure.what());
    }
    // Reached when the baseline has no such message or when reading failed; only the latter is
    // logged here.
    return false;
}

}  // namespace Dunex::Engine
