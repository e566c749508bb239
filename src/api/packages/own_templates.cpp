#include "api/packages/own_templates.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "api/back_end/message_selection.h"
#include "api/dispatch/dispatcher.h"
#include "api/plain/entry_list.h"
#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/regex.h"
#include "runtime/source_location.h"
#include "shared/templates/template_codec.h"

namespace fs = boost::filesystem;

namespace Dunex::Engine {

namespace {

constexpr char kModeFolder[] = "custom mode";

using MessageKey = std::tuple<std::string, std::string, std::string>;

MessageKey KeyOf(const MsgId& message) {
    return {message.zoroId, message.className, message.mtfId};
}

std::unique_ptr<MtfTemplateList> ListTemplates() {
    return std::move(Dispatcher::Call()->GetMtfTemplateList('U', nullptr, 0).result);
}

// ---- Mode files: what the user's editor needs for a template, in a folder of their own

fs::path EditorFolder() {
    return GetConfigPath(GetConfiguration(), ConfigKeys::kEditorFolder, "");
}

/// Whether an import has made it, for the mode files of a package. Its name is made of the ids of a message
/// and its catalogue, which may be gone by now.
bool IsOfImport(const fs::path& folder) {
    static const auto& names = *new Regex("urn_.*|[0-9]{10}[^a-z]*[A-Z][^a-z]*");
    boost::system::error_code error;  // of a site without an editor
    return boost::regex_match(folder.filename().string(), names) &&
           fs::equivalent(folder.parent_path(), EditorFolder(), error);
}

using Copy = std::function<void(const fs::path& source, const fs::path& target)>;

/// Files that are there already stay. `target` may lie inside `source`.
void CopyFolderTree(const fs::path& source, const fs::path& target, const Copy& copy) {
    const std::vector<std::string> names = ListFolder(source);
    fs::create_directories(target);
    for (const std::string& name : names) {
        const fs::path from = source / name, to = target / name;
        boost::system::error_code error;  // of a link that leads nowhere, which is left out
        if (fs::symlink_status(from, error).type() == fs::directory_file) {
            // With those of imports, packages would grow each time that two sites exchange some.
            if (!fs::equivalent(from, target, error) && !IsOfImport(from)) CopyFolderTree(from, to, copy);
        } else if (fs::is_regular_file(from, error) && !fs::exists(to)) {
            copy(from, to);
        }
    }
}

/// Templates also come from installations that separate folders by "\".
std::string WithSlashes(std::string path) {
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

/// What is there is whole: no import brings it again.
void CopyToEditor(const fs::path& source, const fs::path& target) {
    WriteWholeFileForHost(target, ReadFileContents(source));
}

void ExportModeFiles(const std::string& customFile, const fs::path& target) {
    fs::path file = WithSlashes(customFile);
    if (file.is_relative()) {
        const fs::path editor = EditorFolder();
        if (editor.empty()) {
            Log_Write("Mode files of '%s' are not exported: the setting %s is empty", customFile.c_str(),
                      ConfigKeys::kEditorFolder);
            return;
        }
        file = editor / file;
    }
    boost::system::error_code error;  // of a folder that nobody may read
    if (fs::is_regular_file(file, error)) {
        CopyFolderTree(file.parent_path(), target, &CopyNew);
    } else {  // the folder would be any one that a stranger's template names
        Log_Write("Mode files of '%s' are not exported: there is no such file", customFile.c_str());
    }
}

void ImportModeFiles(const fs::path& source, const std::string& name) {
    const fs::path editor = EditorFolder();
    if (editor.empty()) {
        Log_Write("Mode files of '%s' are not imported: the setting %s is empty", name.c_str(),
                  ConfigKeys::kEditorFolder);
        return;
    }
    CopyFolderTree(source, editor / name, &CopyToEditor);
}

// ---- Export

/// Packages also travel to systems that allow fewer characters.
std::string SafeFileName(std::string text) {
    for (char& c : text) {
        const bool isForbidden = std::string_view("\\/:?\"<>|").find(c) != std::string_view::npos;
        if (isForbidden || static_cast<unsigned char>(c) < ' ' || c == '\x7F') c = '_';
    }
    return text;
}

/// Names the folders of messages. Safe names of two messages may be alike.
class FolderNames {
public:
    std::string NameFor(const MsgId& message) {
        std::string name = SafeFileName(message.zoroId + message.mtfId);
        if (!taken_.insert(name).second) {
            name += SafeFileName(message.className);
            while (!taken_.insert(name).second) name += '_';
        }
        return name;
    }

private:
    std::set<std::string> taken_;
};

/// The text of a template file with the template; empty when it cannot be written.
std::string TemplateText(const MtfTemplateList& entry, const MtfTemplate& content) {
    const MtfTemplateFile file(entry.name, entry.description, content);
    const MsgId& message = content.GetMessage();
    auto text = Shared::StoredTemplateText(file, Dispatcher::Call()->BackEndOf(message).ViewOf(message));
    if (text) return std::move(*text);
    Log_Write("Template '%s' of %s is not exported: its content cannot be written", entry.name.c_str(),
              entry.id.mtfId.c_str());
    return {};
}

// ---- Import

/// A template file, or all below the folder of a message, but for the files of the user's editor.
void FindTemplateFiles(const fs::path& place, std::vector<fs::path>& files) {
    if (fs::is_directory(place)) {
        for (const std::string& name : ListFolder(place)) {
            if (!Ascii::EqualIgnoringCase(name, kModeFolder)) FindTemplateFiles(place / name, files);
        }
    } else if (IsLeftByMac(place)) {
        return;
    } else if (Ascii::EqualIgnoringCase(place.extension().string(), ".eft")) {
        files.push_back(place);
    } else {
        Log_Write("Not imported, since only names of templates end with \".eft\": '%s'", place.c_str());
    }
}

/// What the template says of its mode file, of which nothing but the name is true here.
std::string ImportedModeFile(const std::string& customFile, const std::string& folder, bool hasModeFiles) {
    const std::string name = fs::path(WithSlashes(customFile)).filename().string();
    if (!IsPlainFileName(name)) return "";
    return hasModeFiles ? folder + "/" + name : name;
}

/// Appends those in the folder of a message, with the files of their editor. A file may lie there without a
/// folder of its own.
void ReadTemplates(const fs::path& place, EntryListBuilder<MtfTemplateFile>& templates) {
    std::vector<fs::path> files;
    FindTemplateFiles(place, files);
    if (files.empty()) return;
    const std::string name = place.filename().string();
    const fs::path modeFiles =
        fs::is_directory(place) ? FindFileIgnoringCase(place, kModeFolder) : fs::path();
    const bool hasModeFiles = fs::is_directory(modeFiles);
    if (hasModeFiles) ImportModeFiles(modeFiles, name);

    for (const fs::path& file : files) {
        auto entries = Dispatcher::Call()->ParseTemplate(ReadFileContents(file)).result;
        if (!entries)
            Log_Write("Not imported, since it has no template that can be read: '%s'", file.c_str());
        for (MtfTemplateFile* entry = entries.get(); entry; entry = entry->next.get()) {
            MtfTemplate& content = entry->content;
            content.SetCustomFile(ImportedModeFile(content.GetCustomFile(), name, hasModeFiles));
        }
        templates.Append(std::move(entries));
    }
}

}  // namespace

void ExportOwnTemplates(const fs::path& folder, const std::vector<std::string>& messages) {
    const fs::path target = folder / "custom templates";
    fs::create_directories(target);
    FolderNames names;
    std::set<MessageKey> exported;
    const auto all = ListTemplates();
    for (const MtfTemplateList* entry = all.get(); entry; entry = entry->next.get()) {
        const TemplateId& id = entry->id;
        const bool isSelected = IsSelected(messages, id.zoroId, id.mtfId, id.className);
        if (!entry->custom || !isSelected || exported.contains(KeyOf(id))) continue;

        const auto [status, content] = Dispatcher::Call()->GetMtfTemplate(id);
        if (status != 0 || !content) continue;
        const std::string text = TemplateText(*entry, *content);
        if (text.empty()) continue;
        exported.insert(KeyOf(id));
        const fs::path own = target / names.NameFor(id);
        fs::create_directory(own);
        WriteWholeFile(own / (SafeFileName(id.mtfId) + ".eft"), text);
        if (!content->GetCustomFile().empty()) ExportModeFiles(content->GetCustomFile(), own / kModeFolder);
    }
}

void ImportOwnTemplates(const fs::path& folder) {
    if (!fs::is_directory(folder)) return;
    EntryListBuilder<MtfTemplateFile> read;
    for (const std::string& name : ListFolder(folder)) ReadTemplates(folder / name, read);
    const std::unique_ptr<MtfTemplateFile> all = read.Take();
    std::map<std::string, BackEnd::Templates> byCatalogue;
    for (const MtfTemplateFile* entry = all.get(); entry; entry = entry->next.get())
        byCatalogue[entry->content.GetMessage().zoroId].push_back(entry);
    for (const auto& [id, templates] : byCatalogue) {
        const auto [status, leftOut] = Dispatcher::Call()->BackEndOf(id).AddOwnTemplates(id, templates);
        if (status != 0) throw ZOLT::Exception(Here(), "Cannot store the templates of " + id);
        for (const MtfTemplateFile* const entry : leftOut) {
            Log_Write("Template '%s' of %s %s is not imported: it cannot be stored", entry->name.c_str(),
                      id.c_str(), entry->content.GetMessage().mtfId.c_str());
        }
    }
}

}  // namespace Dunex::Engine
