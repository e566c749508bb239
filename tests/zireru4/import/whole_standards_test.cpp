#include <string>

#include <gmock/gmock.h>

#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

const boost::filesystem::path kSource = DUNEX_SOURCE_DIR;
const boost::filesystem::path kSmallStandard = kSource / "tests/zireru4/import/small_standard";

/// The definition that the schemas of a folder make. None of them may lead to a report.
std::string ImportWithoutReport(const boost::filesystem::path& folder) {
    ImportedStandard standard;
    standard.Folder(folder);
    EXPECT_THAT(standard.Reports(), testing::IsEmpty());
    EXPECT_THAT(standard.LogMessages(), testing::IsEmpty());
    return Definition::DefinitionText::Of(standard.Root());
}

TEST(WholeStandards, BecomeDefinitions) {
    EXPECT_EQ(ImportWithoutReport(kSmallStandard), ReadFileContents(kSmallStandard / "definition.txt"));
}

TEST(WholeStandards, ImportTheSampleWithoutAReport) {
    const std::string sample = ImportWithoutReport(kSource / "examples/standard/schema");
    for (const char* const message : {"\nHUT REPORT ", "\nBED REQUEST ", "\nSUPPLY ORDER "})
        EXPECT_THAT(sample, testing::HasSubstr(message));
}

}  // namespace
}  // namespace Zireru4
