// What importing a legacy catalogue of real size costs, opening it, and asking it something. Each ratio says
// how large it may become.

#include <benchmark/benchmark.h>
#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <libxml/parser.h>

#include "compare.h"
#include "legacy/catalogue/answers/definitions.h"
#include "legacy/catalogue/answers/identification.h"
#include "legacy/catalogue/answers/lists.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/files/root_folder.h"
#include "runtime/files.h"
#include "runtime/temporary_directory.h"
#include "support/import_mission_file.h"
#include "support/large_catalogue.h"
#include "support/mission_writer.h"

using namespace Legacy;

namespace {

const std::string kId = SampleCatalogue().id;

/// The only catalogue of this process.
struct Installed {
    explicit Installed(const Mission::File& file) {
        SetRootFolder(folder.GetPath());
        WriteMissionFile(file, folder.GetPath() / "mission");
        Import();
    }
    int Import() const { return ImportMissionFile({.file = folder.GetPath() / "mission/ZOLTDEF.ID"}); }

    const TemporaryDirectory folder;
    const boost::filesystem::path catalogue = folder.GetPath() / kId;
};

std::size_t SizeOf(const boost::filesystem::path& folder) {
    std::size_t size = 0;
    for (const auto& file : boost::filesystem::directory_iterator(folder))
        size += boost::filesystem::file_size(file);
    return size;
}

/// Against libxml2 reading a document of the same size, which says the same about fields, into a tree: at
/// most 6. The time for each record of a catalogue four times as large: at most a third more.
void ImportCatalogue(benchmark::State& state) {
    const Mission::File file = LargeCatalogue(static_cast<int>(state.range(0)));
    const Installed installed(file);
    const std::size_t size = SizeOf(installed.folder.GetPath() / "mission");
    std::string xml = "<catalogue>";
    while (xml.size() < size) {
        for (const Mission::Field& field : file.fields) {
            xml += "<field><id>" + field.id + "</id><class>" + field.className +
                   "</class><longest>20</longest><name>" + field.name + "</name><help>" + field.help +
                   "</help></field>";
        }
    }
    xml.resize(xml.rfind("<field>", size));
    xml += "</catalogue>";
    Compare(
        state, 1, [&] { return installed.Import(); },
        [&] {
            xmlDoc* const document =
                xmlReadMemory(xml.data(), static_cast<int>(xml.size()), "", nullptr, XML_PARSE_HUGE);
            const bool isRead = document != nullptr;
            xmlFreeDoc(document);
            return isRead;
        });
    state.counters["ns per record"] =
        state.counters["ns"] / static_cast<double>(file.codes.size() + file.fields.size() + file.sets.size());
}
BENCHMARK(ImportCatalogue)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond);

/// Against reading the file into memory: at most 2.
void OpenCatalogue(benchmark::State& state) {
    const Installed installed(LargeCatalogue());
    Compare(
        state, 5,
        [&] { return Catalogue::Open(installed.catalogue)->Root().messages.Find("MESSAGE 7", "HARBOR"); },
        [&] { return ReadFileContents(installed.catalogue / "catalogue.store").size(); });
}
BENCHMARK(OpenCatalogue);

/// Against copying the answer: at most 3.
void AskForMessage(benchmark::State& state) {
    const Installed installed(LargeCatalogue());
    WithCatalogue("benchmark", kId, [&](const Catalogue& catalogue) {
        const auto definition = MakeMessageDefinition(catalogue, "MESSAGE 7", "HARBOR");
        Compare(
            state, 1000, [&] { return MakeMessageDefinition(catalogue, "MESSAGE 7", "HARBOR") != nullptr; },
            [&] { return Owned<MESSAGE_DEFINITION_T>(CopyAll(definition.get())) != nullptr; });
        return 0;
    });
}
BENCHMARK(AskForMessage);

/// Against writing a file of the size of the settings to the disk: at most 3.
void SaveChangedMessage(benchmark::State& state) {
    const Installed installed(LargeCatalogue());
    const Dunex::Engine::CatalogueList catalogues = DescribeCatalogues();
    const auto save = [&] {
        int& ofMessage = catalogues.front()->messages.back()->state;
        ofMessage = ofMessage == 1 ? 2 : 1;
        return SaveCatalogues(catalogues);
    };
    save();
    const std::string settings = ReadFileContents(installed.catalogue / "settings.store");
    Compare(state, 5, save, [&] {
        WriteWholeFile(installed.folder.GetPath() / "copy", settings);
        return 0;
    });
}
BENCHMARK(SaveChangedMessage);

/// The second question for what is worked out once, against the first: at most a fiftieth.
void ViewOfMessage(benchmark::State& state) {
    const Installed installed(LargeCatalogue());
    const auto catalogue = Catalogue::Open(installed.catalogue);
    const Model::Message& message = *catalogue->Root().messages.Find("MESSAGE 7", "HARBOR");
    Compare(
        state, 100, [&] { return catalogue->Get<LegacyMessageView>(message).Index().sets.size(); },
        [&] { return LegacyMessageView(*catalogue, message).Index().sets.size(); });
}
BENCHMARK(ViewOfMessage);

/// The same for what identification has to know.
void ClassesOfCatalogue(benchmark::State& state) {
    const Installed installed(LargeCatalogue());
    const auto catalogue = Catalogue::Open(installed.catalogue);
    const Model::Catalogue& root = catalogue->Root();
    Compare(
        state, 100, [&] { return catalogue->Get<ClassIndex>(root).Classes().size(); },
        [&] { return ClassIndex(*catalogue, root).Classes().size(); });
}
BENCHMARK(ClassesOfCatalogue);

/// A legal value out of 10,000 against one out of 100: at most 3.
void CheckLegalValue(benchmark::State& state) {
    Mission::File file = LargeCatalogue();
    Mission::Field few = file.fields.back(), many = few;
    few.id = "9000/001", many.id = "9000/002";
    few.codes.clear(), many.codes.clear();
    for (int key = 0; key < 10000; ++key) (key < 100 ? few : many).codes.push_back({1000 + key});
    file.fields.push_back(few);
    file.fields.push_back(many);
    const Installed installed(file);
    const auto catalogue = Catalogue::Open(installed.catalogue);
    const Model::Class& harbor = *catalogue->Root().classes.Find("HARBOR");
    const auto check = [&](const char* field, const char* value) {
        return [&, value, &definition = *catalogue->Root().fields.Find(field, "HARBOR")] {
            return CheckLegalValue(*catalogue, definition, harbor, value).code;
        };
    };
    Compare(state, 10000, check("9000/002", "ITEM 7777"), check("9000/001", "ITEM 77"));
}
BENCHMARK(CheckLegalValue);

}  // namespace

BENCHMARK_MAIN();
