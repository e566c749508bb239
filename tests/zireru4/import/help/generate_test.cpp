#include "zireru4/import/help/generate.h"

#include <set>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include "process.h"
#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/log_file.h"
#include "runtime/temporary_directory.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

/// A message folder with kept schemas, and stylesheets that make one page of each.
class GenerateHelpTest : public testing::Test {
protected:
    GenerateHelpTest() {
        create_directories(messages_ / "backup");
        create_directories(styles_);
        for (const std::string kind : {"messages", "sets", "composites", "fields"}) {
            WriteWholeFile(styles_ / "schema", "<a>" + kind + "</a>");
            GzipFile(styles_ / "schema", messages_ / "backup" / (kind + ".xsd.gz"));
            WriteStylesheet(kind + ".xsl", kind);
        }
        remove(styles_ / "schema");
    }

    void WriteStylesheet(const std::string& name, const std::string& page, const std::string& content = ".") {
        WriteWholeFile(styles_ / name,
                       "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
                       "<xsl:output method='html' indent='no'/><xsl:param name='webroot'/>"
                       "<xsl:template match='/'><split name='" +
                           page + ".page'><xsl:value-of select='" + content +
                           "'/><xsl:text>&#10;</xsl:text></split></xsl:template></xsl:stylesheet>");
    }

    /// What the message folder holds, besides its backups.
    std::set<std::string> Files() const {
        std::set<std::string> files;
        for (const auto& entry : fs::directory_iterator(messages_))
            files.insert(entry.path().filename().string());
        files.erase("backup");
        return files;
    }

    void Generate(const Dunex::Engine::HelpPages& pages = {}, const std::string& language = "en") {
        MakeHelpPages(messages_, styles_, pages, language);
    }
    std::string FailureOfGenerate() {
        try {
            Generate();
        } catch (const std::exception& failure) {
            return failure.what();
        }
        return "";
    }

    const LogFile log_;
    const TemporaryDirectory directory_;
    const fs::path messages_ = directory_.GetPath() / "messages";
    const fs::path styles_ = directory_.GetPath() / "styles";
};

TEST_F(GenerateHelpTest, LeavesNothingButThePages) {
    const auto pages = boost::make_shared<std::map<std::string, std::string>>();
    (*pages)["sets.page"] = "old";
    Generate(pages);
    EXPECT_THAT(*pages, ElementsAre(Pair("composites.page", "<html>composites\n</html>"),
                                    Pair("fields.page", "<html>fields\n</html>"),
                                    Pair("messages.page", "<html>messages\n</html>"),
                                    Pair("sets.page", "<html>sets\n</html>")));
    EXPECT_THAT(Files(), ElementsAre());

    Generate();
    EXPECT_THAT(Files(), ElementsAre("composites.page", "fields.page", "messages.page", "sets.page"));
    EXPECT_EQ(ReadFileContents(messages_ / "sets.page"), "<html>sets\n</html>");
    EXPECT_EQ(std::distance(fs::directory_iterator(messages_ / "backup"), {}), 4);
}

TEST_F(GenerateHelpTest, TellsPagesHowFarUpTheHostIs) {
    WriteStylesheet("sets.xsl", "sets", "$webroot");
    const auto pages = boost::make_shared<std::map<std::string, std::string>>();
    Generate(pages);
    EXPECT_EQ(pages->at("sets.page"), "<html>../../../../../../../../\n</html>");
    Generate();
    EXPECT_EQ(ReadFileContents(messages_ / "sets.page"), "<html>../../../../../\n</html>");
}

TEST_F(GenerateHelpTest, SeveralProcessesMakeThePagesAtTheSameTime) {
    const auto generate = [&] {
        for (int round = 0; round < 20; ++round) Generate();
    };
    std::vector<Process> processes;
    for (int number = 0; number < 3; ++number) processes.emplace_back(generate);
    for (Process& process : processes) EXPECT_TRUE(process.Succeeds());
    EXPECT_THAT(Files(), ElementsAre("composites.page", "fields.page", "messages.page", "sets.page"));
}

TEST_F(GenerateHelpTest, UsesWhatLiesInTheMessageFolderAndLeavesItThere) {
    WriteWholeFile(messages_ / "sets.xsd", "<a>own</a>");
    copy_file(styles_ / "fields.xsl", messages_ / "fields.xsl");
    WriteStylesheet("fields.xsl", "newer");
    Generate();
    EXPECT_THAT(Files(), ElementsAre("composites.page", "fields.page", "fields.xsl", "messages.page",
                                     "sets.page", "sets.xsd"));
    EXPECT_EQ(ReadFileContents(messages_ / "sets.page"), "<html>own\n</html>");
}

TEST_F(GenerateHelpTest, ChoosesTheStylesheetThatIsNearestToTheLanguage) {
    const auto hasPage = [&](const std::string& language, const std::string& page) {
        const auto pages = boost::make_shared<std::map<std::string, std::string>>();
        Generate(pages, language);
        return pages->contains(page + ".page");
    };
    EXPECT_TRUE(hasPage("en-GB", "sets"));
    EXPECT_TRUE(hasPage("", "sets"));
    WriteStylesheet("sets.en.xsl", "english");
    EXPECT_TRUE(hasPage("en-GB", "english"));
    EXPECT_TRUE(hasPage("de", "sets"));
    WriteStylesheet("sets.en-GB.xsl", "british");
    EXPECT_TRUE(hasPage("en-GB", "british"));
}

TEST_F(GenerateHelpTest, SaysWhatFailedAndKeepsFinishedPages) {
    WriteWholeFile(styles_ / "sets.xsl", "<broken");
    EXPECT_EQ(FailureOfGenerate(), "Unable to generate help files from sets.xsd.");
    EXPECT_THAT(Files(), ElementsAre("composites.page", "fields.page"));

    remove(styles_ / "sets.xsl");
    EXPECT_EQ(FailureOfGenerate(), "Help generation failed: Failed to copy files from '\"" +
                                       styles_.string() + "\"' to '\"" + messages_.string() + "\"'");
    remove(messages_ / "backup" / "fields.xsd.gz");
    EXPECT_THAT(FailureOfGenerate(), HasSubstr("fields.xsd.gz"));
    EXPECT_THAT(Files(), ElementsAre("composites.page", "fields.page"));
}

TEST_F(GenerateHelpTest, NeedsNoComposites) {
    const std::string nothing =
        "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
        "<xsl:template match='/'/></xsl:stylesheet>";
    WriteWholeFile(styles_ / "composites.xsl", nothing);
    Generate();
    EXPECT_THAT(Files(), ElementsAre("fields.page", "messages.page", "sets.page"));
    WriteWholeFile(styles_ / "sets.xsl", nothing);
    EXPECT_EQ(FailureOfGenerate(), "No file found");
}

TEST_F(GenerateHelpTest, NamesAStylesheetThatMakesNoPages) {
    const std::string begin =
                          "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform' "
                          "xmlns:xsd='http://www.w3.org/2001/XMLSchema'><xsl:template match='/'>",
                      end = "</xsl:template></xsl:stylesheet>";
    WriteWholeFile(styles_ / "sets.xsl", begin + "<split name='of namespaces'>1</split>" + end);
    WriteWholeFile(styles_ / "fields.xsl", begin + "<page name='a'>1</page>" + end);
    WriteWholeFile(messages_ / "messages.xsl", begin + "1" + end);
    WriteWholeFile(styles_ / "composites.xsl", begin + end);
    for (const bool inMemory : {true, false}) {
        const auto pages = boost::make_shared<std::map<std::string, std::string>>();
        Generate(inMemory ? pages : nullptr);
        EXPECT_EQ(inMemory ? pages->count("of namespaces") : Files().count("of namespaces"), 1u);
    }
    const std::string report = "The stylesheet makes no pages of ";
    const std::string fields = report + "fields.xsd: " + (styles_ / "fields.xsl").string();
    const std::string messages = report + "messages.xsd: " + (messages_ / "messages.xsl").string();
    EXPECT_THAT(log_.Reports(), ElementsAre(fields, messages, fields, messages));

    WriteWholeFile(messages_ / "composites.xsd", "<a><complexType/></a>");
    Generate();
    EXPECT_THAT(log_.Reports(),
                testing::Contains(report + "composites.xsd: " + (styles_ / "composites.xsl").string()));
}

}  // namespace
}  // namespace Zireru4
