#include "zireru4/import/help/pages.h"

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <gmock/gmock.h>

#include "full_disk.h"
#include "runtime/files.h"
#include "runtime/log_file.h"
#include "runtime/temporary_directory.h"

namespace Zireru4 {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using Pages = std::map<std::string, std::string>;

Pages InMemory(const std::string& text) {
    Pages pages;
    AddHelpPages(text, pages);
    return pages;
}

Pages AsFiles(const std::string& text, const std::string& language = "en") {
    const TemporaryDirectory folder;
    WriteHelpPages(text, folder.GetPath(), language);
    Pages pages;
    for (const auto& entry : boost::filesystem::directory_iterator(folder.GetPath())) {
        pages[entry.path().filename().string()] = ReadFileContents(entry.path());
    }
    return pages;
}

TEST(HelpPages, EndAtTheirMarker) {
    EXPECT_THAT(InMemory("x<split name=\"a/b\">1\n2</split>x<split name=\"\">3</split>"),
                ElementsAre(Pair("", "<html>3</html>"), Pair("a_b", "<html>1\n2</html>")));
    EXPECT_THAT(InMemory("<split name=\"a\">1</split><split name=\"a\">2"),
                ElementsAre(Pair("a", "<html></html>")));
    EXPECT_THAT(InMemory("<split name=\"a"), testing::IsEmpty());

    const std::string three =
        "x<split name=\"a/b\">1\n2</split><split name=\"c\">3</split>\n<split name=\"d\">"
        "\n</split>";
    EXPECT_THAT(InMemory(three), testing::SizeIs(3));
    EXPECT_EQ(AsFiles(three), InMemory(three));
}

TEST(HelpPages, AreNamedByOneOfTheAttributesOfTheirMarker) {
    const struct {
        const char *marker, *name;
    } cases[] = {
        {"<split xmlns:xsd=\"http://www.w3.org/2001/XMLSchema\" name=\"a\">", "a"},
        {"<split name=\"a\" xmlns:xsd=\"http://www.w3.org/2001/XMLSchema\">", "a"},
        {"<split filename=\"b\" data-name=\"c\" title=\"<name='d'>\" name=\"a\">", "a"},
        {"<split\n  name = 'a \"b\"' >", "a \"b\""},
        {"<split name=\"a>b\">", "a>b"},
    };
    for (const auto& [marker, name] : cases)
        EXPECT_THAT(InMemory(marker + std::string("1</split>")), ElementsAre(Pair(name, "<html>1</html>")));
    EXPECT_FALSE(HasHelpPages(
        "<split filename=\"a\">1</split><splitter name=\"a\">1<split name=a>1<split name=\"a\"/>"));
}

TEST(HelpPages, ThatFindNoPlaceOnTheDiskAreLeftOut) {
    const LogFile log;
    const TemporaryDirectory folder;
    {
        const FullDisk disk(50'000);
        WriteHelpPages("<split name=\"long\">\n" + std::string(90'000, 'x') +
                           "\n</split>\n<split name=\"short\">\n</split>\n",
                       folder.GetPath(), "en");
    }
    EXPECT_FALSE(exists(folder.GetPath() / "long"));
    EXPECT_EQ(ReadFileContents(folder.GetPath() / "short"), "<html>\n</html>");
    EXPECT_THAT(log.Messages(), Contains(HasSubstr("Can't write to file: ")));
}

TEST(HelpPages, InFilesTellTheDirectionOfTheirLanguageAndHaveNamesThatHarmNothing) {
    const LogFile log;
    EXPECT_THAT(AsFiles("<split name=\"a\">1\n"), testing::IsEmpty());
    for (const std::string language : {"ar-EG", "he", "iw"}) {
        EXPECT_THAT(AsFiles("<split name=\"a\">\n</split>", language),
                    ElementsAre(Pair("a", "<html dir=\"rtl\">\n</html>")));
    }
    EXPECT_THAT(AsFiles("<split name=\"a\">\n</split>", "he-IL"), ElementsAre(Pair("a", "<html>\n</html>")));

    EXPECT_THAT(log.Messages(), testing::IsEmpty());
    EXPECT_THAT(AsFiles("<split name=\"standard.bin2\">\n</split>\n<split name=\"..\">\n</split>\n<split "
                        "name=\"a\">\n</split>"),
                ElementsAre(Pair("a", "<html>\n</html>")));
    EXPECT_THAT(log.Messages(), Contains(HasSubstr("Can't write to file: ")));
}

/// A stylesheet, and a schema to which it is applied.
class HelpStylesheet : public testing::Test {
protected:
    std::optional<std::string> ResultOf(const std::string& templates) {
        WriteWholeFile(
            folder_ / "a.xsl",
            "<!DOCTYPE a [<!ENTITY outside SYSTEM '" + (Outside() / "secret.txt").string() +
                "'>]>\n<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
                "<xsl:output method='text'/>"
                "<xsl:template match='/'>" +
                templates + "</xsl:template></xsl:stylesheet>");
        return MakeHelpText(folder_ / "a.xsl", folder_ / "a.xsd", "''");
    }

    void SetUp() override {
        create_directories(folder_);
        WriteWholeFile(Outside() / "secret.txt", "secret");
        WriteWholeFile(Outside() / "secret.xml", "<a>secret</a>");
        WriteWholeFile(folder_ / "b.xml", "<a>neighbour</a>");
        WriteWholeFile(folder_ / "a.xsd", "<!DOCTYPE a [<!ENTITY outside SYSTEM '../secret.txt'>"
                                          "<!ENTITY inside 'known'>]><a>&inside;&outside;</a>");
    }

    boost::filesystem::path Outside() const { return directory_.GetPath(); }

    const LogFile log_;
    const TemporaryDirectory directory_;
    const boost::filesystem::path folder_ = directory_.GetPath() / "a b%20\u00fc";
};

TEST_F(HelpStylesheet, ReadsOnlyWhatLiesBesideIt) {
    EXPECT_EQ(ResultOf("<xsl:value-of select=\"document('b.xml')\"/>"), "neighbour");
    EXPECT_EQ(ResultOf("<xsl:value-of select=\"document('../secret.xml')\"/>"), "");
    EXPECT_EQ(ResultOf("<xsl:value-of select='.'/>&outside;"), "known");
}

TEST_F(HelpStylesheet, WritesNoFiles) {
    EXPECT_EQ(ResultOf("<xsl:document href='new.txt'>x</xsl:document>"), std::nullopt);
    EXPECT_THAT(log_.Messages(), Contains(HasSubstr("File write for new.txt refused")));
    EXPECT_FALSE(boost::filesystem::exists("new.txt"));
}

TEST_F(HelpStylesheet, LeavesALineInTheLogWhenItFails) {
    EXPECT_EQ(ResultOf("<broken"), std::nullopt);
    EXPECT_THAT(log_.Messages(), Contains(HasSubstr("a.xsl:")));
    WriteWholeFile(folder_ / "a.xsd", "<a>");
    EXPECT_EQ(ResultOf("x"), std::nullopt);
}

}  // namespace
}  // namespace Zireru4
