// Moves what a site knows of its messages to another one:
//     site <folder for the package> <schemas of a standard> <mission file> <message file>...
//     site
//
// The first form makes a template of each message and writes everything into one package. The second lists
// the templates of a site. What waits in its import folder is there by then.

#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

#include <dunex/engine.h>

using namespace Dunex::Engine;

namespace {

RAW_T AsRaw(std::string& text) {
    return {static_cast<std::uint32_t>(text.size()), text.data()};
}

/// Answers the message that the text is.
MsgId MakeTemplate(std::string text) {
    SchemaReference standard;
    const MsgId message = IdentifyMsg(AsRaw(text), &standard)->id;
    const TreeHandle tree = ParseMsg(&message, 0, 0, 0, AsRaw(text), false, nullptr).get<1>();

    MtfTemplate content;
    content.SetMessage(message);
    content.SetTree(tree.get());
    const std::string name = "My " + message.mtfId;
    SaveMtfTemplate({message, CreateBookEntry(message, name.c_str(), "")}, &content, name.c_str());
    return message;
}

void ShowInPlainWords(const MsgId& message, std::string text) {
    const TextHandle words = BuildLongVers(&message, AsRaw(text));
    std::cout << std::string(words->buffer, words->length) << '\n';
}

void ListTemplates() {
    const TemplateListHandle templates = GetMtfTemplateList('U', nullptr, 0);
    for (const MtfTemplateList* entry = templates.get(); entry; entry = entry->next.get()) {
        std::cout << entry->catalogueName << ": " << entry->name << (entry->custom ? " (own)\n" : "\n");
    }
}

}  // namespace

int main(int argc, char** argv) {
    try {
        UpdateSchemasIfNeeded(nullptr);
        if (argc > 3) {
            for (const int definitions : {2, 3}) ImportMissionFile(nullptr, argv[definitions], true);
            for (int i = 4; i < argc; ++i) {
                std::ifstream file(argv[i], std::ios::binary);
                const std::string text{std::istreambuf_iterator<char>(file), {}};
                const MsgId message = MakeTemplate(text);
                if (i == 4) ShowInPlainWords(message, text);
            }
        }
        ListTemplates();
        if (argc > 3) {
            bool proceed = true;
            ExportConfigurationPackage("site.icp", argv[1], {}, nullptr, proceed);
            std::cout << (proceed ? "The package is written.\n" : "The package cannot be written.\n");
            return proceed ? 0 : 1;
        }
    } catch (const Exception& failure) {
        std::cerr << failure.function << " throws code " << failure.code << '\n';
        return 1;
    }
}
