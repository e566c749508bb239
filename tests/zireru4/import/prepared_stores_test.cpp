#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/exception.hpp>
#include <gmock/gmock.h>

#include "own_settings.h"
#include "runtime/platform/folders.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/import_schemas.h"
#include "zireru4/import/imported_standard.h"
#include "zireru4/standard_copy.h"
#include "zireru4/store/schema_folder_update.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

/// Prepared stores from another installation: the sample standard with a template of a user.
class ImportBin2Test : public testing::Test {
protected:
    ImportBin2Test() {
        LoadOwnSettings();
        const fs::path elsewhere = log_.Folder() / "elsewhere" / "schemas";
        const StandardCopy sample;
        const auto identity = ReadStandardInfo(sample.Schemas());
        BaselineImport import(BaselineFolderFor(identity, elsewhere));
        ImportSchemas(nullptr, import, identity, sample.Schemas());
        import.Accept();
        auto store = std::make_unique<SchemaManager>(AcceptedStore(import.BaselineFolder()));
        SchemaManager::WriteScope scope(*store);
        TemplateData& record = store->Root().AddTemplate(*store->Root().messages[0]);
        record.type = 'I';
        record.fileName = (store->BaselineFolder() / "templates" / "HUT REPORT.fmt").string();
        scope.Commit();
        fs::create_directories(store->BaselineFolder() / "templates");
        WriteWholeFile(store->BaselineFolder() / "templates" / "HUT REPORT.fmt", "text");
        store.reset();
        fs::rename(elsewhere / "huts_1.0_RARUVUZO", prepared_);
    }

    /// Leaves the import waiting.
    std::unique_ptr<SchemaManager> Import() {
        const auto import = ImportPreparedStores(prepared_, schemas_, [](const auto&) { return true; });
        import->Offer();
        return std::make_unique<SchemaManager>(WaitingStore(import->BaselineFolder()));
    }
    std::string Refusal() {
        return FailureOf([&] { Import(); });
    }

    const LogFile log_;
    const fs::path prepared_ = log_.Folder() / "prepared";
    const fs::path definition_ = prepared_ / "HUT_REPORT" / "standard.bin2";
    const fs::path schemas_ = log_.Folder() / "data" / "schemas";
};

TEST_F(ImportBin2Test, StoresFromAnotherPlaceWorkOnceTheyAreAccepted) {
    WriteWholeFile(prepared_ / "schemadata.unc2", "Of an import that waits over there");
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(prepared_)) {
        fs::permissions(entry.path(), fs::remove_perms | fs::owner_write);
    }
    const auto store = Import();
    EXPECT_FALSE(store->Root().isAccepted);
    EXPECT_FALSE(fs::exists(schemas_ / "prepared" / "schemadata.bin2"));

    store->Accept();
    EXPECT_EQ(store->Path(), schemas_ / "prepared" / "schemadata.bin2");
    EXPECT_TRUE(OpenStore<Definition::Standard>(store->FindStandardFolder("BED REQUEST") / "standard.bin2"));
    EXPECT_EQ(store->Root().messages[0]->templates.size(), 1u);
    EXPECT_THAT(ListFolder(schemas_ / "prepared" / "templates"), ElementsAre());
    EXPECT_THAT(ListFolder(prepared_ / "templates"), ElementsAre("HUT REPORT.fmt"));
}

TEST_F(ImportBin2Test, ARefusedFolderLeavesNothingBehind) {
    const std::string definition = ReadFileContents(definition_);
    WriteWholeFile(definition_, definition.substr(0, definition.size() / 2));
    EXPECT_EQ(Refusal(), "Cannot import .bin2 file. The file was created with another version of Dunex.");
    fs::remove(definition_);
    EXPECT_EQ(Refusal(), "Cannot import .bin2 file. The standard.bin2 file is missing.");
    WriteWholeFile(prepared_ / "schemadata.bin2", "");
    EXPECT_EQ(Refusal(), "Cannot import .bin2 file. The file was created with another version of Dunex.");
    fs::remove(prepared_ / "schemadata.bin2");
    EXPECT_EQ(Refusal(), "Cannot import .bin2 file. The schemadata.bin2 file is missing.");
    EXPECT_FALSE(fs::exists(schemas_));
}

TEST_F(ImportBin2Test, WhatIsThereAlreadyStays) {
    fs::create_directories(schemas_ / "prepared" / "something else");
    EXPECT_THROW(Import(), fs::filesystem_error);
    EXPECT_THROW(Import(), fs::filesystem_error);
    OpenStores stores;
    EXPECT_TRUE(SchemaFolderUpdate(stores, schemas_, nullptr).Run(true));
    EXPECT_THAT(ListFolder(schemas_ / "prepared"), ElementsAre("something else"));

    fs::create_directories(schemas_ / "huts_1.0_RARUVUZO");
    EXPECT_EQ(Refusal(), "Cannot import .bin2 file. The RARUVUZO_1.0 baseline is already imported. "
                         "Please delete it before proceeding.");
}

TEST_F(ImportBin2Test, TakesThePlaceOfADeletedBaseline) {
    for (const char* const folder : {"prepared", "huts_1.0_RARUVUZO"})
        EXPECT_TRUE(RightToUpdate(schemas_ / folder));  // its lock file stays behind
    EXPECT_NO_THROW(Import());
}

TEST_F(ImportBin2Test, FollowsOneThatWasKilledAtItsBeginning) {
    for (const char* const folder : {"prepared", "huts_1.0_RARUVUZO"}) {
        fs::create_directories(schemas_ / folder);
        EXPECT_TRUE(RightToUpdate(schemas_ / folder));
        WriteWholeFile(schemas_ / folder / "importing.unc2", "half a sto");
    }
    EXPECT_NO_THROW(Import());
}

}  // namespace
}  // namespace Zireru4
