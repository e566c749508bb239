#include "zireru4/store/baseline_import.h"

#include <gmock/gmock.h>

#include "full_disk.h"
#include "own_mounts.h"
#include "process.h"
#include "runtime/platform/folders.h"
#include "zireru4/store/baseline_fixture.h"
#include "zireru4/store/import_order.h"

using namespace Zireru4;
namespace fs = boost::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class BaselineImportTest : public BaselineTest {
protected:
    void Accept(const std::string& message, const std::string& text) {
        BaselineImport import(baseline_);
        AddMessage(import, message, text);
        import.Accept();
    }
};

TEST_F(BaselineImportTest, CountsWhenItIsAcceptedAndLeavesTheOldDefinitionToCallsThatHaveBegun) {
    Accept("LOGPLAN", "first");
    const auto store = Open(store_);
    const fs::path before = store->FindStandardFolder("LOGPLAN");
    {
        BaselineImport import(baseline_);
        AddMessage(import, "SITREP", "other");
        AddMessage(import, "LOGPLAN", "second");
        EXPECT_FALSE(store->Refresh());
        import.Accept();
    }
    EXPECT_EQ(ReadFileContents(before / "standard.bin2"), "first");
    EXPECT_TRUE(store->Refresh());
    EXPECT_EQ(Definition(*store, "LOGPLAN"), "second");
    EXPECT_EQ(Definition(*store, "SITREP"), "other");
    EXPECT_EQ(store->Root().templateCounter, 2);
    EXPECT_EQ(ReadFileContents(baseline_ / "import_order.txt"),
              "SITREP\tSITREP\tSITREP\nLOGPLAN.1\tLOGPLAN\tLOGPLAN\n");

    Accept("LOGPLAN", "third");
    EXPECT_FALSE(fs::exists(before));
    EXPECT_EQ(ReadFileContents(baseline_ / "LOGPLAN.1" / "standard.bin2"), "second");
}

TEST_F(BaselineImportTest, CountsAlsoWhereOldFoldersCannotBeRenamedOrRemoved) {
    Accept("LOGPLAN", "first");
    const auto beginContainer = [&] { ASSERT_TRUE(TakeFromImage(schemas_, folder_.GetPath() / "layers")); };
    if (!Process(beginContainer).Succeeds()) GTEST_SKIP() << "cannot mount here";
    const auto importThrice = [&] {
        for (const std::string text : {"second", "third", "fourth"}) {
            Accept("LOGPLAN", text);
            EXPECT_EQ(Definition(*Open(store_), "LOGPLAN"), text);
        }
    };
    Process container([&] {
        beginContainer();
        importThrice();
        EXPECT_EQ(ListFolders(baseline_).size(), 2);
    });
    EXPECT_TRUE(container.Succeeds());
    Process networkDrive([&] {
        ASSERT_TRUE(BeginOwnMounts() && MountInside(baseline_ / "LOGPLAN" / "in use"));
        importThrice();
    });
    EXPECT_TRUE(networkDrive.Succeeds());
    Accept("LOGPLAN", "fifth");
    EXPECT_EQ(ListFolders(baseline_).size(), 2);
}

TEST_F(BaselineImportTest, ChangesNothingWhenItIsNotFinished) {
    const auto fail = [&] {
        BaselineImport import(baseline_);
        AddMessage(import, "SITREP", "half");
        AddMessage(import, "LOGPLAN", "half");
        const auto refuse = [](const fs::path&) -> std::vector<std::string> {
            throw std::runtime_error("refused");
        };
        import.Add("OPORD", refuse);
    };
    EXPECT_THROW(fail(), std::runtime_error);
    EXPECT_FALSE(fs::exists(baseline_));

    Accept("LOGPLAN", "text");
    const auto waiting = ImportMessage(baseline_, "OPORD", "waits");
    const auto before = ListFolder(baseline_);
    EXPECT_THROW(fail(), std::runtime_error);
    EXPECT_EQ(ListFolder(baseline_), before);
    {
        const FullDisk disk(5'000);
        EXPECT_THROW(BaselineImport import(baseline_), ZOLT::Exception);
    }
    EXPECT_EQ(ListFolder(baseline_), before);
    waiting->Accept();
    EXPECT_EQ(Definition(*waiting, "OPORD"), "waits");
    EXPECT_EQ(Definition(*waiting, "LOGPLAN"), "text");
}

TEST_F(BaselineImportTest, TakesOverWhatHostsHaveChangedWhileItWaited) {
    Accept("LOGPLAN", "text");
    Accept("SITREP", "text");
    const auto import = ImportMessage(baseline_, "SITREP", "next");
    {
        const auto store = Open(store_);
        SchemaManager::WriteScope scope(*store);
        for (const auto& message : store->Root().messages) {
            message->state = RecordState::SetAside;
            message->validTo = 1234;
            store->Root().AddTemplate(*message).type = 'I';
        }
        scope.Commit();
    }
    import->Accept();
    const SchemaData& baseline = import->Root();
    EXPECT_EQ(baseline.FindMessage("LOGPLAN")->state, RecordState::SetAside);
    EXPECT_EQ(baseline.FindMessage("SITREP")->state, RecordState::Active) << "it has come again";
    for (const auto& message : baseline.messages) {
        EXPECT_EQ(message->validTo, 1234);
        EXPECT_EQ(message->templates.size(), 2u);
    }
}

TEST_F(BaselineImportTest, AnotherOfferShowsWhatHostsHaveChangedSinceTheFirst) {
    Accept("LOGPLAN", "text");
    const auto first = ImportMessage(baseline_, "SITREP", "waits");
    {
        const auto store = Open(store_);
        SchemaManager::WriteScope scope(*store);
        store->Root().FindMessage("LOGPLAN")->state = RecordState::SetAside;
        scope.Commit();
    }
    const auto second = ImportMessage(baseline_, "OPORD", "waits, too");
    EXPECT_EQ(second->Root().FindMessage("LOGPLAN")->state, RecordState::SetAside);
    EXPECT_EQ(second->Root().FindMessage("SITREP")->state, RecordState::Active);
}

TEST_F(BaselineImportTest, GoesWhenItWasOnlyOfferedAndGivesWay) {
    for (const bool isKnown : {false, true}) {
        if (isKnown) Accept("LOGPLAN", "text");
        const auto before = ListFolders(baseline_);
        for (const std::string text : {"first", "second", "third"}) {
            for (const char* const message : {"LOGPLAN", "SITREP"}) ImportMessage(baseline_, message, text);
            EXPECT_EQ(ListFolders(baseline_).size(), before.size() + 2) << text;
        }
        const auto waiting = Open(WaitingStore(baseline_));
        for (const char* const message : {"LOGPLAN", "SITREP"})
            EXPECT_EQ(Definition(*waiting, message), "third");
        EXPECT_EQ(waiting->GiveUpWaiting(), isKnown);
        EXPECT_EQ(ListFolders(baseline_), before);
    }
}

TEST_F(BaselineImportTest, WhenOfferedRemovesNothingThatCountsOrHasCountedJustBefore) {
    Accept("LOGPLAN", "first");
    const std::string firstOrder = ReadFileContents(baseline_ / kImportOrderFile);
    Accept("LOGPLAN", "second");
    const auto before = ListFolders(baseline_);
    const auto offer = [&] {
        for (int i = 0; i < 3; ++i) ImportMessage(baseline_, "LOGPLAN", "offered");
        Open(WaitingStore(baseline_))->GiveUpWaiting();
        EXPECT_EQ(ListFolders(baseline_), before);
    };
    offer();
    WriteWholeFile(baseline_ / kImportOrderFile, firstOrder);  // who accepted it was killed right then
    offer();
    EXPECT_EQ(Definition(*Open(store_), "LOGPLAN"), "second");

    // The store of a copy that arrives file by file may be the last one.
    UpdateImportOrder(baseline_);
    ImportMessage(baseline_, "LOGPLAN", "offered");
    fs::rename(store_, folder_.GetPath() / "arrives");
    offer();
    fs::rename(folder_.GetPath() / "arrives", store_);
    EXPECT_EQ(Definition(*Open(store_), "LOGPLAN"), "second");
}

TEST_F(BaselineImportTest, BringsNothingOfADeletedBaselineBack) {
    Accept("LOGPLAN", "text");
    const auto user = Open(store_);
    fs::create_directories(baseline_ / "templates");
    Open(store_)->MarkDeleted();
    EXPECT_TRUE(IsImportOrderEmpty(baseline_));
    user->Refresh();
    EXPECT_THAT(user->Root().messages, IsEmpty());

    Accept("SITREP", "text");
    user->Refresh();
    EXPECT_EQ(user->Root().messages.size(), 1u);
    EXPECT_FALSE(fs::exists(baseline_ / "templates"));
    Accept("SITREP", "next");
    EXPECT_FALSE(fs::exists(baseline_ / "LOGPLAN"));
}

TEST_F(BaselineImportTest, AFolderIsNotTakenTwice) {
    fs::create_directories(baseline_ / "LOGPLAN" / "notes of a host");
    Accept("LOGPLAN", "text");
    Accept("templates", "text");
    Accept("OPORD", "text");
    EXPECT_THAT(ListFolder(baseline_), ElementsAre("LOGPLAN", "LOGPLAN.1", "OPORD", "import_order.txt",
                                                   "schemadata.bin2", "templates.1"));
}

TEST_F(BaselineImportTest, AFolderIsNotNamedLikeOneThatIsHalfMade) {
    const std::string names[] = {"PLAN.new", "PLAN.tmp", "PLAN.unc2"};
    for (const std::string& name : names) Accept(name, "text");
    const auto store = Open(store_);
    const std::set<std::string> imports = FoldersOf(store->Root().imports);
    EXPECT_THAT(imports, ElementsAre("PLAN.new.1", "PLAN.tmp.1", "PLAN.unc2.1"));
    RemoveStages(baseline_, imports);
    for (const std::string& name : names) EXPECT_EQ(Definition(*store, name), "text");

    fs::rename(baseline_ / "PLAN.new.1", baseline_ / "PLAN.new");  // as older engines name it
    RemoveStages(baseline_, {"PLAN.new"});
    EXPECT_TRUE(fs::exists(baseline_ / "PLAN.new"));
}

}  // namespace
