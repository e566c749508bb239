// What templates, long versions and configuration packages cost a host: a table of ratios.

#include <array>
#include <cstdio>
#include <fstream>
#include <list>
#include <memory>
#include <random>
#include <string>

#include <archive.h>
#include <archive_entry.h>
#include <boost/filesystem/directory.hpp>

#include "examples/catalogue/sample_catalogue.h"
#include "host.h"
#include "runtime/files.h"
#include "support/mission_writer.h"

using namespace Dunex::Engine;

namespace {

namespace fs = boost::filesystem;

const std::string kExamples = DUNEX_SOURCE_DIR "/examples/";
const MsgId kArrival{"2024061501", "HARBOR", "ARRIVAL"};

void PrintRatio(const char* what, double ratio, double most) {
    std::printf("%-75s%10.3f%10g\n", what, ratio, most);
}

TemplateId Save(const MsgId& message, const MtfTemplate& content) {
    const TemplateId id{message, CreateBookEntry(message, "Mine", "")};
    SaveMtfTemplate(id, &content, "Mine");
    return id;
}

// ---- One message

struct Message {
    explicit Message(const std::string& file) : text(ReadFileContents(kExamples + file)) {
        SchemaReference standard;
        id = IdentifyMsg(AsRaw(text), &standard)->id;
        xml = Write('x');
    }

    TreeHandle Parse(const std::string& form) const {
        return ParseMsg(&id, 0, 0, 0, AsRaw(form), false, nullptr).get<1>();
    }
    std::string Write(char form) const {
        const TextHandle written = FormatMsg(&id, Parse(text).get(), 0, false, form, nullptr).get<0>();
        return {written->buffer, written->length};
    }

    std::string text, xml;
    MsgId id;
};

void MeasureMessages() {
    const OwnHost settings;
    ImportSampleStandard();
    ImportMissionFile(nullptr, (kExamples + "catalogue/mission/ZOLTDEF.ID").c_str(), true);
    for (const bool isStandard : {true, false}) {
        const Message message(isStandard ? "standard/messages/hut-report.txt"
                                         : "catalogue/messages/arrival.txt");
        MtfTemplate content;
        content.SetMessage(message.id);
        content.SetTree(message.Parse(message.text).get());
        const TemplateId id = Save(message.id, content);
        std::printf("Of a message of a %s\n", isStandard ? "standard" : "catalogue");
        PrintRatio("    loading a template : reading the same message as XML",
                   RatioOf([&] { GetMtfTemplate(id); }, [&] { message.Parse(message.xml); }, 1001), 2);
        PrintRatio("    the long version : reading and writing the text",
                   RatioOf([&] { BuildLongVers(&message.id, AsRaw(message.text)); },
                           [&] { message.Write('t'); }, 1001),
                   1.5);
    }
}

// ---- Many templates

struct ListingCost {
    double makingDefaults;  ///< in seconds
    double listing;         ///< by the time of copying the texts of the list
};

/// Of a catalogue with so many messages, each with its default template.
ListingCost CostOfListing(int messages) {
    const OwnHost settings;
    Legacy::Mission::File file = SampleCatalogue();
    const Legacy::Mission::Message sample = file.messages.front();
    for (int i = 0; i < messages; ++i) {
        file.messages.push_back(sample);
        file.messages.back().id = "MESSAGE " + std::to_string(i);
    }
    WriteMissionFile(file, settings.folder / "mission");
    InNewProcess([] {
        ImportMissionFile(nullptr, "mission/ZOLTDEF.ID", true);
        return std::vector<double>();
    });

    const auto list = [] { return GetMtfTemplateList('U', nullptr, 0); };
    const auto copy = [](const MtfTemplateList* entry) {
        std::list<std::array<std::string, 5>> texts;
        for (; entry; entry = entry->next.get()) {
            texts.push_back({entry->name, entry->description, entry->catalogueName, entry->id.className,
                             entry->id.mtfId});
        }
    };
    ListingCost cost{1e9, 1e9};
    for (int i = 0; i < 5; ++i) {
        for (const fs::path& entry : fs::recursive_directory_iterator(settings.folder)) {
            if (entry.filename() == "settings.store") {
                fs::remove_all(entry.parent_path() / "shared");
                fs::remove(entry);
                break;
            }
        }
        const std::vector<double> measured = InNewProcess([&] {
            const double first = Seconds(list);
            const TemplateListHandle templates = list();
            return std::vector{first, RatioOf(list, [&] { copy(templates.get()); })};
        });
        cost.makingDefaults = std::min(cost.makingDefaults, measured[0]);
        cost.listing = std::min(cost.listing, measured[1]);
    }
    return cost;
}

void MeasureListing() {
    const ListingCost few = CostOfListing(100), many = CostOfListing(1000), most = CostOfListing(10000);
    std::printf("Of catalogues\n");
    PrintRatio("    listing 10,000 templates : copying their texts", most.listing, 5);
    PrintRatio("    default templates for 1,000 messages : 100", many.makingDefaults / few.makingDefaults,
               11);
}

// ---- Packages

void Require(bool holds) {
    if (!holds) std::abort();
}

/// What libarchive needs for the files of a folder.
void Pack(const fs::path& folder, const fs::path& package) {
    const std::unique_ptr<archive, decltype(&archive_write_free)> tar(archive_write_new(),
                                                                      archive_write_free);
    archive_write_add_filter_gzip(tar.get());
    archive_write_set_format_gnutar(tar.get());
    Require(archive_write_open_filename(tar.get(), package.c_str()) == ARCHIVE_OK);
    std::array<char, 1 << 16> piece;
    for (const fs::path& file : fs::directory_iterator(folder)) {
        const std::unique_ptr<archive_entry, decltype(&archive_entry_free)> entry(archive_entry_new(),
                                                                                  archive_entry_free);
        archive_entry_set_pathname(entry.get(), file.filename().c_str());
        archive_entry_set_filetype(entry.get(), AE_IFREG);
        archive_entry_set_size(entry.get(), static_cast<la_int64_t>(fs::file_size(file)));
        Require(archive_write_header(tar.get(), entry.get()) == ARCHIVE_OK);
        std::ifstream stream(file.string(), std::ios::binary);
        while (stream.read(piece.data(), piece.size()), stream.gcount() > 0)
            archive_write_data(tar.get(), piece.data(), static_cast<std::size_t>(stream.gcount()));
    }
    Require(archive_write_close(tar.get()) == ARCHIVE_OK);
}

void Unpack(const fs::path& package, const fs::path& folder) {
    fs::create_directory(folder);
    const std::unique_ptr<archive, decltype(&archive_read_free)> tar(archive_read_new(), archive_read_free);
    archive_read_support_filter_gzip(tar.get());
    archive_read_support_format_tar(tar.get());
    Require(archive_read_open_filename(tar.get(), package.c_str(), 1 << 16) == ARCHIVE_OK);
    std::array<char, 1 << 16> piece;
    for (archive_entry* entry; archive_read_next_header(tar.get(), &entry) == ARCHIVE_OK;) {
        std::ofstream file((folder / archive_entry_pathname(entry)).string(), std::ios::binary);
        for (la_ssize_t size; (size = archive_read_data(tar.get(), piece.data(), piece.size())) > 0;)
            file.write(piece.data(), size);
    }
}

struct PackageCost {
    Cost writing, reading, packing, unpacking;
};

/// Of a site whose user has so many files of an editor beside a template.
PackageCost CostOfPackage(int megabytes) {
    const OwnHost settings;
    const fs::path modes = settings.folder / "settings/editor/modes";
    fs::create_directories(modes);
    std::mt19937 random(1);
    for (int file = 0; file < megabytes; ++file) {
        std::string text;
        while (text.size() < 1'000'000) text += "WORD" + std::to_string(random() % 100'000) + ' ';
        WriteWholeFile(modes / std::to_string(file), text);
    }
    InNewProcess([] {
        ImportMissionFile(nullptr, (kExamples + "catalogue/mission/ZOLTDEF.ID").c_str(), true);
        MtfTemplate content;
        content.SetMessage(kArrival);
        content.SetCustomFile("modes/0");
        Save(kArrival, content);
        return std::vector<double>();
    });

    PackageCost cost;
    cost.writing = CostOf([&] {
        bool proceed = true;
        ExportConfigurationPackage("site.icp", settings.folder.string(), {}, nullptr, proceed);
        Require(proceed);
    });
    cost.packing = CostOf([&] { Pack(modes, settings.folder / "modes.tar.gz"); });
    fs::rename(settings.folder / "settings", settings.folder / "old settings");
    cost.reading = CostOf([] { ImportMissionFile(nullptr, "site.icp", true); });
    Require(fs::exists(modes.parent_path() / "2024061501ARRIVAL/0"));
    cost.unpacking = CostOf([&] { Unpack(settings.folder / "modes.tar.gz", settings.folder / "unpacked"); });
    return cost;
}

void MeasurePackages() {
    const PackageCost small = CostOfPackage(10), large = CostOfPackage(60);
    std::printf("Of packages with 60 MB\n");
    PrintRatio("    writing : libarchive alone", large.writing.seconds / large.packing.seconds, 2);
    PrintRatio("    importing : libarchive alone", large.reading.seconds / large.unpacking.seconds, 3);
    PrintRatio("    memory for writing : with 10 MB", large.writing.megabytes / small.writing.megabytes, 1.1);
    PrintRatio("    memory for importing : with 10 MB", large.reading.megabytes / small.reading.megabytes,
               1.1);
}

}  // namespace

int main() {
    KeepMemory();
    std::printf("%-75s%10s%10s\n", "", "ratio", "at most");
    MeasurePackages();
    MeasureListing();
    MeasureMessages();  // last: processes that the others start must not know the engine yet
}
