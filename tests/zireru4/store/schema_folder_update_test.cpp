#include "zireru4/store/schema_folder_update.h"

#include <random>

#include <gmock/gmock.h>

#include "process.h"
#include "runtime/gzip_file.h"
#include "zireru4/store/baseline_fixture.h"
#include "zireru4/store/import_order.h"

using namespace Zireru4;
namespace fs = boost::filesystem;

namespace {

constexpr const char* kSchemaFiles[] = {"messages.xsd", "sets.xsd", "composites.xsd", "fields.xsd"};

class SchemaFolderUpdateTest : public BaselineTest {
protected:
    /// A baseline with an accepted message and the backup of its schema files.
    void Accept(const fs::path& baseline, const std::string& message, const std::string& text) {
        ImportMessage(baseline, message, text)->Commit();
        const fs::path backup = baseline / message / "backup";
        fs::create_directories(backup);
        for (const char* file : kSchemaFiles) {
            WriteWholeFile(backup / file, text);
            GzipFile(backup / file, (backup / file).string() + ".gz");
            fs::remove(backup / file);
        }
    }

    /// What an older engine leaves behind.
    void MakeOutdated(const fs::path& baseline) {
        const fs::path file = baseline / "schemadata.bin2";
        const auto store =
            MappedStore::Open<SchemaData>(file, MappedStore::Access::Read)->Copy(baseline / "older");
        *store->Buffer().find<Text>("dataversion").first = "ZOLT Dunex Version 5.6";
        store->Publish(file);
    }

    /// The names of the baselines that a new process finds.
    std::vector<std::string> Update(bool removeLeftovers = false, bool succeeds = true) {
        stores_.clear();
        SchemaFolderUpdate update(
            stores_, schemas_, folder_.GetPath() / "home",
            [&](auto& store, auto& files) {
                const fs::path standard = files.parent_path();
                if (standard.parent_path().filename() == refuse_) return false;
                store = ImportMessage(standard.parent_path(), standard.filename().string(),
                                      ReadFileContents(files / "messages.xsd") + " again");
                return true;
            },
            [&](SchemaManager&, const fs::path& file) {
                templateFiles_.push_back(file);
                return true;
            });
        EXPECT_EQ(update.Run(removeLeftovers), succeeds);
        std::vector<std::string> names;
        for (const auto& store : stores_) names.push_back(store->BaselineFolder().filename().string());
        return names;
    }

    OpenStores stores_;
    std::vector<fs::path> templateFiles_;
    std::string refuse_;  // this baseline
};

/// What another kind of store holds.
struct OtherRoot : Text {
    static constexpr char kStoredAs[] = "ROOT";
    static constexpr std::uint32_t kLayout = 1;
    using Text::Text;
};

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

TEST_F(SchemaFolderUpdateTest, ListsWhatIsAcceptedAndRemovesWhatIsLeftOver) {
    const auto set = [&](const char* name, RecordState kind, bool committed) {
        Accept(schemas_ / name, "LOGPLAN", "text");
        SchemaManager store(errors_, schemas_ / name / "schemadata.bin2");
        SchemaManager::WriteScope scope(store);
        store.Root().kind = kind;
        store.Root().committed = committed;
        scope.Commit();
    };
    EXPECT_THAT(Update(), IsEmpty());

    set("accepted", RecordState::Active, true);
    ImportMessage(schemas_ / "accepted", "SITREP", "never accepted");
    const fs::path halfWritten = schemas_ / "accepted" / "LOGPLAN" / "backup" / "0123456789ab.new";
    WriteWholeFile(halfWritten, "from an import that was killed");
    const fs::path halfMade = schemas_ / "accepted" / "LOGPLAN" / "0123456789ab.tmp";
    fs::create_directories(halfMade / "help pages");
    set("deleted", RecordState::Deleted, false);
    set("hidden", RecordState::Active, false);
    set("set aside", RecordState::SetAside, true);
    ImportMessage(schemas_ / "imported", "LOGPLAN", "never accepted");
    fs::create_directories(schemas_ / "half imported");
    WriteWholeFile(schemas_ / "half imported" / "schemadata.tmp", "from an import that was killed");
    BaselineUpdate(schemas_ / "half imported" / "schemadata.bin2");
    fs::create_directories(schemas_ / "left over");
    BaselineUpdate(schemas_ / "left over" / "schemadata.bin2");
    fs::create_directories(schemas_ / "not ours");
    WriteWholeFile(schemas_ / "not ours" / "notes", "text");

    const auto folders = [&] {
        std::vector<std::string> names;
        for (const fs::directory_entry& entry : fs::directory_iterator(schemas_)) {
            names.push_back(entry.path().filename().string());
        }
        std::sort(names.begin(), names.end());
        return names;
    };
    EXPECT_THAT(Update(), ElementsAre("accepted", "set aside"));
    EXPECT_THAT(folders(), ElementsAre("accepted", "hidden", "left over", "not ours", "set aside"));
    EXPECT_FALSE(fs::exists(schemas_ / "accepted" / "schemadata.unc2"));
    EXPECT_FALSE(fs::exists(halfWritten));
    EXPECT_FALSE(fs::exists(halfMade));
    EXPECT_FALSE(stores_[0]->Root().FindMessage("SITREP"));

    EXPECT_THAT(Update(true), ElementsAre("accepted", "set aside"));
    EXPECT_THAT(folders(), ElementsAre("accepted", "hidden", "not ours", "set aside"));
}

TEST_F(SchemaFolderUpdateTest, ABaselineInUseIsNeitherRemovedNorLosesItsPendingImport) {
    Accept(schemas_ / "accepted", "LOGPLAN", "text");
    Signal isOpen, isDone;
    Process other([&] {
        const auto pending = ImportMessage(schemas_ / "accepted", "SITREP", "text");
        const auto imported = ImportMessage(schemas_ / "imported", "LOGPLAN", "text");
        isOpen.Give();
        isDone.Await();
        pending->Commit();
        imported->Commit();
    });
    isOpen.Await();
    EXPECT_THAT(Update(true), ElementsAre("accepted"));
    isDone.Give();
    EXPECT_TRUE(other.Succeeds());

    EXPECT_TRUE(stores_[0]->Refresh());
    EXPECT_TRUE(stores_[0]->Root().FindMessage("SITREP"));
    EXPECT_THAT(Update(), ElementsAre("accepted", "imported"));
}

TEST_F(SchemaFolderUpdateTest, ImportsOutdatedBaselinesAgain) {
    Accept(baseline_, "LOGPLAN", "logplan");
    Accept(baseline_, "SITREP", "sitrep");
    // As an earlier engine kept its schemas.
    const fs::path backup = baseline_ / "SITREP" / "backup";
    fs::create_directories(backup / "2019");
    for (const char* file : kSchemaFiles) {
        WriteWholeFile(backup / "2019" / file, "old sitrep");
        fs::permissions(backup / "2019" / file, fs::owner_read);
        fs::remove(backup / (std::string(file) + ".gz"));
    }
    const fs::path home = folder_.GetPath() / "home" / "templates" / "deep";
    fs::create_directories(home);
    fs::create_directories(baseline_ / "templates");
    for (const fs::path& file : {home / "a.fmt", home / "b.json", baseline_ / "templates" / "c.fmt"}) {
        WriteWholeFile(file, "text");
    }
    WriteWholeFile(baseline_ / "templates" / "c.json", "text");
    EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
    MakeOutdated(baseline_);
    EXPECT_TRUE(IsDataUpdateNeeded(schemas_));

    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
    EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
    EXPECT_TRUE(stores_[0]->Root().FindMessage("LOGPLAN"));
    EXPECT_TRUE(stores_[0]->Root().FindMessage("SITREP"));
    EXPECT_EQ(ReadFileContents(baseline_ / "LOGPLAN" / "standard.bin2"), "logplan again");
    EXPECT_EQ(ReadFileContents(baseline_ / "SITREP" / "standard.bin2"), "old sitrep again");
    EXPECT_FALSE(fs::exists(backup / "2019"));
    EXPECT_FALSE(fs::exists(baseline_ / "schemadata.bin"));
    EXPECT_THAT(templateFiles_, ElementsAre(baseline_ / "templates" / "c.fmt", home / "a.fmt"));
    EXPECT_TRUE(fs::exists(home / "b.json"));
    EXPECT_FALSE(fs::exists(baseline_ / "templates" / "c.json"));
    EXPECT_THAT(Log(), HasSubstr("Reimport of schemas required. Schema version: \"ZOLT Dunex Version 5.6\". "
                                 "Application version: \"ZOLT Dunex Version 5.7.1 (build 62)\"."));
    EXPECT_THAT(Log(), HasSubstr("Reimporting schema from backup: " + backup.string()));
}

TEST_F(SchemaFolderUpdateTest, AnythingElseThanASoundStoreIsImportedAgain) {
    Accept(baseline_, "LOGPLAN", "text");
    const std::string whole = ReadFileContents(store_);
    for (const std::string& content :
         {std::string(), whole.substr(0, 5000), std::string(whole).replace(5000, 1, "?")}) {
        WriteWholeFile(store_, content);
        EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
    }
    MappedStore::Create<OtherRoot>(store_, 100'000)->MakeRoot<OtherRoot>();
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
    stores_.clear();
    fs::rename(store_, baseline_ / "schemadata.bin");
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
}

TEST_F(SchemaFolderUpdateTest, AStandardThatCannotBeImportedAgainKeepsItsSchemasUntilItIsMended) {
    for (const char* name : {"first", "second"}) {
        Accept(schemas_ / name, "LOGPLAN", "text");
        MakeOutdated(schemas_ / name);
    }
    Accept(schemas_ / "second", "SITREP", "text");
    MakeOutdated(schemas_ / "second");
    Accept(schemas_ / "third", "LOGPLAN", "text");
    const fs::path damaged = schemas_ / "second" / "LOGPLAN" / "backup" / "sets.xsd.gz";
    WriteWholeFile(damaged, ReadFileContents(damaged).substr(0, 15));

    refuse_ = "first";
    EXPECT_THAT(Update(false, false), ElementsAre("second", "third"));
    EXPECT_THAT(Log(), HasSubstr("Cannot import again without " + damaged.string()));
    EXPECT_FALSE(stores_[0]->Root().FindMessage("LOGPLAN"));
    EXPECT_TRUE(stores_[0]->Root().FindMessage("SITREP"));
    for (int start = 0; start < 2; ++start) {
        EXPECT_THAT(Update(true, false), ElementsAre("second", "third"));
        EXPECT_TRUE(fs::exists(schemas_ / "first" / "LOGPLAN" / "backup" / "sets.xsd.gz"));
        EXPECT_TRUE(fs::exists(damaged));
    }
    EXPECT_THAT(Log(), HasSubstr("Please import it again: " + (schemas_ / "first" / "LOGPLAN").string()));

    stores_.clear();
    for (const char* name : {"first", "second"}) Accept(schemas_ / name, "LOGPLAN", "mended");
    EXPECT_THAT(Update(), ElementsAre("first", "second", "third"));
    EXPECT_TRUE(stores_[1]->Root().FindMessage("SITREP"));
}

TEST_F(SchemaFolderUpdateTest, ABaselineWithoutBackupIsForgotten) {
    Accept(baseline_, "LOGPLAN", "text");
    MakeOutdated(baseline_);
    fs::remove_all(baseline_ / "LOGPLAN" / "backup");
    EXPECT_THAT(Update(), IsEmpty());
    EXPECT_FALSE(IsDataUpdateNeeded(schemas_));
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
    WriteWholeFile(store_, "damaged");
    EXPECT_THAT(Update(), IsEmpty());
    EXPECT_FALSE(fs::exists(baseline_));

    deleteWhileInUse();
    Accept(baseline_, "LOGPLAN", "once more");
    MakeOutdated(baseline_);
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
}

TEST_F(SchemaFolderUpdateTest, AMessageIsJudgedByItsLastDefinitionAlsoAfterANewImport) {
    const fs::path older = baseline_ / "Z", newer = baseline_ / "A", last = baseline_ / "M";
    for (const fs::path& folder : {older, newer, last, older}) {
        Accept(baseline_, folder.filename().string(), "text");
        const BaselineUpdate update(store_);
        StageImportOrder(folder);
        AcceptImportOrder(baseline_);
    }
    EXPECT_THAT(FoldersInImportOrder(baseline_), ElementsAre(newer, last, older));
    MakeOutdated(baseline_);
    EXPECT_THAT(Update(), ElementsAre("ORG_1_STANDARD"));
    std::string order;
    for (const auto& message : stores_[0]->Root().messages) order += message->name.View();
    EXPECT_EQ(order, "AMZ");
    EXPECT_THAT(FoldersInImportOrder(baseline_), ElementsAre(newer, last, older));
}

TEST_F(SchemaFolderUpdateTest, AnOutdatedBaselineInUseIsLeftAlone) {
    Accept(baseline_, "LOGPLAN", "text");
    MakeOutdated(baseline_);
    FileLock otherProcess(BaselineLock::FileOf(baseline_));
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
    SchemaFolderUpdate update(stores_, schemas_ / "", folder_.GetPath(), nullptr, nullptr);
    EXPECT_TRUE(update.Run(true));
    ASSERT_EQ(stores_.size(), 1u);
    EXPECT_EQ(stores_[0].get(), listed);
    EXPECT_TRUE(listed->Root().FindMessage("SITREP"));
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
            for (const char* message : {"LOGPLAN", "SITREP"}) {
                const MessageData* record = stores_[0]->Root().FindMessage(message);
                ASSERT_TRUE(record);
                ASSERT_FALSE(record->templates.empty());
                ASSERT_THAT(ReadFileContents(stores_[0]->StandardFolder(*record) / "standard.bin2"),
                            testing::StartsWith("text"));
            }
            for (const fs::directory_entry& entry : fs::recursive_directory_iterator(baseline_)) {
                ASSERT_THAT(entry.path().extension(),
                            testing::Not(testing::AnyOf(".tmp", ".unc2", ".new", ".bin")));
            }
            stores_.clear();
        }
    }
};

TEST_F(KilledProcessTest, ACommitLeavesTheOldStoreOrTheNewOne) {
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    const auto importForEver = [&] {
        for (int version = 0;; ++version) {
            ImportMessage(baseline_, "LOGPLAN", "text " + std::to_string(version))->Commit();
        }
    };
    KillWhile(importForEver, 60, 30);
}

TEST_F(KilledProcessTest, AChangeOfTemplatesIsMadeOrNot) {
    Accept(baseline_, "LOGPLAN", "text");
    Accept(baseline_, "SITREP", "text");
    const auto add = [](SchemaManager& store) {
        SchemaManager::WriteScope scope(store);
        store.CreateTemplateData(*store.Root().FindMessage("LOGPLAN"));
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
