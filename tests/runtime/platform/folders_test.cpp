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

TEST(DynamicLibrary, GivesAddressesAndReasons) {
    void* const library = DynLib_Open("libz.so.1");
    ASSERT_TRUE(library) << DynLib_ErrorText();
    EXPECT_TRUE(DynLib_Symbol(library, "zlibVersion"));
    EXPECT_FALSE(DynLib_Symbol(library, "missing"));
    DynLib_Close(library);

    EXPECT_FALSE(DynLib_Open("")) << "not the host program";
    EXPECT_FALSE(DynLib_Symbol(nullptr, "malloc"));
    EXPECT_FALSE(DynLib_Open("./libz.so.1")) << "a path is no name to search for";
    EXPECT_THAT(DynLib_ErrorText(), HasSubstr("./libz.so.1"));
}

}  // namespace
