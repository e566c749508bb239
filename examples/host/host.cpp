// Shows what the engine knows about a message:
//     host <folder with the schemas of a standard> <mission file of a legacy catalogue> <message file>

#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

#include <dunex/engine.h>

using namespace Dunex::Engine;

namespace {

std::string ReadFile(const char* path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Imports both on the first run. Later runs, and all other programs, find them there.
void ListCatalogues(const char* schemas, const char* missionFile) {
    UpdateSchemasIfNeeded(nullptr);
    if (GetAllZoroList()->empty()) {
        for (const char* path : {schemas, missionFile}) {
            std::cout << "Importing " << path << '\n';
            ImportMissionFile(nullptr, path, true);
        }
    }
    const CatalogueListHandle catalogues = GetAllZoroList();
    for (const auto& catalogue : *catalogues) {
        std::cout << catalogue->name << " has the messages:\n";
        for (const auto& message : catalogue->messages) std::cout << "  " << message->mtfId << '\n';
    }
}

/// Everything that a definition says can be asked, such as the sets of a message and the legal values of a
/// field.
void ShowDefinition(const MsgId& message, const char* field) {
    std::cout << '\n' << message.mtfId << " has the sets:\n ";
    const MessageDefinitionHandle definition = GetMsgDef(message);
    for (const MESSAGE_AUTOMAT_T* set = definition->sets; set; set = set->next)
        std::cout << ' ' << set->set_id;
    std::cout << "\nThe legal values of its field " << field << ":\n ";
    const TextListHandle values = GetLegalFieldValues(FieldId{message, field}).get<0>();
    for (const TEXT_LIST_T* value = values.get(); value; value = value->next) std::cout << ' ' << value->text;
    std::cout << '\n';
}

RAW_T AsRaw(std::string& text) {
    return {static_cast<std::uint32_t>(text.size()), text.data()};
}

void ShowMessage(std::string text) {
    const int options =
        kCheckStructure | kCheckValues | kCheckRules | kCheckRequiredFields | kReportAllErrors;
    SchemaReference standard;
    const MsgIdHandle best = IdentifyAndValidateMsg(AsRaw(text), options, &standard, nullptr, false).get<0>();
    const MessageIdListHandle candidates = IdentifyMsg(AsRaw(text), &standard);  // binary messages, too
    if (!candidates) {
        std::cout << "\nNo message that the engine knows.\n";
        return;
    }

    const MsgId id = best ? *best : candidates->id;
    const MessageDefinitionHandle definition = GetMsgDef(id);
    if (definition->binary) {  // it travels behind a header
        std::string before, content, after;
        ExtractBuffer(text.data(), &id, &before, &content, &after, static_cast<unsigned>(text.size()), true);
        if (!content.empty()) text = content;  // else it is XML
    }

    RAW_T unused{};
    const ErrorListHandle errors = ValidateBuffer(&id, options, 0, 0, AsRaw(text), false, unused);
    std::cout << "\nThis is a " << id.mtfId << (errors ? " with errors:\n" : " without errors.\n");
    // The definition names the sets in sentences about rules.
    for (MSG_ERRORCODE_LIST_T* error = errors.get(); error; error = error->next) {
        std::cout << "  line " << error->line << ": "
                  << GenerateErrorDesc({id.zoroId}, error, definition.get(), false, false, true, false,
                                       nullptr)
                  << '\n';
    }
    if (const TextHandle xml = ReformatMsg(&id, AsRaw(text), 'x').get<0>()) {
        std::cout << "\nAs XML:\n" << std::string(xml->buffer, xml->length) << '\n';
    }

    const std::string page = GetHelpPath(&id, nullptr, nullptr);
    GenerateHelp(page.substr(0, page.rfind('/')), id, HelpPages(), "en");
    std::cout << "\nIts help page: " << page << '\n';
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 4) {
        std::cerr << "usage: host <folder with schemas> <mission file> <message file>\n";
        return 2;
    }
    try {
        ListCatalogues(argv[1], argv[2]);
        ShowDefinition(MsgId{"2024061501", "HARBOR", "BERTH ORDER"}, "0009/001");
        ShowMessage(ReadFile(argv[3]));
        GetMsgDef(MsgId{"1234567890", "", "NO SUCH MESSAGE"});
    } catch (const Exception& failure) {
        std::cout << "\nAnd this is how a failure arrives: " << failure.function << " throws code "
                  << failure.code << ".\n";
    } catch (const std::exception& failure) {  // without a code, for example for damaged XML
        std::cerr << failure.what() << '\n';
        return 1;
    }
}
