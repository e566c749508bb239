#include <map>

#include <boost/filesystem/directory.hpp>
#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

/// Agrees to go on a number of times.
struct Patience : MtfProgress {
    explicit Patience(int itsSteps) : steps(itsSteps) {}
    bool Report(int step, const char*) override { return step == 5 && steps-- > 0; }
    int steps;
};

class ExportTest : public testing::Test {
protected:
    /// What an export writes: the content of each file.
    std::map<std::string, std::string> Export(AcceptedStandard& standard, const BackEnd::Texts& items = {}) {
        const TemporaryDirectory folder;
        missing_ = standard.BackEnd().ExportToFolder(folder.GetPath(), items, unused_, progress_, proceed_);
        std::map<std::string, std::string> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder.GetPath())) {
            if (!fs::is_regular_file(entry.path())) continue;
            files[entry.path().lexically_relative(folder.GetPath()).string()] =
                ReadFileContents(entry.path());
        }
        return files;
    }

    BackEnd::Texts missing_, unused_;
    MtfProgress* progress_ = nullptr;
    bool proceed_ = true;
};

TEST_F(ExportTest, AnotherInstallationCanImportTheSchemas) {
    AcceptedStandard standard;
    const auto files = Export(standard);
    EXPECT_THAT(missing_, IsEmpty());
    ASSERT_THAT(files, SizeIs(5));
    EXPECT_TRUE(files.count("schemas/huts_1.0_RARUVUZO/import_order.txt"));

    StandardCopy copy;
    for (const char* name : {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"}) {
        const std::string& exported = files.at("schemas/huts_1.0_RARUVUZO/HUT_REPORT/" + std::string(name));
        EXPECT_EQ(exported, ReadFileContents(copy.Schemas() / name));
        WriteWholeFile(copy.Schemas() / name, exported);
    }
    AcceptedStandard elsewhere(copy);
    EXPECT_EQ(Export(elsewhere), files);
}

TEST_F(ExportTest, KnowsWhatAnotherProcessHasInstalled) {
    AcceptedStandard standard;
    StandardCopy inns;
    inns.Replace("messages.xsd", "urn:huts:", "urn:inns:");
    Zireru4BackEnd other;
    ASSERT_EQ(ImportFile(other, inns.File(), true), 0);
    EXPECT_THAT(Export(standard), SizeIs(10));
    EXPECT_THAT(missing_, IsEmpty());
}

TEST_F(ExportTest, OnlyMessagesThatAreSelectedAndActiveCount) {
    AcceptedStandard standard;
    const std::string id = AcceptedStandard::Id();
    EXPECT_THAT(Export(standard, {id + ":BED REQUESTRARUVUZO 1.0"}), SizeIs(5));
    EXPECT_THAT(Export(standard, {id + ":BED REQUEST:RARUVUZO 1.0"}), IsEmpty());

    fs::remove_all(standard.SchemaFolder() / "huts_1.0_RARUVUZO" / "HUT_REPORT" / "backup");
    EXPECT_THAT(Export(standard), IsEmpty());
    EXPECT_THAT(missing_,
                ElementsAre("RARUVUZO HUT REPORT", "RARUVUZO BED REQUEST", "RARUVUZO SUPPLY ORDER"));

    const auto message = boost::make_shared<MtfMfmMessageTree>();
    message->mtfId = "BED REQUEST";
    message->state = 2;
    const auto catalogue = boost::make_shared<MtfMfmLmcList>();
    catalogue->zoroId = id;
    catalogue->state = 1;
    catalogue->messages = {message};
    EXPECT_EQ(standard.BackEnd().SaveAllZoroList({catalogue}), 0);
    Export(standard);
    EXPECT_THAT(missing_, ElementsAre("RARUVUZO HUT REPORT", "RARUVUZO SUPPLY ORDER"));

    catalogue->state = 2;
    EXPECT_EQ(standard.BackEnd().SaveAllZoroList({catalogue}), 0);
    Export(standard);
    EXPECT_THAT(missing_, IsEmpty());
}

TEST_F(ExportTest, NamesWhatItLeavesOut) {
    AcceptedStandard standard;
    const fs::path kept = standard.SchemaFolder() / "huts_1.0_RARUVUZO" / "HUT_REPORT" / "backup";
    WriteWholeFile(kept / "sets.xsd.gz", "damaged");
    EXPECT_THAT(Export(standard), IsEmpty());
    EXPECT_THAT(missing_, SizeIs(3)) << "a standard without its sets cannot be imported";

    const fs::path unreadable = standard.SchemaFolder() / "huts_2.0_RARUVUZO";
    fs::create_directory(unreadable);
    WriteWholeFile(unreadable / "schemadata.bin2", "damaged");
    WriteWholeFile(Zireru4::LockFileOf(unreadable), "");
    Export(standard, {"urn:huts:mtf:RARUVUZO:2.0:HUT REPORTRARUVUZO 2.0"});
    EXPECT_THAT(missing_, ElementsAre("huts_2.0_RARUVUZO"));
    Export(standard, {"urn:huts:mtf:RARUVUZO:3.0:HUT REPORTRARUVUZO 3.0"});
    EXPECT_THAT(missing_, IsEmpty());
}

TEST_F(ExportTest, TheHostMayStopIt) {
    AcceptedStandard standard;
    fs::remove_all(standard.SchemaFolder() / "huts_1.0_RARUVUZO" / "HUT_REPORT" / "backup");
    Patience two(2), three(3);
    progress_ = &two;
    Export(standard);
    EXPECT_FALSE(proceed_);
    EXPECT_THAT(missing_, IsEmpty());
    progress_ = &three;
    Export(standard);
    EXPECT_TRUE(proceed_);
    EXPECT_THAT(missing_, SizeIs(3));
}

}  // namespace
}  // namespace Dunex::Engine
