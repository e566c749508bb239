#include "runtime/platform/folders.h"

#include <fstream>

#include <boost/filesystem/operations.hpp>
#include <gmock/gmock.h>

#include "../log_file.h"
#include "runtime/platform/dynamic_library.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

TEST(Folders, ListsNamesAndFindsThemIgnoringCase) {
    const TemporaryDirectory folder;
    const boost::filesystem::path& path = folder.GetPath();
    for (const char* name : {"b", "Fields.XSD", "FIELDS.xsd", "a"}) std::ofstream((path / name).c_str());
    EXPECT_THAT(ListFolder(path), ElementsAre("FIELDS.xsd", "Fields.XSD", "a", "b"));
    EXPECT_EQ(FindFileIgnoringCase(path, "Fields.XSD"), path / "Fields.XSD");
    EXPECT_EQ(FindFileIgnoringCase(path, "fields.xsd"), path / "FIELDS.xsd");
    EXPECT_EQ(FindFileIgnoringCase(path, "sets.xsd"), "");

    EXPECT_THAT(ListFolder(path / "missing"), IsEmpty());
    EXPECT_THROW(ListFolder(path / "a"), ZOLT::IOException);
}

TEST(Folders, KnowsTheHostAndTheEngine) {
    EXPECT_EQ(ExecutablePath().filename(), "runtime_tests");
    EXPECT_EQ(EngineFolder(), ExecutablePath().parent_path()) << "linked into the test program";
}

TEST(DynamicLibrary, GivesAddressesOrSaysWhatIsMissing) {
    EXPECT_TRUE(FindInLibrary("libz.so.1", "zlibVersion"));
    const struct {
        std::string library, exported, reason;
    } cases[] = {
        {"libz.so.1", "missing", "does not export the capsule: missing"},
        {"", "malloc", "Failed to load"},                 // not the host program
        {"./libz.so.1", "zlibVersion", "./libz.so.1: "},  // a path is no name to search for
    };
    for (const auto& test : cases) {
        EXPECT_THAT([&] { FindInLibrary(test.library, test.exported); },
                    ThrowsMessage<ZOLT::IOException>(HasSubstr(test.reason)));
    }
}

}  // namespace
