#include "legacy/catalogue/files/import.h"

#include <csignal>
#include <fstream>
#include <random>
#include <thread>

#include <boost/filesystem/directory.hpp>
#include <gmock/gmock.h>

#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/files/import_lock.h"
#include "legacy/catalogue/files/removal.h"
#include "legacy/catalogue/files/root_fixture.h"
#include "legacy/catalogue/mission/mission_reader.h"
#include "own_mounts.h"
#include "process.h"
#include "runtime/files.h"

namespace Legacy {
namespace {

namespace fs = boost::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;

using ImportTest = RootFixture;

TEST_F(ImportTest, MakesACatalogueWithItsMissionFileAndNothingElse) {
    EXPECT_EQ(Ask(), "");
    WriteWholeFile(folder_.GetPath() / "short.id", "1.2\nshort\n");
    for (const char* const file : {"short.id", "missing.id"}) {
        EXPECT_EQ(ImportMissionFile({.file = folder_.GetPath() / file}), Status::kNoDefinition);
    }
    std::string told;
    EXPECT_EQ(ImportMissionFile({.file = folder_.GetPath() / "old" / "ZOLTDEF.ID",
                                 .tellName = [&](const std::string& name) { told = name; }}),
              0);
    EXPECT_EQ(told, "old");
    EXPECT_EQ(Ask(), "old");
    EXPECT_THAT(ListFolder(root_), ElementsAre(id_, "zoro.lock"));
    EXPECT_THAT(ListFolder(Folder()),
                ElementsAre("backup", "catalogue.store", "lmcver.txt", "settings.store", "shared"));
    EXPECT_EQ(ReadFileContents(Folder() / "lmcver.txt"), "17 1");
    for (const std::string& name : ListFolder(folder_.GetPath() / "old")) {
        EXPECT_EQ(ReadFileContents(Folder() / "backup" / name),
                  ReadFileContents(folder_.GetPath() / "old" / name));
    }
}

TEST_F(ImportTest, ReplacesACatalogueThatAContainerHasFromItsImage) {
    EXPECT_EQ(Import("old"), 0);
    const auto begin = [&] { ASSERT_TRUE(TakeFromImage(root_, folder_.GetPath() / "layers")); };
    if (!Process(begin).Succeeds()) GTEST_SKIP() << "cannot mount here";
    Process container([&] {
        begin();
        EXPECT_EQ(Import("new"), 0);
        EXPECT_EQ(Ask(), "new");
        EXPECT_EQ(Mission::ReadMissionFile(Folder() / "backup").name, "new");
        EXPECT_EQ(RemoveCatalogue(id_), 0);
        EXPECT_EQ(Ask(), "");
    });
    EXPECT_TRUE(container.Succeeds());
}

/// Its folder cannot be moved away in one step.
TEST_F(ImportTest, WhoIsKilledWhileAContainerRemovesACatalogueLeavesNoHalfOne) {
    for (const bool importsNext : {false, true}) {
        EXPECT_EQ(Import("old"), 0);
        fs::create_directories(root_ / ".import" / "emptied" / id_);
        fs::remove(Folder() / "backup" / "SETDEF.FIL");
        WriteWholeFile(Folder() / "shared" / "own.fmt", "a template of the user's own");
        if (importsNext) {
            EXPECT_EQ(Import("new"), 0);
            EXPECT_EQ(Ask(), "new");
            EXPECT_FALSE(fs::exists(Folder() / "shared" / "own.fmt"));
        } else {
            RemoveLeftovers();
        }
        EXPECT_EQ(fs::exists(Folder()), importsNext);
        EXPECT_FALSE(fs::exists(root_ / ".import"));
    }
}

TEST_F(ImportTest, ACatalogueThatCannotBeRemovedStaysWhole) {
    EXPECT_EQ(Import("old"), 0);
    const auto countFiles = [&] {
        return std::distance(fs::recursive_directory_iterator(Folder()), fs::recursive_directory_iterator());
    };
    for (char name = 'a'; name <= 'z'; ++name) {  // whichever the system lists first
        fs::create_directory(Folder() / std::string(1, name));
        WriteWholeFile(Folder() / std::string(1, name) / "template", "text");
    }
    const auto before = countFiles();
    fs::permissions(Folder(), fs::owner_read | fs::owner_exe);
    EXPECT_TRUE(Process([&] {
                    ObeyRightsOfFiles();
                    EXPECT_NE(RemoveCatalogue(id_), 0);
                }).Succeeds());
    fs::permissions(Folder(), fs::owner_all);
    EXPECT_EQ(countFiles(), before);
}

TEST_F(ImportTest, MakesCataloguesThatAreListedWhateverTheLengthOfTheirId) {
    for (const std::string id : {"20240615", "7"}) {
        Mission::File file = Variant("short");
        file.id = id;
        Mission::WriteMissionFile(file, folder_.GetPath() / "short");
        EXPECT_EQ(Import("short"), 0);
        ASSERT_FALSE(ListCatalogues().empty()) << id;
        EXPECT_EQ(ListCatalogues().back().id, id);
    }
}

TEST_F(ImportTest, ReplacesOnlyWhatMayBeReplaced) {
    const struct {
        CatalogueState present;
        bool available;
        int status;
    } cases[] = {
        {CatalogueState::Waiting, false, 0},  {CatalogueState::Available, false, Status::kCatalogueExists},
        {CatalogueState::Available, true, 0}, {CatalogueState::SetAside, false, Status::kCatalogueExists},
        {CatalogueState::SetAside, true, 0},  {CatalogueState::Deleted, true, kAwaitsRemoval},
    };
    for (const auto& c : cases) {
        if (c.present != CatalogueState::Deleted) {
            ASSERT_EQ(Import("old"), 0);
        }
        WriteCatalogueState(Folder(), c.present);
        EXPECT_EQ(Import("new", c.available), c.status);
        EXPECT_EQ(Ask(), c.status == 0 ? "new" : c.present == CatalogueState::Deleted ? "new" : "old");
        if (c.status == 0) {
            EXPECT_EQ(ReadFileContents(Folder() / "lmcver.txt"), c.available ? "17 1" : "17 0");
        }
    }
}

TEST_F(ImportTest, ReplacesACatalogueWhoseFolderLacksTheCentury) {
    ASSERT_EQ(Import("old"), 0);
    const Path folder = root_ / id_.substr(2);
    fs::rename(Folder(), folder);
    EXPECT_EQ(Import("new", false), Status::kCatalogueExists);
    EXPECT_EQ(Ask(), "old");
    const Path help = folder_.GetPath() / (id_ + ".hlp");
    Dunex::SetConfigString(Dunex::GetConfiguration(), Dunex::ConfigKeys::kDocPath,
                           folder_.GetPath().string());
    WriteWholeFile(help, "about the old one");
    EXPECT_EQ(Import("new"), 0);
    EXPECT_EQ(Ask(), "new");
    EXPECT_FALSE(fs::exists(help));
    WriteWholeFile(folder / "catalogue.store", "of another engine");
    EXPECT_EQ(Import("old"), 0);
    EXPECT_EQ(Ask(), "old");
    WriteWholeFile(folder / "catalogue.store", "of another engine");
    WriteWholeFile(folder / "backup/MSGDEF.FIL", "");
    EXPECT_EQ(Import("new"), 0);
    EXPECT_EQ(Ask(), "new");
    EXPECT_THAT(ListFolder(root_), ElementsAre(id_.substr(2), "zoro.lock"));
}

TEST_F(ImportTest, OfASmallCatalogueNeedsNoCompositeFieldsNorCodes) {
    Mission::File small = Variant("small");
    small.codes.clear();
    small.formats.clear();
    small.encodings.clear();
    for (Mission::Field& field : small.fields) {
        field.codes.clear();
        if (field.kind == 'C') field.kind = 'E';
    }
    Mission::WriteMissionFile(small, folder_.GetPath() / "small");
    EXPECT_EQ(Import("small"), 0);
    EXPECT_EQ(Ask(), "small");
}

TEST_F(ImportTest, ThatFailsChangesNothing) {
    ASSERT_EQ(Import("old"), 0);
    const Path mission = folder_.GetPath() / "broken";
    const auto import = [&] { return ImportMissionFile({.file = mission / "ZOLTDEF.ID"}); };

    Mission::File broken = Variant("broken");
    broken.fields.front().className = "NOWHERE";
    Mission::WriteMissionFile(broken, mission);
    EXPECT_EQ(import(), -1);

    for (const std::string& id : {std::string(), std::string(".."), std::string("../../out"),
                                  std::string(".import"), id_ + "AB", std::string("HARBOR2024")}) {
        Mission::File named = Variant("broken");
        named.id = id;
        Mission::WriteMissionFile(named, mission);
        EXPECT_EQ(import(), -1) << id;
    }

    Mission::WriteMissionFile(Variant("broken"), mission);
    fs::remove(mission / "SETDEF.FIL");
    EXPECT_EQ(import(), -1);

    for (const char* const name : {"MSGDEF.FIL", "CLSDEF.FIL", "FLDDEF.FIL", "SETDEF.FIL", "FFIRNDEF.FIL"}) {
        Mission::WriteMissionFile(Variant("broken"), mission);
        WriteWholeFile(mission / name, "");  // a copy that was broken off
        EXPECT_EQ(import(), -1);
        EXPECT_THAT(log_.Messages().back(), HasSubstr(std::string(name) + " has no records"));
    }

    const auto refuse = [](const Catalogue&) { throw std::runtime_error("refused"); };
    EXPECT_EQ(ImportMissionFile({.file = folder_.GetPath() / "new" / "ZOLTDEF.ID", .use = refuse}), -1);
    EXPECT_THAT(log_.Messages().back(), HasSubstr("refused"));

    EXPECT_EQ(Ask(), "old");
    EXPECT_THAT(ListFolder(root_), ElementsAre(id_, "zoro.lock"));
    EXPECT_THAT(ListFolder(folder_.GetPath()), ElementsAre("broken", "new", "old", "root"));
}

TEST_F(ImportTest, RemovesTheHelpPagesOfTheOldCatalogueAndLeavesOtherFolders) {
    ASSERT_EQ(Import("old"), 0);
    for (const char* const file : {"HARBOR/msg/TIDES.html", "HARBOR/fld/A.html", "templates/ack.fmt"}) {
        fs::create_directories((Folder() / file).parent_path());
        WriteWholeFile(Folder() / file, "");
    }
    WriteWholeFile(Folder() / "spHtml.tmp", "");
    ASSERT_EQ(Import("new"), 0);
    EXPECT_THAT(ListFolder(Folder()), ElementsAre("backup", "catalogue.store", "lmcver.txt", "settings.store",
                                                  "shared", "templates"));
}

TEST_F(ImportTest, OfAnOldFormLeavesTheReadingToTheProgramOfTheSite) {
    const Path mission = folder_.GetPath() / "site";
    fs::create_directories(mission);
    WriteWholeFile(mission / "ZOLTDEF.ID", "1.0\r\nold form\r\n" + id_ + "\r\nas it was\r\n");
    WriteWholeFile(mission / "msgdef.fil", "old\r\r\nrecords\r\r.\n\n");
    const auto import = [&](bool available) {
        return ImportMissionFile({.file = mission / "ZOLTDEF.ID", .available = available});
    };
    const auto setHome = [](const Path& home) {
        Dunex::SetConfigString(Dunex::GetConfiguration(), Dunex::ConfigKeys::kZoltHome, home.string());
    };
    setHome("");
    EXPECT_EQ(import(true), -1);
    EXPECT_THAT(log_.Messages().back(), HasSubstr("the setting Shared/ZOLTHome says where it lies"));
    const Path home = folder_.GetPath() / "home";
    setHome(home);
    EXPECT_EQ(import(true), -1);
    EXPECT_THAT(log_.Messages().back(), AllOf(HasSubstr("failed to execute the command " + home.string()),
                                              HasSubstr(" -v , error 2")));

    fs::create_directories(home / "bin");
    const auto writeLoader = [&](const std::string& script) {
        WriteWholeFile(home / "bin" / "ZoltLoad", "#!/bin/sh\n" + script);
        fs::permissions(home / "bin" / "ZoltLoad", fs::owner_all);
    };
    writeLoader("exit 3\n");
    EXPECT_EQ(import(true), -1);
    EXPECT_THAT(log_.Messages().back(), HasSubstr("error 3 : loading failed"));
    EXPECT_THAT(ListFolder(root_), ElementsAre("zoro.lock"));

    writeLoader("echo \"$@\" > '" + folder_.GetPath().string() +
                "/arguments'\nprintf 'old\\nrecords\\n.\\n\\n' | cmp - \"$2/MSGDEF.FIL\"" + " && cp -r '" +
                (folder_.GetPath() / "old").string() + "' \"$4/backup\"\n");
    EXPECT_TRUE(Process([&] {
                    std::signal(SIGCHLD, SIG_IGN);  // as servers do
                    EXPECT_EQ(import(false), 0);
                }).Succeeds());
    EXPECT_EQ(import(false), 0);
    EXPECT_EQ(Ask(), "old");
    EXPECT_THAT(ListFolder(Folder()),
                ElementsAre("backup", "catalogue.store", "lmcver.txt", "settings.store", "shared"));
    EXPECT_EQ(ReadFileContents(Folder() / "lmcver.txt"), "17 0");
    EXPECT_THAT(ReadFileContents(folder_.GetPath() / "arguments"), HasSubstr(id_ + " -v -u\n"));
}

TEST_F(ImportTest, OthersAskWithoutPauseWhileCataloguesAreReplaced) {
    ASSERT_EQ(Import("old"), 0);
    Process importing([&] {
        for (int i = 0; i < 30; ++i) ASSERT_EQ(Import(i % 2 ? "old" : "new"), 0);
    });
    std::vector<Process> readers;
    for (int i = 0; i < 3; ++i) {
        readers.emplace_back([&] {
            std::set<std::string> answers;
            for (int question = 0; question < 2000 || answers.size() < 2; ++question) answers.insert(Ask());
            EXPECT_THAT(answers, ElementsAre("new", "old"));
        });
    }
    for (Process& reader : readers) EXPECT_TRUE(reader.Succeeds());
    EXPECT_TRUE(importing.Succeeds());
}

TEST_F(ImportTest, ThatIsKilledLeavesTheOldCatalogueOrTheNewOne) {
    ASSERT_EQ(Import("old"), 0);
    std::minstd_rand random(1);
    double patience = 20'000;  // in microseconds; finds out how long an import takes on this machine
    std::set<std::string> found;
    for (int i = 0; i < 100; ++i) {
        const std::string before = Ask(), other = before == "old" ? "new" : "old";
        {
            Process importing([&] { Import(other); });
            std::uniform_real_distribution<> moment(0, patience);
            std::this_thread::sleep_for(std::chrono::microseconds(static_cast<int>(moment(random))));
        }
        const std::string after = Ask();
        ASSERT_TRUE(after == before || after == other) << after;
        found.insert(after == before ? "before" : "after");
        patience *= after == before ? 1.2 : 0.8;

        switch (i % 3) {
        case 0:
            ASSERT_EQ(Import(before), 0);
            break;
        case 1:
            EXPECT_EQ(RemoveCatalogue("1234567890"), 0);
            break;  // ends what was left, too
        default:
            RemoveLeftovers();
            EXPECT_FALSE(boost::filesystem::exists(Folder() / "settings.store.new"));
        }
        const std::string now = Ask();
        EXPECT_THAT(ListFolder(root_), ElementsAre(id_, "zoro.lock"));
        EXPECT_EQ(Mission::ReadMissionFile(Folder() / "backup").name, now);
        EXPECT_EQ(ReadFileContents(Folder() / "lmcver.txt"), "17 1");
    }
    EXPECT_THAT(found, ElementsAre("after", "before"));
}

TEST_F(ImportTest, RemovalTakesAllThatBelongsToACatalogue) {
    ASSERT_EQ(Import("old"), 0);
    EXPECT_EQ(RemoveCatalogue("../root"), -1);
    EXPECT_EQ(RemoveCatalogue(id_ + "5"), -1);
    EXPECT_EQ(Ask(), "old");

    Mission::File dated = Variant("dated");  // by the name of its folder it could be 2020240615, too
    dated.id = "20240615";
    Mission::WriteMissionFile(dated, folder_.GetPath() / "dated");
    ASSERT_EQ(Import("dated"), 0);
    EXPECT_EQ(RemoveCatalogue("2020240615"), 0);
    WriteWholeFile(root_ / "20240615/catalogue.store", "of another engine");
    EXPECT_EQ(RemoveCatalogue("2020240615"), 0);
    EXPECT_THAT(ListFolder(root_), ElementsAre("20240615", id_, "zoro.lock"));
    EXPECT_EQ(RemoveCatalogue("20240615"), 0);
    EXPECT_EQ(RemoveCatalogue(id_), 0);
    EXPECT_EQ(Ask(), "");
    EXPECT_EQ(RemoveCatalogue(id_), 0);
    EXPECT_THAT(ListFolder(root_), ElementsAre("zoro.lock"));

    ASSERT_EQ(Import("old"), 0);
    WriteCatalogueState(Folder(), CatalogueState::SetAside);
    EXPECT_TRUE(RemoveDeletedCatalogues());
    EXPECT_EQ(Ask(), "old");
    WriteCatalogueState(Folder(), CatalogueState::Deleted);
    EXPECT_TRUE(RemoveDeletedCatalogues());
    EXPECT_EQ(Ask(), "");
}

}  // namespace
}  // namespace Legacy
