#include "legacy/templates/renewal.h"

#include <algorithm>
#include <set>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "shared/templates/template_codec.h"

namespace Legacy {

namespace {

/// Defaults and the users' own have folders of their own.
constexpr std::string_view FolderOf(char type) {
    return type == 'M' ? "shared" : "templates";
}

/// "ABC.DEF (X)" becomes "abc_def__x_".
std::string PlainName(std::string_view messageId) {
    constexpr std::string_view kReplaced = "./-()\\:*?\"<>|";
    std::string name;
    for (const char c : messageId) {
        const auto byte = static_cast<unsigned char>(c);
        if ((byte & 0xC0) == 0x80) continue;  // one "_" for each character
        const bool isPlain = byte > ' ' && byte < 0x7F && kReplaced.find(c) == std::string_view::npos;
        name += isPlain ? Ascii::ToLower(c) : '_';
    }
    return name;
}

}  // namespace

Model::Template& AddTemplate(Model::Settings& settings, char type) {
    Model::Template& added = settings.templates.emplace_back(settings.InHeap());
    added.number = settings.nextTemplate++;
    added.type = type;
    return added;
}

void RestoreTemplates(const boost::filesystem::path& catalogueFolder, Model::Settings& settings) {
    for (const char type : {'M', 'I'}) {
        const boost::filesystem::path folder = catalogueFolder / std::string(FolderOf(type));
        if (!exists(folder)) continue;
        for (const std::string& name : ListFolder(folder)) {
            if (!name.ends_with(".fmt")) continue;
            try {
                const auto head = Shared::ReadTemplateHead(ReadFileContents(folder / name));
                if (!head) continue;  // the log says so
                Model::Template& restored = AddTemplate(settings, type);
                restored.messageId = head->message.mtfId;
                restored.className = head->message.className;
                restored.file = std::string(FolderOf(type)) + '/' + name;
                if (type == 'M') continue;
                restored.name = head->name;
                restored.description = head->description;
            } catch (const std::exception& failure) {
                Log_WriteAt(Here(), "Cannot read the template %s: %s", name.c_str(), failure.what());
            }
        }
    }
}

void AddDefaultTemplates(const Model::Catalogue& catalogue, Model::Settings& settings) {
    std::set<std::pair<std::string, std::string>> known;
    for (const Model::Template& entry : settings.templates) {
        if (entry.type == 'M') known.emplace(entry.messageId.View(), entry.className.View());
    }
    for (const auto& message : catalogue.messages.all) {
        if (!known.emplace(message->id.View(), message->className.View()).second) continue;
        Model::Template& added = AddTemplate(settings, 'M');
        added.messageId = message->id;
        added.className = message->className;
    }
}

std::string NewTemplateFile(const boost::filesystem::path& catalogueFolder, const Model::Settings& settings,
                            char type, std::string_view messageId) {
    const std::string base = std::string(FolderOf(type)) + '/' + PlainName(messageId);
    const auto isTaken = [&](const std::string& file) {
        const std::string deleted = file + std::string(kDeletedTemplate);
        return exists(catalogueFolder / file) || exists(catalogueFolder / deleted) ||
               std::ranges::any_of(settings.templates, [&](const Model::Template& entry) {
                   return entry.file == file || entry.file == deleted;
               });
    };
    std::string file = base + ".fmt";
    for (int number = 1; isTaken(file); ++number) file = base + '_' + std::to_string(number) + ".fmt";
    return file;
}

}  // namespace Legacy
