#include "zireru4/store/schema_folder_update.h"

#include <random>

#include <boost/filesystem/directory.hpp>
#include <gmock/gmock.h>

#include "process.h"
#include "runtime/platform/file_lock.h"
#include "runtime/platform/folders.h"
#include "zireru4/store/baseline_fixture.h"

using namespace Zireru4;
namespace fs = boost::filesystem;

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// What another kind of store holds.
struct OtherRoot : Text {
    static constexpr char kStoredAs[] = "ROOT";
    static constexpr std::uint32_t kLayout = 1;
    using Text::Text;
};

class SchemaFolderUpdateTest : public BaselineTest {
protected:
    /// A message whose kept schemas say the same as its definition.
    static void Accept(const fs::path& baseline, const std::string& message, const std::string& text) {
        BaselineImport import(baseline);
        Add(import, message, text);
        import.Accept();
    }
    static void Add(BaselineImport& import, const std::string& message, const std::string& text) {
        AddMessage(import, message, text);
        const fs::path backup =
            import.BaselineFolder() / std::string(import.Root().imports.back().folder) / "backup";
        fs::create_directory(backup);
        WriteWholeFile(backup / "schemas", text);
    }

    /// What an older engine leaves behind.
    static void MakeOutdated(const fs::path& baseline) {
        const fs::path file = baseline / "schemadata.bin2";
        const auto store =
            MappedStore::Open<SchemaData>(file, MappedStore::Access::Read)->Copy(baseline / "older");
        store->SetDataVersion("ZOLT Dunex Version 5.6");
        store->Publish(file);
    }

    /// The names of the baselines that a new process finds.
    std::vector<std::string> Update(bool removeLeftovers = false, bool succeeds = true) {
        EXPECT_EQ(Start(removeLeftovers), succeeds);
        std::vector<std::string> names;
        for (const auto& store : stores_) names.push_back(store->BaselineFolder().filename().string());
        return names;
    }

    bool Start(bool removeLeftovers = true) {
        stores_.clear();
        const auto reimport = [&](BaselineImport& import, const std::vector<ListedImport>& imports) {
            if (failure_) throw std::runtime_error("No room on the disk");
            for (const ListedImport& kept : imports) {
                const fs::path schemas = import.BaselineFolder() / kept.folder / "backup" / "schemas";
                if (fs::exists(schemas)) {
                    Add(import, kept.schemaSet, ReadFileContents(schemas) + "*");
                } else {
                    import.AddRefused(kept);
                }
            }
        };
        return SchemaFolderUpdate(stores_, schemas_, reimport).Run(removeLeftovers);
    }

    /// The messages of the only baseline with their definitions.
    std::vector<std::string> Messages() const {
        std::vector<std::string> texts;
        for (const auto& message : stores_.at(0)->Root().messages) {
            const std::string name(message->name);
            texts.push_back(name + " " + Definition(*stores_[0], name));
        }
        return texts;
    }

    OpenStores stores_;
    bool failure_ = false;
};

TEST_F(SchemaFolderUpdateTest, ListsWhatIsAcceptedAndRemovesWhatIsLeftOver) {
    const auto set = [&](const char* name, RecordState state, bool isAccepted) {
        Accept(schemas_ / name, "LOGPLAN", "text");
        SchemaManager store(schemas_ / name / "schemadata.bin2");
        SchemaManager::WriteScope scope(store);
        store.Root().state = state;
        store.Root().isAccepted = isAccepted;
        scope.Commit();
    };
    EXPECT_THAT(Update(), IsEmpty());

    set("accepted", RecordState::Active, true);
    ImportMessage(schemas_ / "accepted", "SITREP", "never accepted");
    WriteWholeFile(schemas_ / "accepted" / "importing.unc2", "from an import that was killed");
    fs::create_directories(schemas_ / "accepted" / "OPORD.tmp" / "backup");
    WriteWholeFile(schemas_ / "accepted" / "LOGPLAN" / "standard.tmp", "half mended");
    fs::create_directories(schemas_ / "accepted" / "LOGPLAN" / "0123456789ab.tmp" / "help pages");
    fs::create_directories(schemas_ / "accepted" / "notes of a host");
    WriteWholeFile(schemas_ / "accepted" / "import_order.txt", "old\n");
    set("deleted", RecordState::Deleted, false);
    set("hidden", RecordState::Active, false);
    set("set aside", RecordState::SetAside, true);
    ImportMessage(schemas_ / "imported", "LOGPLAN", "never accepted");
    fs::create_directories(schemas_ / "left over");
    EXPECT_TRUE(RightToUpdate(schemas_ / "left over"));
    fs::create_directories(schemas_ / "not ours");
    WriteWholeFile(schemas_ / "not ours" / "notes", "text");

    EXPECT_THAT(Update(), ElementsAre("accepted", "set aside"));
    EXPECT_THAT(ListFolder(schemas_),
                ElementsAre("accepted", "hidden", "left over", "not ours", "set aside"));
    EXPECT_THAT(ListFolder(schemas_ / "accepted"),
                ElementsAre("LOGPLAN", "import_order.txt", "notes of a host", "schemadata.bin2"));
    EXPECT_THAT(ListFolder(schemas_ / "accepted" / "LOGPLAN"), ElementsAre("backup", "standard.bin2"));
    EXPECT_EQ(ReadFileContents(schemas_ / "accepted" / "import_order.txt"), "LOGPLAN\tLOGPLAN\tLOGPLAN\n");
    EXPECT_FALSE(stores_[0]->Root().FindMessage("SITREP"));

    EXPECT_THAT(Update(true), ElementsAre("accepted", "set aside"));
    EXPECT_THAT(ListFolder(schemas_), ElementsAre("accepted", "hidden", "not ours", "set aside"));
}

TEST_F(SchemaFolderUpdateTest, ABaselineInUseIsNeitherRemovedNorLosesItsPendingImport) {
    Accept(schemas_ / "accepted", "LOGPLAN", "text");
    Signal isOpen, isDone;
    Process other([&] {
        const auto pending = ImportMessage(schemas_ / "accepted", "SITREP", "text");
        const auto imported = ImportMessage(schemas_ / "imported", "LOGPLAN", "text");
        isOpen.Give();
        isDone.Await();
        pending->Accept();
        imported->Accept();
    });
    isOpen.Await();
    const fs::path order = schemas_ / "accepted" / "import_order.txt";
    WriteWholeFile(order, "of the acceptance before one that was killed");
    EXPECT_THAT(Update(true), ElementsAre("accepted"));
    EXPECT_EQ(ReadFileContents(order), "LOGPLAN\tLOGPLAN\tLOGPLAN\n");
    isDone.Give();
    EXPECT_TRUE(other.Succeeds());

    EXPECT_TRUE(stores_[0]->Refresh());
    EXPECT_TRUE(stores_[0]->Root().FindMessage("SITREP"));
    EXPECT_THAT(Update(), ElementsAre("accepted", "imported"));
}

TEST_F(SchemaFolderUpdateTest, ImportsWhatItCannotReadAgainInTheOldOrder) {
    for (const char* const set : {"Z", "A", "M", "Z"}) Accept(baseline_, set, "text");
    fs::create_directories(baseline_ / "templates");
    for (const char* const file : {"c.fmt", "c.json"}) WriteWholeFile(baseline_ / "templates" / file, "text");
    EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
    const auto isImportedAgain = [&](const std::string& mark) {
        EXPECT_TRUE(IsDataUpdateNeeded(schemas_));
        EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
        EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
        EXPECT_THAT(Messages(), ElementsAre("A text" + mark, "M text" + mark, "Z text" + mark));
        EXPECT_EQ(stores_[0]->Root().imports.back().schemaSet, "Z");
        stores_.clear();
    };
    MakeOutdated(baseline_);
    isImportedAgain("*");
    EXPECT_THAT(Log(), HasSubstr("Reimport of schemas required. Schema version: \"ZOLT Dunex Version 5.6\". "
                                 "Application version: \"ZOLT Dunex Version 5.7.1 (build 62)\"."));
    EXPECT_THAT(ListFolder(baseline_ / "templates"), ElementsAre("c.fmt"));

    const std::string whole = ReadFileContents(store_);
    std::string marks = "*";
    for (const std::string& content :
         {std::string(), whole.substr(0, 5000), std::string(whole).replace(5000, 1, "?")}) {
        WriteWholeFile(store_, content);
        isImportedAgain(marks += "*");
    }
    MappedStore::Create<OtherRoot>(store_, 100'000)->MakeRoot<OtherRoot>();
    isImportedAgain(marks += "*");
    fs::remove(store_);
    isImportedAgain(marks += "*");
}

TEST_F(SchemaFolderUpdateTest, WhatHostsHaveDecidedOutlivesAnotherVersion) {
    for (const char* const set : {"LOGPLAN", "SITREP"}) Accept(baseline_, set, "text");
    {
        const auto store = Open(store_);
        SchemaManager::WriteScope scope(*store);
        SchemaData& baseline = store->Root();
        baseline.state = RecordState::SetAside;
        baseline.description = "For the winter";
        baseline.FindMessage("SITREP")->Marks() = {RecordState::Deleted, 12, 34, false};
        scope.Commit();
    }
    for (int version = 0; version < 2; ++version) {
        MakeOutdated(baseline_);
        ASSERT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
        const SchemaData& baseline = stores_[0]->Root();
        EXPECT_EQ(baseline.state, RecordState::SetAside);
        EXPECT_EQ(baseline.description, "For the winter");
        EXPECT_EQ(baseline.FindMessage("LOGPLAN")->state, RecordState::Active);
        const MessageData& message = *baseline.FindMessage("SITREP");
        EXPECT_EQ(message.state, RecordState::Deleted);
        EXPECT_EQ(message.validFrom, 12);
        EXPECT_EQ(message.validTo, 34);
        EXPECT_FALSE(message.enabled);
    }
}

/// Its text is still that of the acceptance before.
TEST_F(SchemaFolderUpdateTest, WhatAKilledProcessHasAcceptedCountsForAnotherVersionToo) {
    const auto withOldText = [&](const auto& change) {
        const std::string before = ReadFileContents(baseline_ / "import_order.txt");
        change();
        WriteWholeFile(baseline_ / "import_order.txt", before);
        MakeOutdated(baseline_);
    };
    Accept(baseline_, "LOGPLAN", "first");
    withOldText([&] { Accept(baseline_, "LOGPLAN", "second"); });
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
    EXPECT_THAT(Messages(), ElementsAre("LOGPLAN second*"));

    stores_.clear();
    withOldText([&] { Open(store_)->MarkDeleted(); });
    EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
    EXPECT_THAT(Update(), IsEmpty());
    EXPECT_FALSE(fs::exists(baseline_));
}

TEST_F(SchemaFolderUpdateTest, AFailureOfTheSystemLeavesEverythingForTheNextStart) {
    Accept(baseline_, "LOGPLAN", "text");
    MakeOutdated(baseline_);
    const auto before = ListFolder(baseline_);
    fs::create_directories(baseline_ / "LOGPLAN.1" / "backup");  // of an attempt that was killed
    WriteWholeFile(baseline_ / "importing.unc2", "its store");
    failure_ = true;
    EXPECT_THROW(Update(), std::runtime_error);
    EXPECT_TRUE(IsDataUpdateNeeded(schemas_));
    EXPECT_EQ(ListFolder(baseline_), before);
    failure_ = false;
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
    EXPECT_THAT(Messages(), ElementsAre("LOGPLAN text*"));
}

TEST_F(SchemaFolderUpdateTest, AStoreThatCannotBeReadKeepsNobodyFromOtherBaselines) {
    Accept(baseline_, "LOGPLAN", "text");
    fs::create_directories(schemas_ / "BROKEN" / "schemadata.bin2");
    EXPECT_THROW(Update(), std::exception);
    EXPECT_THAT(Messages(), ElementsAre("LOGPLAN text"));
}

TEST_F(SchemaFolderUpdateTest, ImportsThatAreGivenUpGoWithTheNextStart) {
    Accept(baseline_, "LOGPLAN", "text");
    const auto before = ListFolder(baseline_);
    EXPECT_TRUE(ImportMessage(baseline_, "SITREP", "not wanted")->GiveUpWaiting());
    Update();
    EXPECT_EQ(ListFolder(baseline_), before);
}

TEST_F(SchemaFolderUpdateTest, ABaselineThatSomebodyRemovesJustNowIsNoFailure) {
    Process other([&] {
        for (int round = 0; round < 100; ++round) {
            Accept(baseline_, "LOGPLAN", "text");
            Open(store_)->MarkDeleted();
            RemoveBaselineFolderIfUnlocked(baseline_);
        }
    });
    while (other.IsRunning()) ASSERT_NO_THROW(Update());
    EXPECT_TRUE(other.Succeeds());
}

TEST_F(SchemaFolderUpdateTest, RefusedSchemasKeepTheirPlaceUntilTheyComeAgain) {
    const fs::path other = schemas_ / "other";
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    Accept(other, "LOGPLAN", "text");
    for (const fs::path& folder : {baseline_, other}) {
        fs::remove(folder / "LOGPLAN" / "backup" / "schemas");
        MakeOutdated(folder);
    }
    for (int start = 0; start < 2; ++start) {
        EXPECT_THAT(Update(true, false), ElementsAre("ORG_1_STANDARD"));
        EXPECT_THAT(Messages(), ElementsAre("SITREP text*"));
        EXPECT_TRUE(fs::exists(other / "LOGPLAN" / "backup"));
    }
    EXPECT_THAT(Log(), HasSubstr("Please import it again: " + (other / "LOGPLAN").string()));

    Accept(other, "LOGPLAN", "mended");
    {
        // Another set has the message of the refused one.
        BaselineImport import(baseline_);
        const auto build = [](const fs::path&) { return std::vector<std::string>{"OPORD", "LOGPLAN"}; };
        import.Add("OPORD", build);
        import.Accept();
    }
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD", "other"));
}

/// On a network folder that is one whose definition a host has open.
TEST_F(SchemaFolderUpdateTest, AFolderThatCannotBeRemovedHindersNoImport) {
    for (const std::string edition : {"first", "second", "third", "fourth"}) {
        EXPECT_TRUE(Process([&] {
                        ObeyRightsOfFiles();
                        Accept(baseline_, "LOGPLAN", edition);
                        EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
                        EXPECT_THAT(Messages(), ElementsAre("LOGPLAN " + edition));
                    }).Succeeds());
        const fs::path inUse = Open(store_)->FindStandardFolder("LOGPLAN") / "in use";
        fs::create_directory(inUse);
        WriteWholeFile(inUse / "file", "text");
        fs::permissions(inUse, fs::owner_read | fs::owner_exe);
    }
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(baseline_))
        if (entry.path().filename() == "in use") fs::permissions(entry.path(), fs::owner_all);
}

/// As a backup or a synchronised folder brings them, while hosts start.
TEST_F(SchemaFolderUpdateTest, TheFilesOfASiteMayArriveInAnyOrder) {
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    Open(store_)->Accept([](SchemaData& baseline) { baseline.description = "For the winter"; });
    fs::create_directory(baseline_ / "templates");
    WriteWholeFile(baseline_ / "templates" / "LOGPLAN.json", "of a host");

    const fs::path site = schemas_.parent_path();
    std::vector<std::pair<fs::path, std::string>> files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(site))
        if (is_regular_file(entry.path())) files.emplace_back(entry.path(), ReadFileContents(entry.path()));
    std::ranges::sort(files);
    std::mt19937 random(1);
    for (int copy = 0; copy < 40; ++copy) {
        stores_.clear();
        fs::remove_all(site);
        std::ranges::shuffle(files, random);
        for (const auto& [file, content] : files) {
            fs::create_directories(file.parent_path());
            WriteWholeFile(file, content);
            if (random() % 3 == 0) Start();
        }
        ASSERT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
        ASSERT_THAT(Messages(), ElementsAre("LOGPLAN text", "SITREP text"));
        ASSERT_EQ(stores_[0]->Root().description, "For the winter");
        ASSERT_TRUE(fs::exists(baseline_ / "templates" / "LOGPLAN.json"));
    }
}

TEST_F(SchemaFolderUpdateTest, ACopyThatSomebodyHasMadeBesideABaselineCountsForNothing) {
    Accept(baseline_, "LOGPLAN", "text");
    {
        const auto store = Open(store_);
        SchemaManager::WriteScope scope(*store);
        store->Root().organization = "ORG";
        store->Root().version = "1";
        store->Root().standard = "STANDARD";
        scope.Commit();
    }
    const fs::path copy = schemas_ / "ORG_1_STANDARD (copy)";
    fs::copy(baseline_, copy, fs::copy_options::recursive);
    EXPECT_THAT(Update(true), ElementsAre("ORG_1_STANDARD"));
    EXPECT_TRUE(fs::exists(copy / "schemadata.bin2"));
    fs::remove_all(baseline_);
    EXPECT_THAT(Update(true), ElementsAre("ORG_1_STANDARD (copy)")) << "now it is all that there is";
}

TEST_F(SchemaFolderUpdateTest, ADeletedBaselineStaysDeletedWhateverHappensToItsStore) {
    const auto deleteWhileInUse = [&] {
        Accept(baseline_, "LOGPLAN", "text");
        const auto user = Open(store_);
        Open(store_)->MarkDeleted();
    };
    deleteWhileInUse();
    MakeOutdated(baseline_);
    EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
    EXPECT_THAT(Update(), IsEmpty());
    EXPECT_FALSE(fs::exists(baseline_));

    deleteWhileInUse();
    Accept(baseline_, "LOGPLAN", "once more");
    MakeOutdated(baseline_);
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
}

TEST_F(SchemaFolderUpdateTest, AnOutdatedBaselineInUseIsLeftAlone) {
    Accept(baseline_, "LOGPLAN", "text");
    MakeOutdated(baseline_);
    FileLock otherProcess(LockFileOf(baseline_));
    ASSERT_TRUE(otherProcess.TryLock(1, FileLock::Mode::Shared));
    EXPECT_THROW(Update(), ZOLT::Exception);
    EXPECT_THAT(Log(),
                HasSubstr("A baseline needs an update! Close all other instances and try starting again."));
    EXPECT_TRUE(fs::exists(store_));
    otherProcess.Unlock(1);
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
}

TEST_F(SchemaFolderUpdateTest, AListedBaselineIsOnlyRefreshed) {
    Accept(baseline_, "LOGPLAN", "text");
    Update();
    Accept(baseline_, "SITREP", "text");
    SchemaManager* listed = stores_[0].get();
    SchemaFolderUpdate update(stores_, schemas_ / "", nullptr);
    EXPECT_TRUE(update.Run(true));
    ASSERT_EQ(stores_.size(), 1u);
    EXPECT_EQ(stores_[0].get(), listed);
    EXPECT_TRUE(listed->Root().FindMessage("SITREP"));
}

/// Without the right to write anywhere.
TEST_F(SchemaFolderUpdateTest, WhoMayOnlyReadIsNotKeptFromIt) {
    Accept(baseline_, "LOGPLAN", "text");
    ImportMessage(baseline_, "SITREP", "waits");
    const fs::path locks = LockFileOf(baseline_).parent_path();
    fs::remove_all(locks);
    WriteWholeFile(locks, "no folder: nobody can lock anything, not even root");
    EXPECT_THAT(Update(true), ElementsAre("ORG_1_STANDARD"));
    EXPECT_THAT(Messages(), ElementsAre("LOGPLAN text"));
    EXPECT_THROW(SchemaManager::WriteScope scope(*stores_[0]), std::exception);
    EXPECT_TRUE(fs::exists(baseline_ / "schemadata.unc2"));

    MakeOutdated(baseline_);
    EXPECT_THROW(Update(), ZOLT::Exception);
    EXPECT_THAT(Log(), HasSubstr("A baseline needs an update, which this account may not make: "));
}

TEST_F(SchemaFolderUpdateTest, AFolderThatNobodyMayEnterIsAStandardWhenItHasALock) {
    Accept(baseline_, "LOGPLAN", "text");
    const fs::path closed = schemas_ / "lost+found";
    fs::create_directory(closed);
    fs::permissions(closed, fs::no_perms);
    EXPECT_TRUE(Process([&] {
                    ObeyRightsOfFiles();
                    EXPECT_THAT(Update(true), ElementsAre("ORG_1_STANDARD"));
                    EXPECT_THAT(Log(), HasSubstr("no standard: " + closed.string()));
                    EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
                    EXPECT_THAT(FindClosedBaselines(schemas_, stores_), IsEmpty());

                    WriteWholeFile(LockFileOf(closed), "");
                    EXPECT_THROW(Update(true), std::exception);
                    EXPECT_THROW(IsDataUpdateNeeded(schemas_), std::exception);
                    EXPECT_THAT(FindClosedBaselines(schemas_, stores_), ElementsAre(closed));
                }).Succeeds());
    fs::permissions(closed, fs::owner_all);
}

/// Kills a process again and again while it works on the baseline; each time the next start has to find a
/// baseline with both messages, complete and free.
class KilledProcessTest : public SchemaFolderUpdateTest {
protected:
    template <class Work> void KillWhile(Work work, int times, int milliseconds) {
        std::mt19937 random(std::random_device{}());
        for (int time = 0; time < times; ++time) {
            {
                Signal hasBegun;
                const Process process([&] {
                    hasBegun.Give();
                    work();
                });
                hasBegun.Await();
                std::this_thread::sleep_for(
                    std::chrono::microseconds(random() % static_cast<unsigned>(milliseconds * 1000)));
            }
            ASSERT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
            for (const char* const message : {"LOGPLAN", "SITREP"}) {
                const MessageData* record = stores_[0]->Root().FindMessage(message);
                ASSERT_TRUE(record);
                ASSERT_FALSE(record->templates.empty());
                ASSERT_THAT(Definition(*stores_[0], message), testing::StartsWith("text"));
            }
            for (const fs::directory_entry& entry : fs::recursive_directory_iterator(baseline_)) {
                ASSERT_THAT(entry.path().extension(), testing::Not(testing::AnyOf(".tmp", ".unc2", ".new")));
            }
            stores_.clear();
        }
    }
};

TEST_F(KilledProcessTest, AnImportLeavesTheOldStoreOrTheNewOne) {
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    const auto importForEver = [&] {
        for (int version = 0;; ++version) Accept(baseline_, "LOGPLAN", "text " + std::to_string(version));
    };
    KillWhile(importForEver, 60, 30);
}

TEST_F(KilledProcessTest, AnOfferLeavesWhatCounts) {
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    const auto offerForEver = [&] {
        for (int version = 0;; ++version) {
            const auto offer = ImportMessage(baseline_, "LOGPLAN", "text " + std::to_string(version));
            if (version % 5 == 3) offer->GiveUpWaiting();
            if (version % 5 == 4) offer->Accept();
        }
    };
    KillWhile(offerForEver, 60, 30);
    EXPECT_LE(ListFolders(baseline_).size(), 3u);  // one that has counted before may stay
}

TEST_F(KilledProcessTest, AChangeOfTemplatesIsMadeOrNot) {
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    const auto add = [](SchemaManager& store) {
        SchemaManager::WriteScope scope(store);
        store.Root().AddTemplate(*store.Root().FindMessage("LOGPLAN"));
        scope.Commit();
    };
    const auto addForEver = [&] {
        const auto store = Open(store_);
        for (;;) add(*store);
    };
    KillWhile(addForEver, 60, 10);
    const auto store = Open(store_);
    add(*store);
    const MessageData& message = *store->Root().FindMessage("LOGPLAN");
    EXPECT_EQ(message.templates.size() + 1, static_cast<std::size_t>(message.templates.back()->number));
}

TEST_F(KilledProcessTest, AnImportAfterAVersionChangeIsTakenUpAgain) {
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    const auto importForEver = [&] {
        for (;;) {
            MakeOutdated(baseline_);
            Update();
        }
    };
    KillWhile(importForEver, 60, 60);
}

}  // namespace
