#include "legacy/catalogue/help/generate.h"

#include <boost/filesystem/fstream.hpp>
#include <gmock/gmock.h>

#include "legacy/catalogue/files/root_fixture.h"
#include "runtime/files.h"

namespace Legacy {
namespace {

namespace fs = boost::filesystem;

class HelpPagesTest : public RootFixture {
protected:
    HelpPagesTest() { Import("old"); }

    int Generate(const std::string& message, std::map<std::string, std::string>* pages = nullptr) const {
        return GenerateHelp(id_, message, "HARBOR", pages);
    }
    std::string Read(const std::string& file) const { return ReadFileContents(Folder() / file); }
};

TEST_F(HelpPagesTest, OfSetsAndFieldsThatMessagesShareAreWrittenOnce) {
    ASSERT_EQ(Generate("BERTH ORDER"), 0);
    for (const char* const shared : {"HARBOR/set/SHIP.html", "HARBOR/fld/0007_001.html"})
        fs::ofstream(Folder() / shared) << "known";
    ASSERT_EQ(Generate("ARRIVAL"), 0);
    EXPECT_EQ(Read("HARBOR/set/SHIP.html"), "known");
    EXPECT_EQ(Read("HARBOR/fld/0007_001.html"), "known");
    EXPECT_EQ(
        Read("spHtml.tmp"),
        "BERTHHARBOR\nBOXHARBOR\nCARGOHARBOR\nCREWHARBOR\nDRILLHARBOR\nFUELHARBOR\nHOLDHARBOR\nMOREHARBOR\n"
        "MSGIDHARBOR\nNARRHARBOR\nREFHARBOR\nRMKSHARBOR\nSHIPHARBOR\nTIMEHARBOR\nWAITHARBOR\nWASTEHARBOR\n"
        "WATERHARBOR\n");
    EXPECT_THAT(Read("fpHtml.tmp"), testing::HasSubstr("\nCARGOHARBOR2rep\n"));

    std::map<std::string, std::string> pages;  // knows no lists
    ASSERT_EQ(Generate("ARRIVAL", &pages), 0);
    EXPECT_THAT(pages["SHIP.html"], testing::HasSubstr("One ship, as it introduces itself."));
    EXPECT_EQ(Read("HARBOR/set/SHIP.html"), "known");
}

TEST_F(HelpPagesTest, ThatCannotBeWrittenAreTriedAgain) {
    fs::create_directories(Folder() / "HARBOR");
    fs::ofstream(Folder() / "HARBOR/set") << "no folder";
    EXPECT_EQ(Generate("TIDE TABLE"), 0);
    EXPECT_THAT(ReadFileContents(log_.Path()),
                testing::HasSubstr("Could not write the help page HARBOR/set/TIDE.html"));
    EXPECT_TRUE(fs::exists(Folder() / "HARBOR/fld/0032_001.html"));

    fs::remove(Folder() / "HARBOR/set");
    EXPECT_EQ(Generate("TIDE TABLE"), 0);
    EXPECT_TRUE(fs::exists(Folder() / "HARBOR/set/TIDE.html"));
}

TEST_F(HelpPagesTest, ThatAPowerCutHasLeftEmptyAreWrittenAnew) {
    ASSERT_EQ(Generate("BERTH ORDER"), 0);
    fs::ofstream(Folder() / "HARBOR/set/SHIP.html").close();
    fs::remove(Folder() / "HARBOR/fld/0007_001.html");
    ASSERT_EQ(Generate("ARRIVAL"), 0);
    EXPECT_THAT(Read("HARBOR/set/SHIP.html"), testing::HasSubstr("One ship, as it introduces itself."));
    EXPECT_TRUE(fs::exists(Folder() / "HARBOR/fld/0007_001.html"));
}

TEST_F(HelpPagesTest, OfUnknownMessagesDoNotExist) {
    EXPECT_EQ(Generate("WEATHER"), 4);
    EXPECT_EQ(GenerateHelp(id_, "ARRIVAL", "NONE", nullptr), 1);
    EXPECT_EQ(GenerateHelp("1999010101", "ARRIVAL", "HARBOR", nullptr), 20);
    EXPECT_FALSE(fs::exists(Folder() / "HARBOR"));
    EXPECT_EQ(HelpPathOf("../..", {HelpTopic::Set, "../..", "/etc"}),
              root_ / "_____" / "_____/set/_etc.html");
}

TEST_F(HelpPagesTest, GoWithAnImport) {
    ASSERT_EQ(Generate("ARRIVAL"), 0);
    ASSERT_EQ(Import("new"), 0);
    EXPECT_FALSE(fs::exists(Folder() / "HARBOR"));
    EXPECT_FALSE(fs::exists(Folder() / "spHtml.tmp"));
}

/// The rows of a table as a reader sees them.
std::string TableOf(const std::string& page) {
    std::string text;
    const std::size_t end = page.find("</pre>");
    for (std::size_t i = page.find("<pre>\n") + 6; i < end; ++i) {
        if (page[i] == '<')
            i = page.find('>', i);
        else
            text += page[i];
    }
    return text;
}

TEST_F(HelpPagesTest, ListSetsAndFieldsInTables) {
    std::map<std::string, std::string> pages;
    Generate("ARRIVAL", &pages);
    const struct {
        const char *page, *table;
    } kTables[] = {
        {"SHIP.html", "Pos   Label       Oc Desc       Name                                              \n"
                      "1.    NAME        M             NAME OF A SHIP (class HARBOR) \n"
                      "                                 Without the name of the company.\n"
                      "2.    CALL_SIGN   M             CALL SIGN (class HARBOR) \n"
                      "3.    LAST_PORT   O             PORT (class HARBOR) \n"
                      "4.                O             \n"
                      "                                In meters or in feet.\n"
                      "                     M          DRAFT IN METERS (class HARBOR) \n"
                      "                     FT         DRAFT IN FEET (class HARBOR) \n"},
        {"CARGO.html", "Pos   Label       Oc Desc       Name                                              \n"
                       "1.    OWNER       M             NAME OF A PERSON (class HARBOR) \n"
                       "2.                              Repetition\n"},
        {"CREW1.html",
         "Pos   Label       Oc Desc       Ju Name                                              \n"
         "1.                M             L  NAME OF A PERSON (class HARBOR) \n"
         "2.                M             R  YEAR OF BIRTH (class HARBOR) \n"
         "3.                O             L  TASK ON BOARD (class HARBOR) \n"},
        {"0009_001.html", "Code       Item       Explanation                              \n"
                          "HAMBURG    Hamburg    \n"
                          "HELSINGØR  Helsingør  Ferries leave every 20 minutes.\n"
                          "KØGE       Køge       \n"
                          "TÖNNING    Tönning    \n"},
    };
    for (const auto& [page, table] : kTables) EXPECT_EQ(TableOf(pages[page]), table);
    EXPECT_THAT(pages["0009_001.html"],
                testing::HasSubstr("Field identifier . . . : 0009/001<BR>\nLength . . . . . . . . : "));
}

}  // namespace
}  // namespace Legacy
