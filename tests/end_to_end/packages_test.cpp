#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <map>
#include <string>
#include <thread>
#include <vector>

#include <boost/filesystem/directory.hpp>
#include <dunex/engine.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include "end_to_end/message_trips.h"
#include "end_to_end/own_host.h"
#include "process.h"
#include "runtime/files.h"
#include "runtime/platform/file_lock.h"
#include "runtime/platform/folders.h"
#include "zireru4/standard_copy.h"

// Two sites, each with settings of its own, and hosts that the test starts there.

namespace {

using namespace Dunex::Engine;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace fs = boost::filesystem;

/// Leaves a file for each catalogue whose import begins.
class CountingProgress : public MtfProgress {
public:
    explicit CountingProgress(fs::path folder) : folder_(std::move(folder)) {}

    bool Report(int, const char* name) override {
        if (name) std::ofstream((folder_ / fs::unique_path()).string()) << name;
        return true;
    }

private:
    const fs::path folder_;
};

const MsgId kArrival{"2024061501", "HARBOR", "ARRIVAL"};
const MsgId kReport{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"};

void MakeTemplate(const MsgId& message, const char* name, const std::string& text, const char* modeFile) {
    const TreeHandle tree = ParseMsg(&message, 0, 0, 0, AsRaw(text), false, nullptr).get<1>();
    ASSERT_TRUE(tree);
    MtfTemplate content;
    content.SetMessage(message);
    content.SetTree(tree.get());
    content.SetCustomFile(modeFile);
    SaveMtfTemplate({message, CreateBookEntry(message, name, "About it")}, &content, name);
}

/// Names, descriptions, mode files and messages of the users' own templates.
std::string OwnTemplates() {
    std::string all;
    const TemplateListHandle list = GetMtfTemplateList('U', nullptr, 0);
    for (const MtfTemplateList* entry = list.get(); entry; entry = entry->next.get()) {
        if (!entry->custom) continue;
        const TemplateHandle content = GetMtfTemplate(entry->id);
        const TreeHandle tree(content->GetTree());
        const TextHandle text =
            FormatMsg(&content->GetMessage(), tree.get(), 0, false, 't', nullptr).get<0>();
        all += entry->name + "|" + entry->description + "|" + content->GetCustomFile() + "\n" +
               (text ? std::string(text->buffer, text->length) : "no text") + "\n";
    }
    return all;
}

class PackagesOfASite : public testing::Test {
protected:
    PackagesOfASite() { fs::create_directories(import_); }

    template <class Work> static Process Start(const OwnHost& site, Work work) {
        return Process([&] {
            fs::current_path(site.folder);
            work();
        });
    }
    template <class Work> static void RunHost(const OwnHost& site, Work work) {
        EXPECT_TRUE(Start(site, work).Succeeds());
    }

    static void ImportSamples() {
        for (const char* path : {"/examples/standard/schema", "/examples/catalogue/mission/ZOLTDEF.ID"})
            ImportMissionFile(nullptr, (DUNEX_SOURCE_DIR + std::string(path)).c_str(), true);
    }

    /// What a site knows of its messages.
    static std::string Messages() {
        std::string all;
        const CatalogueListHandle catalogues = GetAllZoroList();
        for (const auto& catalogue : *catalogues) {
            all += catalogue->name + "\n";
            for (const auto& message : catalogue->messages) {
                all += "  " + message->mtfId + " " + (message->enabled == 'N' ? "N" : "Y") +
                       std::to_string(message->state) + "\n";
            }
        }
        return all;
    }

    /// Writes the package of a site with the sample standard and the sample catalogue, of which one message
    /// each may not be used. Answers what the site knows.
    std::string WritePackage(const std::string& name, const std::string& messages = "") {
        RunHost(source_, [&] {
            if (GetAllZoroList()->empty()) {
                ImportSamples();
                const CatalogueListHandle catalogues = GetAllZoroList();
                for (const auto& catalogue : *catalogues) catalogue->messages.front()->enabled = 'N';
                SaveAllZoroList(catalogues.get());
            }
            bool proceed = true;
            const std::vector<std::string> selected(messages.empty() ? 0 : 1, messages);
            EXPECT_THAT(ExportConfigurationPackage(name, import_.string(), selected, nullptr, proceed),
                        ElementsAre());
            EXPECT_TRUE(proceed);
            WriteWholeFile(folder_ / "messages", Messages());
        });
        return ReadFileContents(folder_ / "messages");
    }

    std::vector<std::string> ImportFolder() const {
        std::vector<std::string> names;
        for (const fs::path& file : fs::directory_iterator(import_))
            names.push_back(file.filename().string());
        return names;
    }

    const OwnHost source_, target_;
    const fs::path& folder_ = source_.folder;
    const fs::path import_ = target_.folder / "settings/data/import";
};

TEST_F(PackagesOfASite, GiveAnotherOneAllThatItHas) {
    const std::string messages = WritePackage("site.ICP");
    EXPECT_NE(messages.find(" N1\n"), std::string::npos) << messages;
    RunHost(target_, [&] {
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_EQ(Messages(), messages);
    });
    EXPECT_THAT(ImportFolder(), ElementsAre("site.ICP.done"));
    const auto settings = [](const OwnHost& site) {
        std::string variables;
        for (const fs::path& file : fs::directory_iterator(site.folder / "settings")) {
            if (!fs::is_regular_file(file)) continue;
            std::ifstream lines(file.string());
            for (std::string line; std::getline(lines, line);) {
                if (line.find("DefaultValues") != line.npos) variables += line + "\n";
            }
        }
        return variables;
    };
    EXPECT_NE(settings(source_).find("LARCH HUT"), std::string::npos);
    EXPECT_EQ(settings(target_), settings(source_));
}

TEST_F(PackagesOfASite, BringOnlyTheCatalogueOfASelectedMessage) {
    WritePackage("harbor.icp", "2024061501:BERTH ORDERHARBOR");
    RunHost(target_, [] {
        const auto [catalogues, exists] = [] {
            const auto answer = ImportMissionFile(nullptr, "settings/data/import/harbor.icp", true);
            return std::pair(answer.get<0>(), answer.get<1>());
        }();
        ASSERT_EQ(catalogues->size(), 1u);
        EXPECT_EQ(catalogues->front()->zoroId, "2024061501");
        int deleted = 0;
        const CatalogueListHandle known = GetAllZoroList();
        for (const auto& message : known->front()->messages) deleted += message->state == 3;
        EXPECT_EQ(deleted, static_cast<int>(known->front()->messages.size()) - 1);
    });
}

TEST_F(PackagesOfASite, AreWrittenWithoutADamagedCatalogueWhichTheHostIsTold) {
    WritePackage("whole.icp");
    const fs::path catalogue = source_.folder / "settings/zoro/2024061501";
    WriteWholeFile(catalogue / "catalogue.store", "damaged");
    WriteWholeFile(catalogue / "backup/MSGDEF.FIL", "damaged");
    RunHost(source_, [&] {
        UpdateSchemasIfNeeded(nullptr);
        bool proceed = true;
        EXPECT_THAT(ExportConfigurationPackage("part.icp", import_.string(), {}, nullptr, proceed),
                    ElementsAre("2024061501"));
        EXPECT_THAT(ExportConfigurationPackage("huts.icp", import_.string(),
                                               {"urn:huts:mtf:RARUVUZO:1.0:HUT REPORTRARUVUZO 1.0"}, nullptr,
                                               proceed),
                    ElementsAre());
    });
}

TEST_F(PackagesOfASite, WaitForAnImportThatReplacesWhatTheyNeed) {
    WritePackage("first.icp");
    const fs::path root = source_.folder / "settings/zoro", kept = root / "2024061501/backup";
    FileLock import(root / "zoro.lock");
    ASSERT_TRUE(import.TryLock(1, FileLock::Mode::Exclusive));
    fs::rename(kept, folder_ / "kept");
    Process exporting = Start(source_, [&] {
        bool proceed = true;
        EXPECT_THAT(ExportConfigurationPackage("second.icp", import_.string(), {}, nullptr, proceed),
                    ElementsAre());
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    fs::rename(folder_ / "kept", kept);
    import.Unlock(1);
    EXPECT_TRUE(exporting.Succeeds());
}

TEST_F(PackagesOfASite, BringTemplatesForMessagesThatHaveNoneOfTheUsersOwn) {
    const fs::path editor = source_.folder / "settings/editor";
    fs::create_directories(editor / "modes");
    WriteWholeFile(editor / "modes/arrival.ini", "theirs");
    WriteWholeFile(editor / "modes/MANIFEST.MF", "no mission file");
    RunHost(source_, [&] {
        ImportSamples();
        MakeTemplate(kArrival, "First", "MSGID/ARRIVAL/MOEWE//\nSHIP/MOEWE/DKLM7/HAMBURG//\n",
                     "modes\\arrival.ini");
        MakeTemplate(kArrival, "Second", "MSGID/ARRIVAL/X//\n", "");
        MakeTemplate(kReport, "Theirs", "MSGID/HUT REPORT/LARCH HUT//\n", "modes/gone.ini");
    });
    WritePackage("site.icp");
    RunHost(target_, [&] {
        ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/standard/schema", true);
        MakeTemplate(kReport, "Mine", "MSGID/HUT REPORT/MY HUT//\n", "mine.ini");
        const std::string before = OwnTemplates();
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_EQ(OwnTemplates(), "First|About it|2024061501ARRIVAL/arrival.ini\n"
                                  "MSGID/ARRIVAL/MOEWE//\nSHIP/MOEWE/DKLM7/HAMBURG//\n" +
                                      before);
        EXPECT_NE(before.find("MY HUT"), before.npos);
    });
    const fs::path theirs = target_.folder / "settings/editor";
    EXPECT_EQ(ReadFileContents(theirs / "2024061501ARRIVAL/arrival.ini"), "theirs");
    EXPECT_EQ(std::distance(fs::directory_iterator(theirs), {}), 1) << "of a mode that is gone nothing comes";
}

TEST_F(PackagesOfASite, DoNotGrowWhenTwoSitesExchangeThem) {
    const fs::path editor = source_.folder / "settings/editor";
    fs::create_directories(editor / "2019061501ARRIVAL/of a catalogue that is gone");
    fs::create_directories(editor / "2019061501 Backup");
    fs::create_directories(editor / "forms/2019061501HARBOR");
    WriteWholeFile(editor / "mine.ini", "mine");
    RunHost(source_, [&] {
        ImportSamples();
        MakeTemplate(kReport, "Mine", "MSGID/HUT REPORT/MY HUT//\n", "mine.ini");
    });
    WritePackage("site.icp");
    RunHost(target_, [] { UpdateSchemasIfNeeded(nullptr); });
    const fs::path mode = target_.folder / "settings/editor/urn_huts_mtf_RARUVUZO_1.0HUT REPORT";
    EXPECT_EQ(ReadFileContents(mode / "mine.ini"), "mine");
    EXPECT_THAT(ListFolder(mode), ElementsAre("2019061501 Backup", "forms", "mine.ini"));
    EXPECT_THAT(ListFolder(mode / "forms"), ElementsAre("2019061501HARBOR"));
}

TEST_F(PackagesOfASite, ReplaceNothingThatAUserHasBegunAlsoInAHostThatHasOpenedNothing) {
    RunHost(source_, [&] {
        ImportSamples();
        for (const MsgId& message : {kArrival, kReport}) MakeTemplate(message, "Theirs", "MSGID/X//\n", "");
        const CatalogueListHandle catalogues = GetAllZoroList();
        for (const auto& catalogue : *catalogues) catalogue->messages.back()->state = 3;
        SaveAllZoroList(catalogues.get());
    });
    WritePackage("site.icp");
    const auto import = [&] { ImportMissionFile(nullptr, (import_ / "site.icp").c_str(), true); };
    const auto templates = [] {
        std::string all;
        const TemplateListHandle list = GetMtfTemplateList('U', nullptr, 0);
        for (const MtfTemplateList* entry = list.get(); entry; entry = entry->next.get())
            if (entry->id.mtfId == kArrival.mtfId || entry->id.mtfId == kReport.mtfId)
                all += entry->name + "|";
        return all;
    };
    RunHost(target_, [&] {
        ImportSamples();
        WriteWholeFile(folder_ / "known", Messages());
        MtfTemplate content;
        content.SetMessage(kArrival);
        content.SetTree(ParseMsg(&kArrival, 0, 0, 0, AsRaw("MSGID/MINE//\n"), false, nullptr).get<1>().get());
        MessageIdList arrival;
        arrival.id = kArrival;
        SaveMtfTemplate(GetMtfTemplateList('U', &arrival, 0)->id, &content, "ARRIVAL");
        CreateBookEntry(kReport, "Begun", "");
    });
    RunHost(target_, [&] {
        import();
        EXPECT_EQ(templates(), "ARRIVAL|Begun|");
        EXPECT_EQ(Messages(), ReadFileContents(folder_ / "known"));
    });
    RunHost(target_, [&] {
        UpdateSchemas(nullptr);
        MtfTemplate content;
        content.SetMessage(kReport);
        content.SetFlags(7);
        MessageIdList report;
        report.id = kReport;
        DeleteMtfTemplate(GetMtfTemplateList('U', &report, 0)->id);
        SaveMtfTemplate(GetMtfTemplateList('U', &report, 0)->id, &content, "HUT REPORT");
        import();
        EXPECT_EQ(templates(), "ARRIVAL|HUT REPORT|");
        EXPECT_EQ(GetMtfTemplate(GetMtfTemplateList('U', &report, 0)->id)->GetFlags(), 7u);
    });
}

/// Ends the import at one of its reports: as a user who has had enough, or as a crash.
class EndingProgress : public MtfProgress {
public:
    EndingProgress(int reports, bool kills) : reports_(reports), kills_(kills) {}

    bool Report(int, const char*) override {
        if (reports_-- > 0) return true;
        if (kills_) std::raise(SIGKILL);
        return false;
    }

private:
    int reports_;
    const bool kills_;
};

TEST_F(PackagesOfASite, LeaveTheTemplatesOfTheSiteAloneWhereverTheirImportEnds) {
    WritePackage("site.icp");
    const fs::path package = import_ / "site.icp";
    fs::rename(package, folder_ / "site.icp");
    RunHost(target_, [&] {
        ImportSamples();
        for (const MsgId& message : {kArrival, kReport}) MakeTemplate(message, "Mine", "MSGID/X//\n", "");
        WriteWholeFile(folder_ / "own", OwnTemplates());
    });
    for (const bool kills : {false, true}) {
        for (int reports = 0; reports < 4; ++reports) {
            fs::copy_file(folder_ / "site.icp", package);
            Process host = Start(target_, [&] {
                setenv("TMPDIR", folder_.c_str(), 1);  // where a killed process leaves its files
                EndingProgress progress(reports, kills);
                UpdateSchemasIfNeeded(&progress);
            });
            const bool hasSurvived = host.Succeeds();
            EXPECT_TRUE(hasSurvived || kills);
            RunHost(target_, [&] {
                UpdateSchemas(nullptr);
                EXPECT_EQ(OwnTemplates(), ReadFileContents(folder_ / "own")) << reports << kills;
                UpdateSchemasIfNeeded(nullptr);
                EXPECT_EQ(OwnTemplates(), ReadFileContents(folder_ / "own")) << reports << kills;
            });
            EXPECT_THAT(ImportFolder(), ElementsAre("site.icp.done"));
        }
    }
}

TEST_F(PackagesOfASite, AreImportedOnceHoweverManyHostsStart) {
    WritePackage("b.icp");
    for (const char* name : {"a.icp", "c.icp"}) fs::copy_file(import_ / "b.icp", import_ / name);
    const fs::path counted = folder_ / "counted";
    fs::create_directory(counted);
    std::vector<Process> hosts;
    for (int i = 0; i < 4; ++i) {
        hosts.push_back(Start(target_, [&] {
            CountingProgress progress(counted);
            UpdateSchemasIfNeeded(&progress);
        }));
    }
    for (Process& host : hosts) EXPECT_TRUE(host.Succeeds());
    EXPECT_THAT(ImportFolder(), UnorderedElementsAre("a.icp.done", "b.icp.done", "c.icp.done"));
    std::map<std::string, int> imports;
    for (const fs::path& file : fs::directory_iterator(counted)) ++imports[ReadFileContents(file)];
    for (const auto& [catalogue, count] : imports) EXPECT_EQ(count, 3) << catalogue;
    EXPECT_FALSE(imports.empty());
}

/// Stops at the first report until the others have done something.
class PausingProgress : public MtfProgress {
public:
    PausingProgress(Signal& isImporting, Signal& mayGoOn) : isImporting_(isImporting), mayGoOn_(mayGoOn) {}

    bool Report(int, const char*) override {
        if (!std::exchange(hasPaused_, true)) {
            isImporting_.Give();
            mayGoOn_.Await();
        }
        return true;
    }

private:
    Signal &isImporting_, &mayGoOn_;
    bool hasPaused_ = false;
};

TEST_F(PackagesOfASite, CountInTheirOrderWhenOneArrivesWhileAnotherIsImported) {
    StandardCopy alps, huts;
    for (const char* const file : {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"})
        alps.Replace(file, "urn:huts:", "urn:alps:");
    const auto import = [&](const StandardCopy& standard) {
        RunHost(source_, [&] { ImportMissionFile(nullptr, standard.File().c_str(), true); });
    };
    import(alps);  // the first one of the package, at which its import pauses
    import(huts);
    WritePackage("first");
    huts.Replace("fields.xsd", "\"WET\"", "\"DAMP\"");
    huts.Replace("fields.xsd", ">WET<", ">DAMP<");
    import(huts);
    WritePackage("second", "urn:huts:mtf:RARUVUZO:1.0:HUT REPORTRARUVUZO 1.0");

    const struct {
        const char* second;
        bool anotherHostStarts;
    } cases[] = {{"b.icp", true}, {"b.icp", false}, {"a.icp", false}};
    for (const auto& test : cases) {
        fs::copy_file(import_ / "first", import_ / "a.icp");
        fs::copy_file(import_ / "second", import_ / "arrives");
        Signal isImporting, mayGoOn;
        Process host = Start(target_, [&] {
            PausingProgress progress(isImporting, mayGoOn);
            UpdateSchemasIfNeeded(&progress);
        });
        isImporting.Await();
        fs::rename(import_ / "arrives", import_ / test.second);
        if (test.anotherHostStarts) RunHost(target_, [] { UpdateSchemasIfNeeded(nullptr); });
        mayGoOn.Give();
        EXPECT_TRUE(host.Succeeds());
        RunHost(target_, [&] {
            UpdateSchemas(nullptr);
            EXPECT_STREQ(GetLegalFieldValues(FieldId{kReport, "0011/001"}).get<0>()->next->text, "DAMP")
                << test.second << test.anotherHostStarts;
        });
        EXPECT_FALSE(fs::exists(import_ / "a.icp") || fs::exists(import_ / "b.icp"));
    }
}

TEST_F(PackagesOfASite, AllWaitWhileSomebodyUpdatesTheStandardOfOne) {
    WritePackage("a.icp", "urn:huts:mtf:RARUVUZO:1.0:HUT REPORTRARUVUZO 1.0");
    WritePackage("b.icp", "2024061501:BERTH ORDERHARBOR");
    fs::create_directory(target_.folder / "settings/.locks");
    FileLock update(target_.folder / "settings/.locks/huts_1.0_RARUVUZO.lock");
    ASSERT_TRUE(update.TryLock(0, FileLock::Mode::Exclusive));
    RunHost(target_, [] { UpdateSchemasIfNeeded(nullptr); });
    EXPECT_THAT(ImportFolder(), UnorderedElementsAre("a.icp", "b.icp"));
}

TEST_F(PackagesOfASite, WaitWhenTheyAreDamagedHoldUpNoOtherAndLocksOfTheDeadGo) {
    WritePackage("c.icp");
    WriteWholeFile(import_ / "b.icp", "no package");
    WriteWholeFile(import_ / "notes.txt", "");
    fs::create_directory(import_ / "a.icp");
    for (const char* lock : {"b.icp.lock", "gone.icp.lock"}) WriteWholeFile(import_ / lock, "");
    RunHost(target_, [] {
        EXPECT_TRUE(IsAutoImportInProgress());
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_FALSE(IsAutoImportInProgress());
    });
    EXPECT_THAT(ImportFolder(), UnorderedElementsAre("a.icp", "b.icp", "c.icp.done", "notes.txt"));
}

TEST_F(PackagesOfASite, ThatAreRefusedChangeNothing) {
    WritePackage("site.icp");
    const fs::path content = folder_ / "content";
    fs::create_directory(content);
    const std::string packed = (import_ / "site.icp").string(), in = content.string();
    ASSERT_EQ(std::system(("tar -xzf " + packed + " -C " + in + " && rm " + packed).c_str()), 0);
    fs::create_directory(content / "mission_files/worse");
    WriteWholeFile(content / "mission_files/worse/ZOLTDEF.ID", "1\n2\n3\n4\n5\n");
    ASSERT_EQ(std::system(("tar -czf " + packed + " -C " + in + " .").c_str()), 0);
    RunHost(target_, [&] {
        ImportSamples();
        const std::string before = Messages();
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_EQ(Messages(), before);
    });
    EXPECT_THAT(ImportFolder(), ElementsAre("site.icp"));
}

TEST_F(PackagesOfASite, WaitForAnAccountThatMayRenameThem) {
    WritePackage("site.icp");
    for (const fs::perms rights : {fs::owner_read | fs::owner_exe, fs::no_perms}) {
        fs::permissions(import_, rights);
        RunHost(target_, [&] {
            ObeyRightsOfFiles();
            UpdateSchemasIfNeeded(nullptr);
            EXPECT_FALSE(IsAutoImportInProgress());
            EXPECT_TRUE(GetAllZoroList()->empty());
        });
    }
    fs::permissions(import_, fs::owner_all);
    EXPECT_THAT(ImportFolder(), ElementsAre("site.icp"));
}

}  // namespace
