#include "zireru4/import/schema_set.h"

#include <gtest/gtest.h>

#include "runtime/files.h"
#include "runtime/temporary_directory.h"

namespace Zireru4 {
namespace {

TEST(SchemaFiles, AreFoundByExactNameFirstThenWithoutRegardToCase) {
    const TemporaryDirectory directory;
    const boost::filesystem::path& folder = directory.GetPath();
    for (const char* name : {"FIELDS.XSD", "fields.xsd", "Composites.xsd", "MESSAGES.XSD"})
        WriteWholeFile(folder / name, "");

    const SchemaFiles some = FindSchemaFiles(folder);
    EXPECT_EQ(some.fields, folder / "fields.xsd");
    EXPECT_EQ(some.composites, folder / "Composites.xsd");
    EXPECT_EQ(some.sets, "");
    EXPECT_EQ(some.messages, folder / "MESSAGES.XSD");
    EXPECT_FALSE(some.AreComplete());

    WriteWholeFile(folder / "sets.xsd", "");
    EXPECT_TRUE(FindSchemaFiles(folder).AreComplete());
}

}  // namespace
}  // namespace Zireru4
