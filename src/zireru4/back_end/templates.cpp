#include <algorithm>
#include <set>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>

#include "runtime/c_memory.h"
#include "runtime/files.h"
#include "runtime/report.h"
#include "shared/templates/template_codec.h"
#include "zireru4/back_end/zireru4_back_end.h"

// What templates hold: a file for each in "templates/" below the folder of the baseline.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

constexpr char kTemplates[] = "templates", kExtension[] = ".fmt";

/// "HUT REPORT.fmt" for a user's own template, "HUT REPORT%shared.fmt" for the one that every message has. A
/// message id may hold characters that no file name should: "A/B" becomes "A%2FB".
std::string TemplateFileName(const MessageData& message, char type) {
    constexpr std::string_view kUnsafe = "%\\/:*?\"<>|";
    constexpr std::string_view kDigits = "0123456789ABCDEF";
    std::string name;
    for (const char c : message.name.View()) {
        const auto code = static_cast<unsigned char>(c);
        if (kUnsafe.find(c) == std::string_view::npos && code >= ' ') {
            name += c;
        } else {
            name += {'%', kDigits[code / 16], kDigits[code % 16]};
        }
    }
    return name + (type == 'I' ? "" : "%shared") + kExtension;
}

std::vector<BackEnd::Path> TemplateFilesBelow(const BackEnd::Path& folder) {
    std::vector<BackEnd::Path> files;
    if (!exists(folder)) return files;
    for (const auto& entry : boost::filesystem::recursive_directory_iterator(folder)) {
        if (entry.path().extension() == kExtension && is_regular_file(entry.status())) {
            files.push_back(entry.path());
        }
    }
    std::ranges::sort(files);
    return files;
}

}  // namespace

Answer<std::unique_ptr<MtfTemplate>> Zireru4BackEnd::GetMtfTemplate(const TemplateId& id) {
    const std::optional<TemplatePlace> place = FindTemplate(id);
    const MsgId message{id.zoroId, id.className, place ? std::string(place->message->name) : id.mtfId};
    const Path file = place ? place->baseline->FindTemplateFile(*place->record) : Path();
    if (file.empty()) {
        auto content = std::make_unique<MtfTemplate>();
        content->SetMessage({"", message.className, message.mtfId});
        content->SetCustom(place && place->record->IsOwn());
        return {0, std::move(content)};
    }

    const Shared::MessageView view = ViewOf(message);
    if (!view.index) return {};
    try {
        auto content = Shared::ReadStoredTemplate(ReadFileContents(file), view);
        if (!content) return {};
        content->SetMessage(message);
        content->SetCustom(true);
        return {0, std::move(content)};
    } catch (const std::exception& failure) {
        ReportError(Here(), "Cannot read the template " + file.string() + ": " + failure.what());
        return {};
    }
}

std::optional<Zireru4BackEnd::TemplatePlace> Zireru4BackEnd::FindTemplateNamed(const TemplateId& id,
                                                                               const std::string& messageId,
                                                                               std::string_view name) const {
    std::optional<TemplatePlace> found;
    for (const auto& store : baselines_) {
        SchemaManager* const baseline = store->Accepted();
        if (!baseline || baseline->Root().zoroId != id.zoroId) continue;
        for (const auto& message : baseline->Root().messages) {
            if (message->name != messageId) continue;
            for (const auto& record : message->templates) {
                if (record->name != name) continue;
                found = TemplatePlace{baseline, message.get(), record.get()};
                if (record->number == id.number) return found;
            }
        }
    }
    return found;
}

/// The record names its file before there is one: whoever is killed in between leaves the old content, or
/// none.
int Zireru4BackEnd::SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) {
    if (!content) return -1;
    const MsgId message{id.zoroId, content->GetMessage().className, content->GetMessage().mtfId};
    const std::optional<TemplatePlace> known = FindTemplateNamed(id, message.mtfId, TextOf(name));
    if (!known) {
        ReportError(Here(), "Cant find template to save, Zoro: " + id.zoroId +
                                ", name: " + std::string(TextOf(name)));
        return -1;
    }

    const MtfTemplateFile entry(std::string(known->record->name), std::string(known->record->description),
                                *content);
    const std::optional<std::string> text = Shared::StoredTemplateText(entry, ViewOf(message));
    if (!text) return -1;
    Path file = known->baseline->FindTemplateFile(*known->record);
    if (file.empty()) {
        file = known->baseline->BaselineFolder() / kTemplates /
               TemplateFileName(*known->message, known->record->type);
    }

    try {
        SchemaManager::WriteScope scope(*known->baseline);
        const std::optional<TemplatePlace> place = FindTemplateNamed(id, message.mtfId, TextOf(name));
        if (!place || place->baseline != known->baseline) return -1;  // another process has just deleted it
        create_directories(file.parent_path());
        place->record->fileName = file.string();
        scope.Commit();
        WriteWholeFile(file, *text);
        return 0;
    } catch (const std::exception& failure) {
        ReportError(Here(), "Cannot save the template " + file.string() + ": " + failure.what());
        return -1;
    }
}

/// Files come first. Who is killed behind them leaves some that no record names: the next import of the
/// package replaces them, or one of the standard lists them.
Answer<BackEnd::Templates> Zireru4BackEnd::AddOwnTemplates(const std::string& catalogueId,
                                                           const Templates& templates) {
    std::vector<std::pair<const MtfTemplateFile*, std::string>> texts;
    Templates leftOut;
    for (const MtfTemplateFile* const entry : templates) {
        auto text = Shared::StoredTemplateText(*entry, ViewOf(entry->content.GetMessage()));
        if (text) {
            texts.emplace_back(entry, std::move(*text));
        } else {
            leftOut.push_back(entry);
        }
    }
    SchemaManager* const listed = FindBaseline(catalogueId);
    SchemaManager* const baseline = listed ? listed->Accepted() : nullptr;
    if (!baseline) return {0, templates};

    SchemaManager::WriteScope scope(*baseline);
    SchemaData& root = baseline->Root();
    const Path folder = baseline->BaselineFolder() / kTemplates;
    std::vector<std::pair<Path, std::string>> files;
    for (const auto& [entry, text] : texts) {
        const MsgId& id = entry->content.GetMessage();
        MessageData* const message = root.title == id.className ? root.FindExactly(id.mtfId) : nullptr;
        if (!message || message->state == RecordState::Deleted) {
            leftOut.push_back(entry);
            continue;
        }
        const bool isTaken = std::ranges::any_of(message->templates, [&](const auto& record) {
            return record->IsOwn() || !baseline->FindTemplateFile(*record).empty();
        });
        if (isTaken) continue;
        const Path file = folder / TemplateFileName(*message, 'I');
        files.emplace_back(file, text);
        TemplateData& record = root.AddTemplate(*message);
        record.type = 'I';
        record.name = entry->name;
        record.description = entry->description;
        record.fileName = file.string();
    }
    if (files.empty()) return {0, leftOut};
    create_directories(folder);
    WriteWholeFiles(files);
    scope.Commit();
    return {0, leftOut};
}

/// That of a file beside the template, in which a host may keep something. The engine does not.
Answer<BackEnd::Path> Zireru4BackEnd::GetTemplatePath(const TemplateId& id) {
    const std::optional<TemplatePlace> place = FindTemplate(id);
    if (!place) return {-1};
    Path path = place->baseline->FindTemplateFile(*place->record);
    if (path.empty()) path = Path(std::string(place->record->description)) / std::string(place->record->name);
    return {0, path.replace_extension("json")};
}

void Zireru4BackEnd::RestoreTemplates(BaselineImport& import, bool withHomeFolder) {
    const Path own = import.BaselineFolder() / kTemplates;
    std::set<Path> listed;
    for (const auto& message : import.Root().messages) {
        for (const auto& record : message->templates)
            listed.insert(Path(std::string(record->fileName)).filename());
    }
    for (const Path& file : TemplateFilesBelow(own)) {
        const bool isCopy = file.parent_path() != own;  // which a user keeps in a folder inside
        if (!isCopy && !listed.contains(file.filename())) RestoreTemplate(import.Root(), file);
    }
    if (!withHomeFolder) return;
    for (const Path& file : TemplateFilesBelow(homeFolder_ / kTemplates)) {
        if (exists(own / file.filename()) || !RestoreTemplate(import.Root(), file)) continue;
        create_directories(own);
        ReplaceWithCopy(file, own / file.filename());
    }
}

/// False when the file is no template of the messages.
bool Zireru4BackEnd::RestoreTemplate(SchemaData& baseline, const Path& file) {
    const auto head = Shared::ReadTemplateHead(file);
    if (!head || baseline.zoroId != head->content.GetMessage().zoroId) return false;
    for (const auto& message : baseline.messages) {
        if (message->name != head->content.GetMessage().mtfId) continue;
        const bool isShared = file.filename() == TemplateFileName(*message, 'M');
        TemplateData& record = isShared && !message->templates.empty() ? *message->templates.front()
                                                                       : baseline.AddTemplate(*message);
        record.type = isShared ? 'M' : 'I';
        record.name = head->name;
        record.description = head->description;
        record.fileName = file.string();
        return true;
    }
    return false;
}

}  // namespace Dunex::Engine
