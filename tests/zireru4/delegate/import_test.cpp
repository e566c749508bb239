#include <gmock/gmock.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;
using testing::Contains;
using testing::HasSubstr;

TEST(Import, LeavesOneLineInTheLog) {
    const AcceptedStandard standard;
    EXPECT_THAT(standard.Log(), testing::ElementsAre(HasSubstr("Import schema, File: ")));
}

TEST(Import, TakesTheDefaultVariablesBesideTheFolderHoweverItIsNamed) {
    for (const char* const name : {"./messages.xsd", "../schema/./messages.xsd"}) {
        const OwnSchemaFolder folder;
        const StandardCopy standard;
        Zireru4Delegate().ImportFile(nullptr, standard.Schemas() / name, true);
        EXPECT_TRUE(exists(folder.Path() / "huts_1.0_RARUVUZO" / "HUT_REPORT" / "Zolt-Default-Variables.xml"))
            << name;
    }
}

TEST(Import, TellsTheHostWhyNothingWasImported) {
    AcceptedStandard standard;
    const auto status = [&](const fs::path& file, bool commit = false) {
        return standard.BackEnd().ImportFile(nullptr, file, commit).status;
    };
    const StandardCopy same;
    EXPECT_EQ(status(same.File()), 24);
    EXPECT_EQ(status(same.File(), true), 0);
    EXPECT_EQ(status(same.Schemas() / "none.xsd"), 1);
    EXPECT_EQ(status(same.Schemas()), 1);
    EXPECT_EQ(status(standard.SchemaFolder() / "huts_1.0_RARUVUZO" / "schemadata.bin2"), 1);
    EXPECT_THAT(standard.Log(), Contains(HasSubstr("Skipping import from non-existing path")));
    EXPECT_THAT(standard.Log(), Contains(HasSubstr("(Import: 0, Manager: 0)")));

    fs::rename(same.Schemas() / "messages.xsd", same.Schemas() / "MESSAGES.XSD");
    EXPECT_EQ(status(same.Schemas() / "MESSAGES.XSD"), 24);
    EXPECT_EQ(standard.BackEnd().GetSchemaIdentity(same.Schemas() / "sets.xsd").result, "huts_1.0_RARUVUZO");
}

TEST(Import, KnowsWhatAnotherProcessHasInstalledAndDeleted) {
    StandardCopy inns;
    for (const char* const file : {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"}) {
        inns.Replace(file, "urn:huts:", "urn:inns:");
    }
    AcceptedStandard standard(inns);
    Zireru4Delegate other;
    const StandardCopy huts;
    ASSERT_EQ(other.ImportFile(nullptr, huts.File(), true).status, 0);
    EXPECT_EQ(standard.BackEnd().ImportFile(nullptr, huts.File(), false).status, 24);

    CatalogueList old = standard.BackEnd().GetAllZoroList().result;
    ASSERT_EQ(old.size(), 2U);
    ASSERT_EQ(other.DeleteZoro(AcceptedStandard::Id()), 0);
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(standard.BackEnd().SaveAllZoroList(old), 0);
        standard.BackEnd().Refresh();
    }
    standard.BackEnd().UpdateSchemas(nullptr);
    EXPECT_EQ(standard.BackEnd().GetAllZoroList().result.size(), 1U);
}

TEST(Import, LeavesDefinitionsInUseUntilOthersAreAccepted) {
    AcceptedStandard standard;
    // Names the folder of the definition that counts, and the message in it.
    const auto page = [&](const std::string& message) {
        const MsgId id = AcceptedStandard::Message(message);
        const fs::path file = standard.BackEnd().GetHelpPath(&id, nullptr, nullptr).result;
        return (file.parent_path().filename() / file.stem()).string();
    };
    StandardCopy roof;  // brings a message of the sample with another definition
    roof.RenameMessages("ROOF", "LADDER", "BED REQUEST");
    const auto importRoof = [&](bool accept) {
        return standard.BackEnd().ImportFile(nullptr, roof.File(), accept).status;
    };

    ASSERT_EQ(importRoof(false), 0);
    EXPECT_EQ(page("BED REQUEST"), "HUT_REPORT/messagesBedRequest");
    EXPECT_EQ(page("LADDER"), "1.0/messages");
    ASSERT_EQ(importRoof(true), 0);
    EXPECT_EQ(page("BED REQUEST"), "ROOF/messagesSupplyOrder");
    EXPECT_EQ(page("LADDER"), "ROOF/messagesBedRequest");
    EXPECT_EQ(page("HUT REPORT"), "HUT_REPORT/messagesHutReport");
}

}  // namespace
}  // namespace Dunex::Engine
