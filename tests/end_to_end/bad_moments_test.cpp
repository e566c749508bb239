#include "end_to_end/host_folder.h"

#include <cstdlib>
#include <functional>
#include <set>
#include <string>
#include <thread>

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <dunex/engine.h>

#include "end_to_end/message_trips.h"
#include "refused_rights.h"
#include "runtime/files.h"
#include "zireru4/standard_copy.h"

// What happens around a host: it has no more files to open, folders go, pipes lie where files should.

namespace {

using namespace Dunex::Engine;

/// While it lives, the process can open no file.
class TooManyOpenFiles {
public:
    TooManyOpenFiles() {
        getrlimit(RLIMIT_NOFILE, &before_);
        const rlimit none{0, before_.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
    }
    TooManyOpenFiles(const TooManyOpenFiles&) = delete;
    TooManyOpenFiles& operator=(const TooManyOpenFiles&) = delete;
    ~TooManyOpenFiles() { setrlimit(RLIMIT_NOFILE, &before_); }

private:
    rlimit before_;
};

std::string IdOf(const std::string& text) {
    SchemaReference standard;
    const MessageIdListHandle found = IdentifyMsg(AsRaw(text), &standard);
    return found ? found->id.mtfId : "unknown";
}

class BadMoments : public HostFolder {
protected:
    BadMoments() {
        RunHost([] {
            ImportSampleStandard();
            ImportSampleCatalogue();
        });
    }

    const std::string legacy_ = ReadFileContents(DUNEX_SOURCE_DIR "/examples/catalogue/messages/arrival.txt");
    const std::string standard_ =
        ReadFileContents(DUNEX_SOURCE_DIR "/examples/standard/messages/hut-report.txt");
};

TEST_F(BadMoments, NothingIsRememberedOfTooManyOpenFiles) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer opens pipes to look at objects";
#endif
    const std::function<void()> moments[] = {
        [] {},
        [&] { IdOf(legacy_); },
        [&] { IdOf(standard_); },
        [] { GetAllZoroList(); },
        [] { UpdateSchemas(nullptr); },
    };
    for (const auto& moment : moments) {
        RunHost([&] {
            EXPECT_THROW(GetMsgDef(MsgId{"1", "", "X"}), Exception);  // the settings are read
            const auto fail = [&] {
                const TooManyOpenFiles now;
                try {
                    moment();
                } catch (const std::exception&) {  // as long as it passes
                }
            };
            fail();
            UpdateSchemas(nullptr);
            EXPECT_EQ(IdOf(legacy_), "ARRIVAL");
            EXPECT_EQ(IdOf(standard_), "HUT REPORT");
            WriteWholeFile(folder_ / "settings/zoro/note", "");  // so that it is looked at again
            fail();
            EXPECT_EQ(IdOf(legacy_), "ARRIVAL");
            EXPECT_EQ(IdOf(standard_), "HUT REPORT");
        });
    }
    RunHost([] {
        EXPECT_THROW(GetMsgDef(MsgId{"1", "", "X"}), Exception);
        const TooManyOpenFiles now;
        try {
            UpdateSchemasIfNeeded(nullptr);
            ADD_FAILURE();
        } catch (const Exception& failure) {
            EXPECT_EQ(failure.code, 40002);
        }
    });
}

/// The files for whose content this process has waited.
std::set<ino_t>& FilesOnDisk() {
    static auto& files = *new std::set<ino_t>;
    return files;
}

using PowerCut = HostFolder;

TEST_F(PowerCut, LeavesAllThatImportsKeep) {
    RunHost([&] {
        ImportSampleStandard();
        ImportSampleCatalogue();
        for (const std::string root : {"settings/zoro", "settings/schemas"}) {
            for (const auto& entry : boost::filesystem::recursive_directory_iterator(folder_ / root)) {
                struct stat file {};
                ASSERT_EQ(stat(entry.path().c_str(), &file), 0);
                const bool mayBeLost = !S_ISREG(file.st_mode) || file.st_size == 0 ||
                                       entry.path().extension() == ".fmt";  // templates without content
                EXPECT_TRUE(mayBeLost || FilesOnDisk().contains(file.st_ino)) << entry.path();
            }
        }
    });
}

TEST_F(BadMoments, ADayOfWorkNeedsNoChangeOfRights) {
    RunHost([&] {
        if (!RefuseRights()) GTEST_SKIP() << "this account may not refuse it";
        ImportSampleStandard();
        ImportSampleCatalogue();
        bool proceed = true;
        ExportConfigurationPackage("site.icp", folder_.string(), {}, nullptr, proceed);
        EXPECT_TRUE(proceed);
        EXPECT_EQ(ImportMissionFile(nullptr, (folder_ / "site.icp").c_str(), true).get<0>()->size(), 2u);
    });
}

TEST_F(BadMoments, PipesAreNoFiles) {
    const StandardCopy schemas;
    const boost::filesystem::path waiting = folder_ / "settings/data/import/x.icp",
                                  sets = schemas.Schemas() / "sets.xsd", mission = folder_ / "ZOLTDEF.ID";
    boost::filesystem::create_directories(waiting.parent_path());
    boost::filesystem::remove(sets);
    for (const auto& pipe : {waiting, sets, mission}) ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    RunHost([&] {
        alarm(60);
        UpdateSchemasIfNeeded(nullptr);
        for (const std::string& file : {schemas.File(), mission.string(), waiting.string()})
            EXPECT_THROW(ImportMissionFile(nullptr, file.c_str(), true), std::exception) << file;
    });
}

TEST_F(BadMoments, AHostWorksOnWhenItsCurrentFolderIsGone) {
    RunHost([&] {
        setenv("XDG_DATA_HOME", folder_.c_str(), 1);
        boost::filesystem::create_directory("gone");
        boost::filesystem::current_path("gone");
        boost::filesystem::remove(folder_ / "gone");
        ImportSampleStandard();
        ImportSampleCatalogue();
        EXPECT_EQ(IdOf(legacy_), "ARRIVAL");
        EXPECT_EQ(IdOf(standard_), "HUT REPORT");
        bool proceed = true;
        ExportConfigurationPackage("site.icp", folder_.string(), {}, nullptr, proceed);
        ImportMissionFile(nullptr, (folder_ / "site.icp").c_str(), true);
    });
}

/// A link to itself stands for a network drive: to look at what lies there fails, which says nothing about
/// it.
TEST_F(BadMoments, AHostWorksOnWhileANetworkDriveDoesNotAnswer) {
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        const auto judge = [&] { return IdOf(legacy_) + ", " + IdOf(standard_); };
        EXPECT_EQ(judge(), "ARRIVAL, HUT REPORT");
        const boost::filesystem::path site = folder_ / "settings";
        rename(site, site.string() + ".away");
        create_symlink(site, site);
        EXPECT_EQ(judge(), "ARRIVAL, HUT REPORT");
        EXPECT_EQ(GetAllZoroList()->size(), 2u);
        remove(site);
        rename(site.string() + ".away", site);
        EXPECT_EQ(judge(), "ARRIVAL, HUT REPORT");
    });
}

TEST_F(BadMoments, ADaemonThatClosesAllItHasKeepsWhatItOpensThen) {
    const auto serve = [&] {
        closefrom(3);
        int pipes[50][2];  // they get the numbers of what the engine had open
        for (auto& ends : pipes) {
            ASSERT_EQ(pipe2(ends, O_NONBLOCK), 0);
            ASSERT_EQ(write(ends[1], "x", 1), 1);
        }
        EXPECT_EQ(IdOf(standard_), "HUT REPORT");
        ImportSampleStandard();
        ImportSampleCatalogue();
        EXPECT_EQ(IdOf(standard_), "HUT REPORT");
        for (const auto& ends : pipes) {
            char content;
            EXPECT_EQ(read(ends[0], &content, 1), 1);
        }
    };
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        for (int i = 0; i < 100; ++i) IdOf(standard_);  // the engine watches its folders by now
        RunHost(serve);
        serve();
    });
}

/// Into a store, a template or the settings, whatever has got the number of a stream; nor does it read from
/// them.
TEST_F(BadMoments, WhatAServiceWithoutStandardStreamsPrintsGoesIntoNoFile) {
    const boost::filesystem::path package = folder_ / "site.icp";
    RunHost([&] {
        for (const int stream : {0, 1, 2}) close(stream);
        UpdateSchemasIfNeeded(nullptr);
        for (const int stream : {0, 1, 2}) close(stream);  // as daemons do, also between two calls
        std::jthread service([](const std::stop_token& end) {
            char read;
            for (int printed = 0; !end.stop_requested();) {
                for (const int stream : {1, 2}) printed += write(stream, "Served.\n", 8) > 0;
                EXPECT_EQ(::read(0, &read, 1) + printed, -1);
            }
        });
        ImportSampleStandard();
        ImportSampleCatalogue();
        const CatalogueListHandle all = GetAllZoroList();
        for (const auto& catalogue : *all) catalogue->description = "Ours";
        SaveAllZoroList(all.get());
        bool proceed = true;
        ExportConfigurationPackage("site.icp", folder_.string(), {}, nullptr, proceed);
        EXPECT_TRUE(proceed);
    });
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        const CatalogueListHandle all = GetAllZoroList();
        EXPECT_EQ(all->size(), 2u);
        for (const auto& catalogue : *all) EXPECT_EQ(catalogue->description, "Ours");
        ImportMissionFile(nullptr, package.c_str(), true);
    });
}

}  // namespace

/// The engine calls this one, too.
extern "C" __attribute__((visibility("default"))) int fsync(int file) {
    struct stat status {};
    if (fstat(file, &status) == 0) FilesOnDisk().insert(status.st_ino);
    return fdatasync(file);
}
