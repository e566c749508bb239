#include "zireru4/store/mapped_store.h"

#include <fstream>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include <dunex/internal_exception.h>

#include "full_disk.h"
#include "runtime/files.h"
#include "runtime/temporary_directory.h"
#include "zireru4/store/records.h"

using namespace Zireru4;
namespace fs = boost::filesystem;

namespace {

constexpr auto kRead = MappedStore::Access::Read, kWrite = MappedStore::Access::Write;

class MappedStoreTest : public testing::Test {
protected:
    /// A small finished store with one message.
    std::string MakeStore() {
        {
            const auto store = MappedStore::Create(file_, 20'000);
            auto& root = store->MakeRoot<SchemaData>();
            root.messages.push_back(store->Make<MessageData>());
            root.messages.back()->name = "LOGPLAN";
        }
        return ReadFileContents(file_);
    }

    const TemporaryDirectory folder_;
    const fs::path file_ = folder_.GetPath() / "schemadata.bin2";
};

TEST_F(MappedStoreTest, WhatWasMadeIsThereWhenTheStoreIsOpenedAgain) {
    MakeStore();
    const auto store = MappedStore::Open(file_, kRead);
    ASSERT_TRUE(store);
    EXPECT_EQ(store->DataVersion(), "ZOLT Dunex Version 5.7.1 (build 62)");
    ASSERT_TRUE(store->FindRoot<SchemaData>());
    EXPECT_EQ(store->FindRoot<SchemaData>()->FindMessage("logplan")->name, "LOGPLAN");
    EXPECT_FALSE(MappedStore::Open(folder_.GetPath() / "other.bin2", kRead));
}

TEST_F(MappedStoreTest, OnlyAFileThatIsWholeAndFinishedIsOpened) {
    const std::string whole = MakeStore();
    const auto opens = [&](const std::string& content) {
        std::ofstream(file_.string(), std::ios::binary) << content;
        return MappedStore::Open(file_, kRead) != nullptr;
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
    const auto writer = MappedStore::Open(file_, kWrite);
    ASSERT_TRUE(writer);
    EXPECT_FALSE(MappedStore::Open(file_, kRead));
    writer->Seal();
    EXPECT_TRUE(MappedStore::Open(file_, kRead));
}

TEST_F(MappedStoreTest, AFullStoreGrowsWhileItsObjectsStayWhereTheyAre) {
    constexpr int kNumbers = 3'000'000;
    const std::string longText(40'000'000, 'x');
    {
        const auto store = MappedStore::Create(file_, 15'000'000);
        auto& root = store->MakeRoot<SchemaData>();
        auto* fields = store->Make<IdentifyingFields>();
        for (int number = 0; number < kNumbers; ++number) fields->freeText.push_back(number);
        auto* record = store->Make<TemplateData>();
        record->description = longText;
        EXPECT_EQ(fields->freeText.back(), kNumbers - 1);
        EXPECT_EQ(&root, store->FindRoot<SchemaData>());

        Heap* heap = store->Buffer().get_segment_manager();
        Destroy(heap, fields);
        Destroy(heap, record);
        store->ShrinkToFit();
        EXPECT_LT(fs::file_size(file_), 100'000u);
        root.description = longText;
    }
    const auto store = MappedStore::Open(file_, kRead);
    ASSERT_TRUE(store);
    EXPECT_EQ(store->FindRoot<SchemaData>()->description, longText);
}

TEST_F(MappedStoreTest, ShrinkingLeavesATenthFree) {
    const auto store = MappedStore::Create(file_, 15'000'000);
    store->MakeRoot<SchemaData>().description = std::string(2'000'000, 'x');
    store->ShrinkToFit();
    EXPECT_NEAR(static_cast<double>(fs::file_size(file_)), 2'200'000, 20'000);
    EXPECT_NEAR(static_cast<double>(store->Buffer().get_free_memory()), 200'000, 20'000);
}

TEST_F(MappedStoreTest, OnAFullDiskTheBuilderGetsAnExceptionAndKeepsWhatItHas) {
    const FullDisk disk(1'000'000);
    EXPECT_THROW(MappedStore::Create(folder_.GetPath() / "large.tmp", 15'000'000), ZOLT::Exception);
    EXPECT_FALSE(fs::exists(folder_.GetPath() / "large.tmp"));
    {
        const auto store = MappedStore::Create(file_, 500'000);
        auto& root = store->MakeRoot<SchemaData>();
        root.description = "before";
        EXPECT_THROW(root.description = std::string(2'000'000, 'x'), ZOLT::Exception);
        EXPECT_EQ(root.description, "before");
    }
    EXPECT_TRUE(MappedStore::Open(file_, kRead));
}

}  // namespace
