#include "zireru4/store/schema_manager.h"

#include <chrono>
#include <set>

#include <gmock/gmock.h>

#include <dunex/exception.h>

#include "full_disk.h"
#include "process.h"
#include "runtime/platform/file_lock.h"
#include "zireru4/store/baseline_fixture.h"

using namespace Zireru4;
namespace fs = boost::filesystem;
using std::chrono::steady_clock;

namespace {

/// Bytes of a lock file.
constexpr std::int64_t kUpdating = 0, kInUse = 1;

using SchemaManagerTest = BaselineTest;

TEST_F(SchemaManagerTest, AStoreThatCannotBeReadHasNoRootAndIsNotReplaced) {
    fs::create_directories(baseline_);
    WriteWholeFile(store_, std::string(10'000, 'x'));
    SchemaManager store(store_);
    EXPECT_THROW(store.Root(), ZOLT::Exception);
    EXPECT_THROW(SchemaManager::WriteScope scope(store), ZOLT::Exception);
    EXPECT_THROW(BaselineImport import(baseline_), ZOLT::Exception);
    EXPECT_EQ(fs::file_size(store_), 10'000u);
}

TEST_F(SchemaManagerTest, WhoUsesABaselineKeepsNobodyFromChangingIt) {
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    FileLock otherProcess(LockFileOf(baseline_));
    ASSERT_TRUE(otherProcess.TryLock(kInUse, FileLock::Mode::Shared));

    const auto begin = steady_clock::now();
    const auto store = Open(store_);
    const auto second = Open(store_);
    SchemaManager::WriteScope scope(*store);
    store->Root().description = "changed";
    EXPECT_FALSE(otherProcess.TryLock(kUpdating, FileLock::Mode::Exclusive));
    scope.Commit();
    store->Accept();
    ImportMessage(baseline_, "LOGPLAN", "second")->Accept();
    EXPECT_LT(steady_clock::now() - begin, std::chrono::seconds(4));

    EXPECT_TRUE(second->Refresh());
    EXPECT_EQ(second->Root().description, "changed");
    EXPECT_FALSE(second->Refresh());
}

TEST_F(SchemaManagerTest, WhoChangesABaselineKeepsOthersWaitingForFiveSeconds) {
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    const auto store = Open(store_);
    FileLock otherProcess(LockFileOf(baseline_));
    ASSERT_TRUE(otherProcess.TryLock(kUpdating, FileLock::Mode::Exclusive));

    const auto begin = steady_clock::now();
    try {
        SchemaManager::WriteScope scope(*store);
        FAIL() << "two processes change one baseline";
    } catch (const Dunex::Engine::Exception& error) {
        EXPECT_EQ(error.code, 40057);
        EXPECT_EQ(error.function, "TemplatesBeingUpdated");
        EXPECT_EQ(error.status, -1);
    }
    EXPECT_GE(steady_clock::now() - begin, std::chrono::seconds(5));
    EXPECT_THAT(Log(), testing::HasSubstr("Templates are currently being updated, please try again in a few "
                                          "minutes: " +
                                          store_.string()));
    EXPECT_EQ(store->Root().FindMessage("LOGPLAN")->name, "LOGPLAN");

    Process other([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        otherProcess.Unlock(kUpdating);
    });
    EXPECT_NO_THROW(SchemaManager::WriteScope scope(*store));
}

TEST_F(SchemaManagerTest, AForkedChildHasLocksOfItsOwn) {
    BaselineRight use = RightToUse(baseline_);
    Signal childUpdates, parentHasTried;
    Process child([&] {
        const BaselineRight update = RightToUpdate(baseline_, std::chrono::milliseconds(0));
        childUpdates.Give();
        parentHasTried.Await();
        use.reset();
    });
    childUpdates.Await();
    EXPECT_THROW((void)RightToUpdate(baseline_, std::chrono::milliseconds(0)), Dunex::Engine::Exception);
    parentHasTried.Give();
    EXPECT_TRUE(child.Succeeds());
    FileLock otherProcess(LockFileOf(baseline_));
    EXPECT_FALSE(otherProcess.TryLock(kInUse, FileLock::Mode::Exclusive)) << "the parent still uses it";
}

TEST_F(SchemaManagerTest, AChangeReachesTheFileAsAWholeOrNotAtAll) {
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    const auto store = Open(store_);
    const SchemaData& before = store->Root();
    {
        SchemaManager::WriteScope scope(*store);
        store->Root().description = "half";
        store->Root().AddTemplate(*store->Root().FindMessage("LOGPLAN"));
        EXPECT_EQ(Open(store_)->Root().description, "");
        EXPECT_THROW(SchemaManager::WriteScope nested(*store), ZOLT::Exception);
    }
    EXPECT_EQ(&store->Root(), &before);
    EXPECT_EQ(store->Root().description, "");
    EXPECT_EQ(store->Root().templateCounter, 1);
    EXPECT_FALSE(fs::exists(store_.string() + ".new"));
}

TEST_F(SchemaManagerTest, OnAFullDiskTheAcceptedStoreStaysAsItWas) {
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    const auto store = Open(store_);
    {
        const FullDisk disk(5'000);
        EXPECT_THROW(store->Accept(), ZOLT::Exception);
        EXPECT_FALSE(fs::exists(store_.string() + ".new"));
    }
    {
        SchemaManager::WriteScope scope(*store);
        const FullDisk disk(50'000);
        EXPECT_THROW(store->Root().description = std::string(100'000, 'x'), ZOLT::Exception);
    }
    EXPECT_FALSE(store->Refresh());
    EXPECT_EQ(Open(store_)->Root().description, "");
}

TEST_F(SchemaManagerTest, ProcessesThatChangeABaselineTogetherLoseNothing) {
    constexpr int kProcesses = 4, kTemplates = 25;
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    {
        std::vector<Process> processes;
        for (int process = 0; process < kProcesses; ++process) {
            processes.emplace_back([&] {
                const auto store = Open(store_);
                for (int record = 0; record < kTemplates; ++record) {
                    SchemaManager::WriteScope scope(*store);
                    store->Root().AddTemplate(*store->Root().FindMessage("LOGPLAN")).type = 'I';
                    scope.Commit();
                }
            });
        }
        for (Process& process : processes) EXPECT_TRUE(process.Succeeds());
    }
    const auto store = Open(store_);
    std::set<int> numbers;
    for (const auto& record : store->Root().FindMessage("LOGPLAN")->templates) numbers.insert(record->number);
    EXPECT_EQ(numbers.size(), 1u + kProcesses * kTemplates);
    EXPECT_EQ(*numbers.rbegin(), 1 + kProcesses * kTemplates);
}

/// A link to itself stands for a network drive that does not answer.
TEST_F(SchemaManagerTest, WhoCannotLookAtAStoreReadsOnAndReplacesNothing) {
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    const auto store = Open(store_);
    const auto addTemplate = [](SchemaManager& manager) {
        SchemaManager::WriteScope scope(manager);
        manager.Root().AddTemplate(*manager.Root().FindMessage("LOGPLAN"));
        scope.Commit();
    };
    addTemplate(*Open(store_));
    const fs::path away = store_.string() + ".away";
    fs::rename(store_, away);
    fs::create_symlink(store_, store_);
    EXPECT_FALSE(store->Refresh());
    EXPECT_THROW(addTemplate(*store), ZOLT::Exception);
    EXPECT_EQ(store->Root().templateCounter, 1);
    fs::remove(store_);
    fs::rename(away, store_);
    addTemplate(*store);
    EXPECT_EQ(Open(store_)->Root().templateCounter, 3);
}

/// A cut file stands for a network drive that was unmounted since its server has gone.
TEST_F(SchemaManagerTest, AMissingStoreCountsAsLongAsItCanBeRead) {
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    const auto store = Open(store_);
    const fs::path backup = store_.string() + ".backup", missing = store_.string() + ".missing";
    fs::copy_file(store_, backup);
    fs::rename(store_, missing);
    EXPECT_FALSE(store->Refresh());
    EXPECT_TRUE(store->Root().FindMessage("LOGPLAN"));
    fs::resize_file(missing, 0);
    EXPECT_FALSE(store->Refresh());
    EXPECT_THROW(store->Root(), ZOLT::Exception);
    fs::rename(backup, store_);
    EXPECT_TRUE(store->Refresh());
    EXPECT_TRUE(store->Root().FindMessage("LOGPLAN"));
}

TEST_F(SchemaManagerTest, AnImportThatIsNotAcceptedGivesWayToTheAcceptedStore) {
    const auto first = ImportMessage(baseline_, "LOGPLAN", "first");
    EXPECT_EQ(first->Accepted(), nullptr);
    first->Accept();
    const auto store = ImportMessage(baseline_, "SITREP", "second");
    ASSERT_TRUE(store->Root().FindMessage("SITREP"));
    EXPECT_FALSE(store->Accepted()->Root().FindMessage("SITREP"));

    EXPECT_TRUE(store->GiveUpWaiting());
    EXPECT_EQ(store->Path(), store_);
    EXPECT_TRUE(store->Root().FindMessage("LOGPLAN"));
    EXPECT_FALSE(store->Root().FindMessage("SITREP"));
    EXPECT_FALSE(fs::exists(baseline_ / "schemadata.unc2"));
}

TEST_F(SchemaManagerTest, AnImportThatAnotherProcessHasAcceptedIsFollowed) {
    const auto store = ImportMessage(baseline_, "LOGPLAN", "first");
    Open(baseline_ / "schemadata.unc2")->Accept();
    EXPECT_TRUE(store->Refresh());
    EXPECT_EQ(store->Path(), store_);
    EXPECT_TRUE(store->Root().isAccepted);
}

TEST_F(SchemaManagerTest, StandardFoldersLieBelowTheStoreWhereverItIs) {
    ImportMessage(baseline_, "LOGPLAN", "first")->Accept();
    fs::create_directories(folder_.GetPath() / "moved");
    fs::rename(schemas_, folder_.GetPath() / "moved" / "schemas");
    const fs::path moved = folder_.GetPath() / "moved" / "schemas" / "ORG_1_STANDARD";

    SchemaManager store(moved / "schemadata.bin2");
    EXPECT_EQ(store.FindStandardFolder("LOGPLAN"), moved / "LOGPLAN");
    EXPECT_EQ(store.FindStandardFolder("SITREP"), fs::path());

    SchemaManager::WriteScope scope(store);
    for (const char* const folder : {"", "..", "/data/..", "LOGPLAN/", "LOG\nPLAN"}) {
        store.Root().imports[0].folder = folder;
        EXPECT_EQ(store.FindStandardFolder("LOGPLAN"), fs::path()) << folder;
    }
}

}  // namespace
