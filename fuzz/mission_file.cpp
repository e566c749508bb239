#include <cstdint>
#include <string_view>

#include "examples/catalogue/sample_catalogue.h"
#include "legacy/catalogue/answers/definitions.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/mission/mission_reader.h"
#include "runtime/files.h"
#include "runtime/temporary_directory.h"
#include "support/mission_writer.h"
#include "support/opened_catalogue.h"

/// Asks for everything that links lead to.
static void AskForDefinitions(const Legacy::Catalogue& catalogue) {
    for (const auto& message : catalogue.Root().messages.all) {
        const std::string_view id = message->id, className = message->className;
        try {
            Legacy::MakeMessageDefinition(catalogue, id, className);
            catalogue.Get<Legacy::LegacyMessageView>(*message);
            Legacy::MakeSetDefinitions(catalogue, id, className);
        } catch (const Legacy::NoAnswer&) {
        }
    }
}

/// Any mission file may be imported. The first letter of the input names the file of the sample that the rest
/// replaces, a small one in the text form, a capital one in the binary form.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace Legacy::Mission;
    constexpr std::string_view kLetters = "imcfsrdb";
    constexpr const char* kNames[] = {"ZOLTDEF.ID", "MSGDEF.FIL",   "CLSDEF.FIL",    "FLDDEF.FIL",
                                      "SETDEF.FIL", "FFIRNDEF.FIL", "DICODEDEF.FIL", "BINENC.FIL"};
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    if (input.empty()) return -1;
    const bool isBinary = input[0] >= 'A' && input[0] <= 'Z';
    const std::size_t file = kLetters.find(static_cast<char>(input[0] | 0x20));
    if (file == kLetters.npos) return -1;

    struct Sample {
        explicit Sample(Form form) { WriteMissionFile(SampleCatalogue(), folder.GetPath(), form); }
        const TemporaryDirectory folder;
    };
    static const Sample text(Form::Text), binary(Form::Binary);
    const boost::filesystem::path& folder = (isBinary ? binary : text).folder.GetPath();
    const std::string right = ReadFileContents(folder / kNames[file]);
    WriteWholeFile(folder / kNames[file], input.substr(1));
    try {
        const OpenedCatalogue catalogue(ReadMissionFile(folder));
        AskForDefinitions(*catalogue);
    } catch (const Legacy::MissionFileError&) {
    }
    WriteWholeFile(folder / kNames[file], right);
    return 0;
}
