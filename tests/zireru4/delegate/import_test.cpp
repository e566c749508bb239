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

TEST(Import, TellsTheHostWhyNothingWasImported) {
    AcceptedStandard standard;
    const auto status = [&](const fs::path& file, bool commit = false) {
        CatalogueList imported;
        return standard.BackEnd().ImportFile(nullptr, file.c_str(), commit, imported);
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
    std::string identity;
    EXPECT_EQ(standard.BackEnd().GetSchemaIdentity((same.Schemas() / "sets.xsd").c_str(), identity), 0);
    EXPECT_EQ(identity, "huts_1.0_RARUVUZO");
}

}  // namespace
}  // namespace Dunex::Engine
