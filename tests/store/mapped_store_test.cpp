#include "store/mapped_store.h"

#include <chrono>
#include <cstdint>
#include <fstream>
#include <thread>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include <dunex/internal_exception.h>

#include "full_disk.h"
#include "runtime/files.h"
#include "runtime/platform/folder_watch.h"
#include "runtime/temporary_directory.h"
#include "store/store_change.h"

using namespace Store;
namespace fs = boost::filesystem;

namespace {

struct Note {
    explicit Note(Heap* heap) : text(heap) {}

    Text text;
};

struct Notebook {
    static constexpr char kStoredAs[] = "Notebook";
    static constexpr std::uint32_t kLayout = 1;

    explicit Notebook(Heap* heap) : title(heap), notes(heap), pages(heap), index(heap) {}

    Text title;
    List<Ref<Note>> notes;
    List<std::int32_t> pages;
    TextMap<std::int32_t> index;
};

struct LargerNotebook : Notebook {
    static constexpr std::uint32_t kLayout = 2;
};

constexpr auto kRead = MappedStore::Access::Read, kWrite = MappedStore::Access::Write;

class MappedStoreTest : public testing::Test {
protected:
    /// A small finished store with one note.
    std::string MakeStore() {
        {
            const auto store = MappedStore::Create<Notebook>(file_, 20'000);
            auto& root = store->MakeRoot<Notebook>();
            root.notes.push_back(store->Make<Note>());
            root.notes.back()->text = "Buy flour";
        }
        return ReadFileContents(file_);
    }

    const TemporaryDirectory folder_;
    const fs::path file_ = folder_.GetPath() / "notebook.store";
};

TEST_F(MappedStoreTest, WhatWasMadeIsThereWhenTheStoreIsOpenedAgain) {
    MakeStore();
    const auto store = MappedStore::Open<Notebook>(file_, kRead);
    ASSERT_TRUE(store);
    EXPECT_EQ(store->DataVersion(), "ZOLT Dunex Version 5.7.1 (build 62)");
    ASSERT_TRUE(store->FindRoot<Notebook>());
    EXPECT_EQ(store->FindRoot<Notebook>()->notes.front()->text, "Buy flour");
    EXPECT_FALSE(MappedStore::Open<Notebook>(folder_.GetPath() / "other.store", kRead));
}

TEST_F(MappedStoreTest, OnlyAFileThatIsWholeAndFinishedIsOpened) {
    const std::string whole = MakeStore();
    const auto opens = [&](const std::string& content) {
        std::ofstream(file_.string(), std::ios::binary) << content;
        return MappedStore::Open<Notebook>(file_, kRead) != nullptr;
    };

    EXPECT_TRUE(opens(whole));
    for (const std::size_t length : {0, 1, 40, 4095, 4096, 4097, 10'000, 19'999}) {
        EXPECT_FALSE(opens(whole.substr(0, length))) << length << " bytes";
    }
    EXPECT_FALSE(opens(whole + '\0'));
    EXPECT_FALSE(opens(std::string(20'000, 'x')));
    for (std::size_t position = 0; position < whole.size(); position += position < 64 ? 1 : 311) {
        std::string changed = whole;
        changed[position] = static_cast<char>(changed[position] ^ 1);
        EXPECT_FALSE(opens(changed)) << "byte " << position;
    }

    // What a writer leaves that is killed.
    std::ofstream(file_.string(), std::ios::binary) << whole;
    const auto writer = MappedStore::Open<Notebook>(file_, kWrite);
    ASSERT_TRUE(writer);
    EXPECT_FALSE(MappedStore::Open<Notebook>(file_, kRead));
    writer->Seal();
    EXPECT_TRUE(MappedStore::Open<Notebook>(file_, kRead));
}

TEST_F(MappedStoreTest, AStoreOfAnotherLayoutIsNotOpened) {
    MakeStore();
    EXPECT_FALSE(MappedStore::Open<LargerNotebook>(file_, kRead));
    EXPECT_TRUE(MappedStore::Open<Notebook>(file_, kRead));

    // The number is there before the root is.
    MappedStore::Create<LargerNotebook>(file_, 20'000).reset();
    EXPECT_TRUE(MappedStore::Open<LargerNotebook>(file_, kWrite));
    EXPECT_FALSE(MappedStore::Open<Notebook>(file_, kWrite));
}

/// "notebook.store" is what this has written with Boost 1.74.
void WriteErrands(const fs::path& file) {
    const auto store = MappedStore::Create<Notebook>(file, 20'000);
    auto& root = store->MakeRoot<Notebook>();
    root.title = "Errands";
    for (const char* text :
         {"Sweep the yard", "", "Buy flour, and enough of it for all the bread of the week"}) {
        root.notes.push_back(store->Make<Note>());
        root.notes.back()->text = text;
    }
    for (const char* word :
         {"yard", "flour", "bread", "a word that is too long for the place of a short text"}) {
        root.index.emplace(Text(store->GetHeap(), word), static_cast<int>(root.index.size()));
    }
    Destroy(store->GetHeap(), root.notes.at(1).get());
    root.notes.erase(root.notes.begin() + 1);
    store->ShrinkToFit();
}

TEST_F(MappedStoreTest, OutlivesAnUpgradeOfTheSystem) {
    const fs::path older = folder_.GetPath() / "older.store";
    fs::copy_file(DUNEX_SOURCE_DIR "/tests/store/notebook.store", older);
    WriteErrands(file_);
    for (const fs::path& file : {file_, older}) {
        SCOPED_TRACE(file);
        auto store = MappedStore::Open<Notebook>(file, kRead);
        ASSERT_TRUE(store) << "kBoostLayout in mapped_store.cpp says what to do about a new version of Boost";
        for (int changes = 0; changes < 3; ++changes) {
            const auto& root = *store->FindRoot<Notebook>();
            EXPECT_EQ(root.title, "Errands");
            EXPECT_EQ(root.notes.at(1)->text, "Buy flour, and enough of it for all the bread of the week");
            EXPECT_EQ(root.index.find(std::string_view("flour"))->second, 1);
            EXPECT_EQ(root.pages.size(), changes * 10'000u);

            StoreChange change(store);
            auto& changed = *store->FindRoot<Notebook>();
            changed.pages.resize(changed.pages.size() + 10'000);
            Destroy(store->GetHeap(), changed.notes.at(0).get());
            changed.notes.at(0) = store->Make<Note>();
            change.Commit(file);
        }
    }
}

TEST_F(MappedStoreTest, AChangeReachesTheFileWhollyOrNotAtAll) {
    MakeStore();
    std::unique_ptr<MappedStore> store = MappedStore::Open<Notebook>(file_, kRead);
    const auto titleInFile = [&] {
        return std::string(MappedStore::Open<Notebook>(file_, kRead)->FindRoot<Notebook>()->title);
    };
    const auto title = [&] { return store->FindRoot<Notebook>()->title.View(); };
    {
        const StoreChange givenUp(store);
        store->FindRoot<Notebook>()->title = "Draft";
        EXPECT_EQ(titleInFile(), "");
    }
    EXPECT_EQ(title(), "");
    {
        StoreChange change(store);
        store->FindRoot<Notebook>()->title = "Errands";
        change.Commit(file_);
        EXPECT_EQ(titleInFile(), "Errands");
    }
    EXPECT_EQ(title(), "Errands");
    EXPECT_FALSE(store->IsReplaced());
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_.GetPath()), {}), 1);
}

/// As cp does, which replaces no file.
TEST_F(MappedStoreTest, IsReplacedWhenABackupIsWrittenIntoItsFile) {
    MakeStore();
    fs::last_write_time(file_, 1'000'000'000);
    const auto store = MappedStore::Open<Notebook>(file_, kRead);
    EXPECT_FALSE(store->IsReplaced());
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // times of files go on in steps
    std::fstream(file_.string(), std::ios::binary | std::ios::in | std::ios::out) << "Dunex";
    fs::last_write_time(file_, 1'000'000'000);
    EXPECT_TRUE(store->IsReplaced());
}

TEST_F(MappedStoreTest, ChangesAreSeenAlsoAfterItsFolderWasAway) {
    MakeStore();
    const auto store = MappedStore::Open<Notebook>(file_, kRead);
    std::uint64_t seen = 0;
    const auto isReplaced = [&] { return FolderWatch::Instance().HasChanged(seen) && store->IsReplaced(); };
    EXPECT_FALSE(isReplaced());
    const fs::path away = folder_.GetPath().string() + ".away";
    fs::rename(folder_.GetPath(), away);
    EXPECT_TRUE(isReplaced());
    fs::rename(away, folder_.GetPath());
    EXPECT_FALSE(isReplaced());
    MakeStore();
    EXPECT_TRUE(isReplaced());
}

TEST_F(MappedStoreTest, AFullStoreGrowsWhileItsObjectsStayWhereTheyAre) {
    constexpr int kNumbers = 3'000'000;
    const std::string longText(40'000'000, 'x');
    {
        const auto store = MappedStore::Create<Notebook>(file_, 15'000'000);
        auto& root = store->MakeRoot<Notebook>();
        for (int number = 0; number < kNumbers; ++number) root.pages.push_back(number);
        auto* note = store->Make<Note>();
        note->text = longText;
        EXPECT_EQ(root.pages.back(), kNumbers - 1);
        EXPECT_EQ(&root, store->FindRoot<Notebook>());

        Destroy(store->GetHeap(), note);
        root.pages = List<std::int32_t>(HeapOf(root.pages));
        store->ShrinkToFit();
        EXPECT_LT(fs::file_size(file_), 100'000u);
        root.title = longText;
    }
    const auto store = MappedStore::Open<Notebook>(file_, kRead);
    ASSERT_TRUE(store);
    EXPECT_EQ(store->FindRoot<Notebook>()->title, longText);
}

TEST_F(MappedStoreTest, ShrinkingLeavesATenthFree) {
    const auto store = MappedStore::Create<Notebook>(file_, 15'000'000);
    store->MakeRoot<Notebook>().title = std::string(2'000'000, 'x');
    store->ShrinkToFit();
    EXPECT_NEAR(static_cast<double>(fs::file_size(file_)), 2'200'000, 20'000);
    EXPECT_NEAR(static_cast<double>(store->GetHeap()->get_free_memory()), 200'000, 20'000);
}

TEST_F(MappedStoreTest, OnAFullDiskTheBuilderGetsAnExceptionAndKeepsWhatItHas) {
    const FullDisk disk(1'000'000);
    EXPECT_THROW(MappedStore::Create<Notebook>(folder_.GetPath() / "large.tmp", 15'000'000), ZOLT::Exception);
    EXPECT_FALSE(fs::exists(folder_.GetPath() / "large.tmp"));
    {
        const auto store = MappedStore::Create<Notebook>(file_, 500'000);
        auto& root = store->MakeRoot<Notebook>();
        root.title = "before";
        EXPECT_THROW(root.title = std::string(2'000'000, 'x'), ZOLT::Exception);
        EXPECT_EQ(root.title, "before");
    }
    EXPECT_TRUE(MappedStore::Open<Notebook>(file_, kRead));
}

}  // namespace
