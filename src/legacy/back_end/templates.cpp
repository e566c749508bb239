#include <algorithm>
#include <ctime>
#include <ranges>
#include <utility>

#include <boost/filesystem/operations.hpp>
#include <dunex/functions.h>

#include "api/plain/entry_list.h"
#include "api/tree/owned_tree.h"
#include "legacy/back_end/legacy_back_end.h"
#include "legacy/back_end/with_message.h"
#include "legacy/catalogue/answers/lists.h"
#include "legacy/templates/renewal.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "shared/templates/template_codec.h"

// Templates of legacy catalogues. All but their content lies in the settings of the catalogue, and each has a
// file of its own.

namespace Dunex::Engine {

namespace Model = Legacy::Model;

namespace {

constexpr char kNoRecord[] = "Unable to get template record";

/// Null when there is none; deleted ones are found, too.
template <class Settings> auto* FindTemplate(Settings& settings, int number) {
    const auto found = std::ranges::find_if(settings.templates, [number](const Model::Template& entry) {
        return static_cast<int>(entry.number) == number;
    });
    return found == settings.templates.end() ? nullptr : &*found;
}

/// When there is none, the log says so, too.
const Model::Template& TemplateOf(const char* operation, const Legacy::Catalogue& catalogue, int number) {
    const Model::Settings* const settings = catalogue.Settings();
    const Model::Template* const entry = settings ? FindTemplate(*settings, number) : nullptr;
    if (!entry) Log_WriteAt(Here(), "%s(): %s", operation, kNoRecord);
    return Legacy::Require(entry, Status::kNothingFound);
}

/// Lets `change` change a template. No such template is no failure, but answered; the log says `missing`.
template <class Change>
int ChangeTemplate(const char* operation, const TemplateId& id, const std::string& missing, Change change,
                   const std::function<void()>& afterwards = {}) {
    const auto changeTemplate = [&](const Legacy::Catalogue& catalogue, Model::Settings& settings) {
        Model::Template* const entry = FindTemplate(settings, id.number);
        if (entry && entry->type != 'D') return change(catalogue, settings, *entry);
        Log_WriteAt(Here(), "%s(): %s", operation, missing.c_str());
        return Status::kNothingFound;
    };
    const int status = Legacy::ChangeSettings(operation, id.zoroId, changeTemplate, afterwards);
    return status == Status::kNothingFound ? status : AsFailure(status);
}

bool IsWanted(const MessageIdList* wanted, const std::string& catalogueId, const Model::Template& entry) {
    if (!wanted || wanted->id.mtfId.empty()) return true;
    for (; wanted; wanted = wanted->next.get()) {
        const MsgId& id = wanted->id;
        if (entry.messageId == id.mtfId && (id.zoroId.empty() || id.zoroId == catalogueId) &&
            (id.className.empty() || entry.className == id.className))
            return true;
    }
    return false;
}

bool IsListed(const Model::MessageSettings& message, int options) {
    const bool isOffered =
        Model::IsValidNow(message) || (!(options & kOnlyActiveMessages) && message.Is(RecordState::SetAside));
    return isOffered && (!(options & kOnlyEnabledMessages) || message.prepare == 'Y');
}

/// Null for a template that the question leaves out, or whose message the catalogue does not have just now.
std::unique_ptr<MtfTemplateList> Describe(const Legacy::Catalogue& catalogue, const Model::Template& entry,
                                          const MessageIdList* wanted, int options) {
    const std::string catalogueId(catalogue.Root().id.View());
    if (!IsWanted(wanted, catalogueId, entry)) return nullptr;
    auto listed = std::make_unique<MtfTemplateList>();
    listed->name = entry.name.View();
    listed->description = entry.description.View();
    listed->enabled = listed->state = 1;  // of one that was never saved
    if (!entry.messageId.empty()) {
        const Model::Message* const message = catalogue.FindMessage(entry.messageId, entry.className);
        if (!message) return nullptr;
        const Model::MessageSettings& settings = catalogue.SettingsOf(*message);
        if (!IsListed(settings, options)) return nullptr;
        listed->enabled = settings.prepare == 'Y';
        listed->state = settings.state;
        if (entry.IsDefault()) {
            listed->name = message->id.View();
            listed->description = message->name.View();
        }
    }
    listed->catalogueName = catalogue.Root().name.View();
    listed->custom = !entry.IsDefault();
    listed->type = entry.type;
    listed->lastUsed = entry.lastUsed;
    listed->useCount = static_cast<int>(entry.useCount);
    listed->id = {{catalogueId, std::string(entry.className.View()), std::string(entry.messageId.View())},
                  static_cast<int>(entry.number)};
    return listed;
}

/// Whether the user has made this template. One that has come with the message belongs to the user as soon as
/// it has content.
bool IsOwn(const Legacy::Catalogue& catalogue, const Model::Message& message, const Model::Template& entry) {
    const BackEnd::Path file = catalogue.Folder() / std::string(entry.file);
    if (!entry.IsDefault() || !is_regular_file(file)) return entry.type == 'I';
    const auto content =
        Shared::ReadStoredTemplate(ReadFileContents(file), Legacy::ViewOf(catalogue, message));
    return content && (content->GetFlags() != 0 || content->GetSettings() ||
                       !content->GetCustomFile().empty() || OwnedTree(content->GetTree()));
}

}  // namespace

Answer<std::unique_ptr<MtfTemplateList>>
LegacyBackEnd::GetMtfTemplateList(char, const MessageIdList* messages, int options) {
    EntryListBuilder<MtfTemplateList> entries;
    const Owned<TEXT_LIST_T> ids = Legacy::ListAvailableCatalogues();
    for (const TEXT_LIST_T* id = ids.get(); id; id = id->next) {
        Legacy::WithCatalogue("mtfss_GetMtfTemplateList", id->text, [&](const Legacy::Catalogue& catalogue) {
            const Model::Settings* const settings = catalogue.Settings();
            for (const bool isDefault : {true, false}) {
                if (!settings) break;
                for (const Model::Template& entry : settings->templates) {
                    if (entry.type == 'D' || entry.IsDefault() != isDefault) continue;
                    entries.Append(Describe(catalogue, entry, messages, options));
                }
            }
            return 0;
        });
    }
    return {0, entries.Take()};
}

Answer<int> LegacyBackEnd::CreateBookEntry(const MsgId& message, const char* name, const char* description) {
    int number = -1;
    const int status = AsFailure(Legacy::ChangeSettings(
        "mtfss_CreateBookEntry", message.zoroId, [&](const Legacy::Catalogue&, Model::Settings& settings) {
            Model::Template& entry = Legacy::AddTemplate(settings, 'I');
            entry.name = TextOf(name);
            entry.description = TextOf(description);
            number = static_cast<int>(entry.number);
            return 0;
        }));
    return {status, status == 0 ? number : -1};
}

/// Its file knows the name, too, for the day on which nothing else is left.
int LegacyBackEnd::SaveBookEntry(const TemplateId& id, const char* name, const char* description) {
    Path file;
    return ChangeTemplate(
        "mtfss_SaveBookEntry", id, "Unable to update template list record",
        [&](const Legacy::Catalogue& catalogue, auto&, Model::Template& entry) {
            entry.name = TextOf(name);
            entry.description = TextOf(description);
            file = catalogue.Folder() / std::string(entry.file);
            return 0;
        },
        [&] { Shared::RenameTemplate(file, TextOf(name), TextOf(description)); });
}

int LegacyBackEnd::UpdateMtfTemplateUsage(const TemplateId& id) {
    return ChangeTemplate("mtfss_UpdateMtfTemplateUsage", id,
                          "Unable to find record " + std::to_string(id.number),
                          [&](const auto&, auto&, Model::Template& entry) {
                              entry.lastUsed = static_cast<std::uint32_t>(std::time(nullptr));
                              ++entry.useCount;
                              return 0;
                          });
}

/// Defaults stay. What is deleted can still be loaded by its number. The file goes first: who is killed in
/// between leaves an entry to delete again, and no file that could come back.
int LegacyBackEnd::DeleteMtfTemplate(const TemplateId& id) {
    return ChangeTemplate("mtfss_DeleteMtfTemplate", id, "Unable to get template type",
                          [&](const Legacy::Catalogue& catalogue, auto&, Model::Template& entry) {
                              if (entry.type != 'I') return Status::kNothingFound;
                              entry.type = 'D';
                              if (entry.file.empty()) return 0;
                              const std::string file(entry.file),
                                  deleted = file + std::string(Legacy::kDeletedTemplate);
                              boost::system::error_code ignored;  // the file may be gone
                              rename(catalogue.Folder() / file, catalogue.Folder() / deleted, ignored);
                              entry.file = deleted;
                              return 0;
                          });
}

Answer<std::unique_ptr<MtfTemplate>> LegacyBackEnd::GetMtfTemplate(const TemplateId& id) {
    constexpr char kOperation[] = "mtfss_GetMtfTemplate";
    auto answer = AnswerOf(kOperation, id.zoroId, [&](const Legacy::Catalogue& catalogue) {
        const Model::Template& entry = TemplateOf(kOperation, catalogue, id.number);
        const MsgId message{id.zoroId, std::string(entry.className), std::string(entry.messageId)};
        const Path file = catalogue.Folder() / std::string(entry.file);
        const bool isStored = !entry.file.empty() && exists(file);
        const std::string text = isStored ? ReadFileContents(file) : "";
        auto content = text.empty() && entry.IsDefault() ? std::make_unique<MtfTemplate>()
                                                         : Shared::ReadStoredTemplate(text, ViewOf(message));
        if (!content) {
            if (!entry.file.empty()) {
                Log_WriteAt(Here(),
                            isStored ? "Failed to parse template for %s" : "Failed to write read file %s",
                            file.c_str());
            }
            Log_WriteAt(Here(), "%s(): Unable to get template file", kOperation);
            throw Legacy::NoAnswer{Status::kNothingFound};
        }
        content->SetMessage(message);
        content->SetCustom(!entry.IsDefault());
        return content;
    });
    return answer.status == Status::kNothingFound ? std::move(answer) : AsFailure(std::move(answer));
}

/// The file goes first: who is killed in between leaves no entry without content.
int LegacyBackEnd::SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char* name) {
    if (!content) return -1;
    constexpr char kOperation[] = "mtfss_SaveMtfTemplate";
    const int status = ChangeTemplate(
        kOperation, id, kNoRecord,
        [&](const Legacy::Catalogue& catalogue, Model::Settings& settings, Model::Template& entry) {
            const MsgId& named = content->GetMessage();  // may be empty: the message stays
            const Model::Message* const message =
                named.mtfId.empty() ? catalogue.FindMessage(entry.messageId, entry.className)
                                    : catalogue.FindMessage(named.mtfId, named.className);
            const MtfTemplateFile stored(std::string(TextOf(name)), std::string(entry.description), *content);
            std::optional<std::string> text;
            if (message) text = Shared::StoredTemplateText(stored, Legacy::ViewOf(catalogue, *message));
            if (!text) {
                Log_WriteAt(Here(), "%s(): Unable to save template file", kOperation);
                return -1;
            }
            if (entry.file.empty())
                entry.file = Legacy::TemplateFileNames(settings).TakeNew(catalogue.Folder(), message->id);
            entry.messageId = message->id;
            entry.className = message->className;
            entry.lastUsed = entry.useCount = 0;
            const Path file = catalogue.Folder() / std::string(entry.file);
            create_directories(file.parent_path());
            WriteWholeFile(file, *text);
            return 0;
        });
    return status > 0 ? -1 : status;
}

Answer<BackEnd::Templates> LegacyBackEnd::AddOwnTemplates(const std::string& catalogueId,
                                                          const Templates& templates) {
    Answer<Templates> answer;
    const auto add = [&](const Legacy::Catalogue& catalogue, Model::Settings& settings) {
        const std::size_t known = settings.templates.size();
        Legacy::TemplateFileNames names(settings);
        std::vector<std::pair<Path, std::string>> files;
        for (const MtfTemplateFile* const added : templates) {
            const MsgId& id = added->content.GetMessage();
            const Model::Message* const message = catalogue.FindMessage(id.mtfId, id.className);
            const auto isTaken = [&](const Model::Template& entry) {
                return entry.messageId == message->id && entry.className == message->className &&
                       IsOwn(catalogue, *message, entry);
            };
            if (message && std::ranges::any_of(settings.templates | std::views::take(known), isTaken))
                continue;
            std::optional<std::string> text;
            if (message) text = Shared::StoredTemplateText(*added, Legacy::ViewOf(catalogue, *message));
            if (!text) {
                answer.result.push_back(added);
                continue;
            }
            Model::Template& entry = Legacy::AddTemplate(settings, 'I');
            entry.name = added->name;
            entry.description = added->description;
            entry.messageId = message->id;
            entry.className = message->className;
            entry.file = names.TakeNew(catalogue.Folder(), message->id);
            files.emplace_back(catalogue.Folder() / std::string(entry.file), std::move(*text));
        }
        if (files.empty()) return 0;
        create_directories(files.front().first.parent_path());
        WriteWholeFiles(files);
        return 0;
    };
    answer.status = Legacy::ChangeSettings("AddOwnTemplates", catalogueId, add);
    // A catalogue that cannot be opened is as none.
    if (answer.status > 0) return {0, templates};
    return answer;
}

/// That of a file beside the template, in which a host may keep something. The engine does not.
Answer<BackEnd::Path> LegacyBackEnd::GetTemplatePath(const TemplateId& id) {
    constexpr char kOperation[] = "mtfss_GetMtfTemplateName";
    return AsFailure(AnswerOf(kOperation, id.zoroId, [&](const Legacy::Catalogue& catalogue) {
        const Model::Template& entry = TemplateOf(kOperation, catalogue, id.number);
        if (entry.file.empty()) throw Legacy::NoAnswer{Status::kNothingFound};
        Path path = catalogue.Folder() / std::string(entry.file);
        if (entry.type == 'D') path.replace_extension();
        return path.replace_extension("json");
    }));
}

}  // namespace Dunex::Engine
