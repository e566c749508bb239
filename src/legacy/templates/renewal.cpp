/*
 * Keeps the template entries in a catalogue's settings in step with the template files in its
 * folder. Entries are either rebuilt from files found on disk or added for messages that lack a
 * default, after an empty file has been written for them. Both ways go through AddTemplate, which
 * numbers the entries. New file names come from TemplateFileNames, which learns the names in use
 * from the settings once, when it is built.
 */
#include "legacy/templates/renewal.h"

#include <fstream>
#include <set>
#include <string>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "shared/templates/template_codec.h"

namespace Legacy {

namespace fs = boost::filesystem;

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
        // Skips UTF-8 continuation bytes: of the two bytes C3 84 the first gives "_" and the
        // second nothing.
        if ((byte & 0xC0) == 0x80) continue;  // one "_" for each character
        // Blanks, control characters and bytes beyond ASCII are replaced too. Different ids can
        // share a name, as "A.B" and "A-B" both give "a_b"; Take tells them apart by a number.
        const bool isPlain = byte > ' ' && byte < 0x7F && kReplaced.find(c) == std::string_view::npos;
        name += isPlain ? Ascii::ToLower(c) : '_';
    }
    return name;
}

/// Leaves a file alone that a killed import has written. Nobody waits for the disk: what is lost with the
/// machine is an empty template, too.
void WriteEmptyTemplate(const Model::Catalogue& catalogue, const Model::Message& message,
                        const fs::path& file) {
    if (exists(file)) return;
    create_directories(file.parent_path());
    Shared::DefinitionIndex index;
    index.catalogueId = catalogue.id;
    index.className = message.className;
    Shared::MessageView view;
    // The view points to the local index, which must outlive the formatting below.
    view.index = &index;

    Dunex::Engine::MtfTemplate content;
    const std::string id(message.id);
    content.SetMessage({std::string(catalogue.id), std::string(message.className), id});
    const auto element = Shared::FormatTemplateEntry({id, "", content}, view);
    std::ofstream stream(file.string(), std::ios::binary);
    stream << Shared::TemplateFileText(element.value());
    // A file that could not be opened shows up here as well, since the stream stays in its failed
    // state.
    if (!stream.flush()) throw ZOLT::Exception(Here(), "Cannot write '" + file.string() + "'");
}

}  // namespace

Model::Template& AddTemplate(Model::Settings& settings, char type) {
    Model::Template& added = settings.templates.emplace_back(settings.InHeap());
    added.number = settings.nextTemplate++;
    added.type = type;
    return added;
}

void RestoreTemplates(const fs::path& catalogueFolder, Model::Settings& settings) {
    for (const char type : {'M', 'I'}) {
        const fs::path folder = catalogueFolder / std::string(FolderOf(type));
        if (!exists(folder)) continue;
        for (const std::string& name : ListFolder(folder)) {
            // Also passes over deleted templates, whose names end in ".fmt.deleted".
            if (!name.ends_with(".fmt")) continue;
            const auto head = Shared::ReadTemplateHead(folder / name);
            // Tested before AddTemplate, so that an unreadable file uses up no number.
            if (!head) continue;
            Model::Template& restored = AddTemplate(settings, type);
            restored.messageId = head->content.GetMessage().mtfId;
            restored.className = head->content.GetMessage().className;
            restored.file = std::string(FolderOf(type)) + '/' + name;
            if (type == 'M') continue;
            restored.name = head->name;
            restored.description = head->description;
        }
    }
}

void AddDefaultTemplates(const Model::Catalogue& catalogue, const fs::path& catalogueFolder,
                         Model::Settings& settings) {
    std::set<std::pair<std::string, std::string>> known;
    for (const Model::Template& entry : settings.templates) {
        if (entry.IsDefault()) known.emplace(entry.messageId.View(), entry.className.View());
    }
    TemplateFileNames names(settings);
    for (const auto& message : catalogue.messages.all) {
        // The insertion is the test: it fails for a message that has a default entry and for a
        // second message with the same id and class.
        if (!known.emplace(message->id.View(), message->className.View()).second) continue;
        const std::string file = names.Take('M', message->id);
        try {
            WriteEmptyTemplate(catalogue, *message, catalogueFolder / file);
        } catch (const std::exception& failure) {
            Log_WriteAt(Here(), "No default template for %s: %s", std::string(message->id).c_str(),
                        failure.what());
            // The entry is added only after its file, so a failure leaves none behind and a later
            // call tries the message again.
            continue;
        }
        Model::Template& added = AddTemplate(settings, 'M');
        added.messageId = message->id;
        added.className = message->className;
        added.file = file;
    }
}

TemplateFileNames::TemplateFileNames(const Model::Settings& settings) {
    for (const Model::Template& entry : settings.templates) {
        std::string_view file = entry.file.View();
        // An entry for "templates/ack.fmt.deleted" thus blocks the name "templates/ack.fmt".
        if (file.ends_with(kDeletedTemplate)) file.remove_suffix(kDeletedTemplate.size());
        taken_.emplace(file);
    }
}

std::string TemplateFileNames::Take(char type, std::string_view messageId) {
    const std::string base = std::string(FolderOf(type)) + '/' + PlainName(messageId);
    std::string file = base + ".fmt";
    // insert tests and reserves a name in one step. With "templates/ack.fmt" and
    // "templates/ack_1.fmt" taken the answer is "templates/ack_2.fmt". The disk is not looked at.
    for (int number = 1; !taken_.insert(file).second; ++number)
        file = base + '_' + std::to_string(number) + ".fmt";
    return file;
}

std::string TemplateFileNames::TakeNew(const fs::path& catalogueFolder, std::string_view messageId) {
    // Each round tries another name, because Take has recorded the one just refused.
    for (;;) {
        const std::string name = Take('I', messageId);
        const fs::path file = catalogueFolder / name;
        if (fs::exists(file.string() + std::string(kDeletedTemplate))) continue;
        // All templates that can be read have entries, or have lost them to a killed process.
        if (!fs::exists(file) || Shared::ReadTemplateHead(file)) return name;
    }
}

}  // namespace Legacy
