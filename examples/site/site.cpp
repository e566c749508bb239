// Gives what a site knows of its messages to another one:
//     site <folder for the package> <schemas of a standard> <mission file> <message file>...
//     site
//
// The first form makes a template of each message and writes all into one package. The second lists the
// templates of a site; packages in its import folder are there by then.

#include <fstream>
#include <iostream>
#include <iterator>
#include <stdexcept>
#include <string>

#include <dunex/engine.h>

using namespace Dunex::Engine;

namespace {

std::string ReadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

RAW_T AsRaw(std::string& text) {
    return {static_cast<std::uint32_t>(text.size()), text.data()};
}

/// The template has all that the message says, for whoever writes the next one.
void MakeTemplate(const std::string& file) {
    std::string text = ReadFile(file);
    SchemaReference standard;
    const MsgIdHandle message =
        IdentifyAndValidateMsg(AsRaw(text), kCheckStructure, &standard, nullptr, false).get<0>();
    TreeHandle tree;
    if (message) tree = ParseMsg(message.get(), 0, 0, 0, AsRaw(text), false, nullptr).get<1>();
    if (!tree) throw std::runtime_error(file + " has no message that the engine can read");

    MtfTemplate content;
    content.SetMessage(*message);
    content.SetTree(tree.get());
    const std::string name = "My " + message->mtfId;
    SaveMtfTemplate({*message, CreateBookEntry(*message, name.c_str(), "")}, &content, name.c_str());
}

void ShowInPlainWords(std::string text) {
    if (const TextHandle words = BuildLongVers(nullptr, AsRaw(text))) std::cout << words->buffer << '\n';
}

void ListTemplates() {
    const TemplateListHandle templates = GetMtfTemplateList('U', nullptr, 0);
    for (const MtfTemplateList* entry = templates.get(); entry; entry = entry->next.get()) {
        std::cout << entry->catalogueName << ": " << entry->name << (entry->custom ? " (own)\n" : "\n");
    }
}

bool WritePackage(const char* folder) {
    bool proceed = true;
    ExportConfigurationPackage("site.icp", folder, {}, nullptr, proceed);
    std::cout << (proceed ? "The package is written.\n" : "The package cannot be written.\n");
    return proceed;
}

}  // namespace

int main(int argc, char** argv) {
    const bool isGiving = argc > 4;
    try {
        UpdateSchemasIfNeeded(nullptr);
        if (isGiving) {
            ImportMissionFile(nullptr, argv[2], true);
            ImportMissionFile(nullptr, argv[3], true);
            ShowInPlainWords(ReadFile(argv[4]));
            for (int i = 4; i < argc; ++i) MakeTemplate(argv[i]);
        }
        ListTemplates();
        return isGiving && !WritePackage(argv[1]) ? 1 : 0;
    } catch (const Exception& failure) {
        std::cerr << failure.function << " throws code " << failure.code << '\n';
    } catch (const std::exception& failure) {  // without a code, for example for a damaged schema
        std::cerr << failure.what() << '\n';
    }
    return 1;
}
