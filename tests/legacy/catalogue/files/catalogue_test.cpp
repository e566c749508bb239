#include "legacy/catalogue/files/catalogue.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include "legacy/catalogue/files/root_fixture.h"
#include "process.h"
#include "runtime/files.h"

namespace Legacy {
namespace {

namespace fs = boost::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class OpenCatalogueTest : public RootFixture {
protected:
    OpenCatalogueTest() { EXPECT_EQ(Import("old"), 0); }

    int SetAsideFirstMessage() const {
        return ChangeSettings("Test", id_, [](const Catalogue& catalogue, Model::Settings& settings) {
            const Model::Message& message = *catalogue.Root().messages.all.front();
            settings.messages.Add(message.id, message.className).settings.state = 2;
            return 0;
        });
    }

    /// The state of the first message, as a new process or one that refreshes sees it.
    int FirstState() const {
        OpenCatalogues::Instance().Refresh();
        int state = -1;
        WithCatalogue("Test", id_, [&](const Catalogue& catalogue) {
            state = catalogue.SettingsOf(*catalogue.Root().messages.all.front()).state;
            return 0;
        });
        return state;
    }

    static void Damage(const Path& file) {
        std::string content = ReadFileContents(file);
        content[content.size() / 2] = static_cast<char>(content[content.size() / 2] ^ 1);
        WriteWholeFile(file, content);
    }
};

struct NumberOfMessages {
    explicit NumberOfMessages(const Catalogue&, const Model::Message&) { ++made; }
    static inline int made = 0;
};

TEST_F(OpenCatalogueTest, SaysWhyItCannotBeOpened) {
    const auto ask = [](std::string_view id) {
        return WithCatalogue("Test", id, [](const Catalogue&) { return 7; });
    };
    EXPECT_EQ(ask(id_), 7);
    EXPECT_EQ(ask("1234567890"), 20);
    EXPECT_EQ(ask(".."), 20);
    fs::create_directory(root_ / "1234567890");
    fs::copy_file(Folder() / "catalogue.store", root_ / "1234567890" / "catalogue.store");
    EXPECT_EQ(ask("1234567890"), 19);

    fs::create_directory(root_ / "1111111111");
    const std::size_t lines = log_.Messages().size();
    EXPECT_EQ(ask("1111111111"), 10);
    const std::size_t linesOnce = log_.Messages().size();
    EXPECT_GT(linesOnce, lines);
    EXPECT_EQ(ask("1111111111"), 10);
    EXPECT_EQ(log_.Messages().size(), linesOnce);

    fs::rename(Folder(), root_ / id_.substr(2));
    OpenCatalogues::Instance().CloseAll();
    EXPECT_EQ(ask(id_), 7);
    ASSERT_EQ(ListCatalogues().size(), 1u);
    EXPECT_EQ(ListCatalogues().front().id, id_);
    EXPECT_EQ(WithCatalogue("Test", id_, [](const Catalogue&) -> int { throw std::runtime_error("broken"); }),
              -1);
    EXPECT_THAT(log_.Messages().back(), HasSubstr("Test(): broken"));
}

TEST_F(OpenCatalogueTest, ARootFolderThatCannotBeReadIsOnlyForQuestionsAnEmptyOne) {
    const Path file = folder_.GetPath() / "file";
    WriteWholeFile(file, "");
    SetRootFolder(file);
    EXPECT_THROW(ListCatalogues(), ZOLT::IOException);
    EXPECT_TRUE(ListReadableCatalogues().empty());
    EXPECT_THAT(log_.Messages().back(), testing::HasSubstr("Cannot look for catalogues: Cannot read folder"));

    const std::size_t lines = log_.Messages().size();
    const Path folder = folder_.GetPath() / "folder";
    fs::create_directory(folder);
    SetRootFolder(folder);
    EXPECT_TRUE(ListCatalogues().empty());
    fs::remove(folder);
    fs::create_symlink(folder, folder);  // as a network drive that is away
    EXPECT_TRUE(ListCatalogues().empty());
    EXPECT_EQ(log_.Messages().size(), lines);
}

TEST_F(OpenCatalogueTest, WhatHostsChangeShowsAtOnceInOtherProcessesAndLeavesTheDefinitionsAlone) {
    EXPECT_EQ(FirstState(), 1);
    const auto derive = [&] {
        return WithCatalogue("Test", id_, [](const Catalogue& catalogue) {
            catalogue.Get<NumberOfMessages>(*catalogue.Root().messages.all.front());
            return 0;
        });
    };
    derive();
    EXPECT_TRUE(Process([&] { EXPECT_EQ(SetAsideFirstMessage(), 0); }).Succeeds());
    EXPECT_EQ(FirstState(), 2);
    derive();
    EXPECT_EQ(NumberOfMessages::made, 1);

    EXPECT_EQ(ChangeSettings("Test", id_,
                             [](const Catalogue&, Model::Settings& settings) {
                                 settings.messages.Clear();
                                 return 5;
                             }),
              5);
    EXPECT_EQ(FirstState(), 2);

    EXPECT_TRUE(Process([&] { EXPECT_EQ(Import("new"), 0); }).Succeeds());
    EXPECT_EQ(FirstState(), 1);
    derive();
    EXPECT_EQ(NumberOfMessages::made, 2);
}

TEST_F(OpenCatalogueTest, DefinitionsThatCannotBeReadAreImportedAgainAndSettingsBeginAnew) {
    ASSERT_EQ(SetAsideFirstMessage(), 0);
    WriteCatalogueState(Folder(), CatalogueState::SetAside);
    Damage(Folder() / "catalogue.store");
    EXPECT_EQ(FirstState(), 2);
    EXPECT_EQ(Ask(), "old");
    EXPECT_THAT(ListFolder(Folder()),
                ElementsAre("backup", "catalogue.store", "lmcver.txt", "settings.store", "shared"));
    EXPECT_EQ(ReadFileContents(Folder() / "lmcver.txt"), "17 2");

    Damage(Folder() / "settings.store");
    EXPECT_EQ(FirstState(), 1);
    ASSERT_EQ(SetAsideFirstMessage(), 0);
    EXPECT_EQ(FirstState(), 2);
    fs::remove(Folder() / "settings.store");
    EXPECT_EQ(FirstState(), 1);
    EXPECT_TRUE(fs::exists(Folder() / "settings.store"));
}

TEST_F(OpenCatalogueTest, SettingsThatCannotBeReadStay) {
    const Path settings = Folder() / "settings.store";
    fs::permissions(settings, fs::owner_read | fs::owner_write | fs::group_read | fs::group_write);
    const mode_t mask = umask(077);
    EXPECT_EQ(SetAsideFirstMessage(), 0);
    umask(mask);
    EXPECT_EQ(fs::status(settings).permissions(),
              fs::owner_read | fs::owner_write | fs::group_read | fs::group_write);

    fs::permissions(settings, fs::no_perms);
    EXPECT_TRUE(Process([&] {
                    ObeyRightsOfFiles();
                    OpenCatalogues::Instance().CloseAll();
                    for (int i = 0; i < 3; ++i) EXPECT_EQ(FirstState(), 1);
                    EXPECT_EQ(SetAsideFirstMessage(), -1);
                    fs::rename(root_, root_.string() + ".away");
                    fs::create_symlink(root_, root_);  // as a network drive that does not answer
                    EXPECT_EQ(FirstState(), 1);
                    fs::remove(root_);
                    fs::rename(root_.string() + ".away", root_);
                }).Succeeds());
    EXPECT_THAT(log_.Messages(), Contains(HasSubstr("Cannot read the store")).Times(1));
    fs::permissions(settings, fs::owner_read);
    EXPECT_EQ(FirstState(), 2);
}

/// A link to itself stands for a network drive that does not answer.
TEST_F(OpenCatalogueTest, WhoCannotLookAtACatalogueReadsOnAndReplacesNothing) {
    for (const std::string hidden : {"settings.store", "catalogue.store"}) {
        SCOPED_TRACE(hidden);
        EXPECT_EQ(Import("old"), 0);
        EXPECT_EQ(FirstState(), 1);
        EXPECT_TRUE(Process([&] {
                        if (hidden == "catalogue.store") {
                            EXPECT_EQ(Import("new"), 0);
                        }
                        EXPECT_EQ(SetAsideFirstMessage(), 0);
                    }).Succeeds());
        const Path file = Folder() / hidden, away = file.string() + ".away";
        fs::rename(file, away);
        fs::create_symlink(file, file);
        EXPECT_EQ(FirstState(), 1);
        EXPECT_EQ(SetAsideFirstMessage(), -1);
        EXPECT_EQ(FirstState(), 1);
        fs::remove(file);
        fs::rename(away, file);
        EXPECT_EQ(FirstState(), 2);
    }
}

TEST_F(OpenCatalogueTest, ChangesOfSeveralProcessesAddUp) {
    constexpr int kProcesses = 4, kChanges = 20;
    std::vector<Process> writers;
    for (int writer = 0; writer < kProcesses; ++writer) {
        writers.emplace_back([&, writer] {
            SetRootFolder(root_);
            for (int i = 0; i < kChanges; ++i) {
                EXPECT_EQ(ChangeSettings("Test", id_,
                                         [&](const Catalogue&, Model::Settings& settings) {
                                             settings.messages.Add("M" + std::to_string(writer * 100 + i),
                                                                   "");
                                             return 0;
                                         }),
                          0);
            }
        });
    }
    for (Process& writer : writers) EXPECT_TRUE(writer.Succeeds());
    OpenCatalogues::Instance().Refresh();
    WithCatalogue("Test", id_, [](const Catalogue& catalogue) {
        EXPECT_EQ(catalogue.Settings()->messages.all.size(), kProcesses * kChanges);
        return 0;
    });
}

TEST_F(OpenCatalogueTest, AForkedProcessGoesOnAskingAndImporting) {
    EXPECT_EQ(Ask(), "old");
    EXPECT_TRUE(Process([&] {
                    EXPECT_EQ(Ask(), "old");
                    EXPECT_EQ(Import("new"), 0);
                    EXPECT_EQ(Ask(), "new");
                }).Succeeds());
    EXPECT_EQ(Ask(), "new");
    EXPECT_EQ(Import("old"), 0);
    EXPECT_EQ(Ask(), "old");
}

}  // namespace
}  // namespace Legacy
