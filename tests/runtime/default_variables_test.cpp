#include "runtime/default_variables.h"

#include <gmock/gmock.h>

#include "own_settings.h"
#include "runtime/files.h"
#include "runtime/log_file.h"

namespace Dunex {
namespace {

using testing::ElementsAre;
using testing::Pair;

class DefaultVariables : public testing::Test {
protected:
    const boost::filesystem::path& Write(std::string_view document) {
        WriteWholeFile(file_, document);
        return file_;
    }

    const TemporaryDirectory folder_;
    const boost::filesystem::path file_ = folder_.GetPath() / "variables.xml";
    const LogFile log_;
};

TEST_F(DefaultVariables, AreTheElementsOfTheirList) {
    const struct {
        std::string document;
        std::map<std::string, std::string> variables;
    } cases[] = {
        {"<a><DefaultVariables><B value='1'/><B value='2'>text<C/></B><!-- D --><E value='&lt;'/>"
         "</DefaultVariables><F value='3'/></a>",
         {{"B", "2"}, {"C", ""}, {"E", "<"}}},
        {"<DefaultVariables/>", {}},
        {"<defaultvariables><B value='1'/></defaultvariables>", {}},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(ReadDefaultVariables(Write(test.document)), test.variables) << test.document;
        EXPECT_THAT(log_.Reports(), ElementsAre()) << test.document;
    }
}

TEST_F(DefaultVariables, OfADamagedFileAreThoseBeforeTheDamage) {
    const std::string farAway(100'000, ' ');  // what stands behind it is read later
    Write("<DefaultVariables><B value='1'/>" + farAway + "<C></DefaultVariables>");
    EXPECT_THAT(ReadDefaultVariables(file_), ElementsAre(Pair("B", "1")));
    EXPECT_THROW(ReadDefaultVariables("/missing/variables.xml"), ZOLT::Exception);
    EXPECT_THAT(log_.Reports(), ElementsAre("Unable to parse: " + file_.string(), "File does not exist"));
}

TEST_F(DefaultVariables, GoFromOneSiteToAnotherAndDoNotReplaceWhatIsSetThere) {
    LoadOwnSettings();
    Config& settings = GetConfiguration();
    const auto key = [](const char* name) { return ConfigKey(ConfigKeys::kDefaultValues, name); };
    settings.SetString(key("HutName"), "MINE");

    ImportDefaultVariables(
        Write("<DefaultVariables><HutName value='A'/><HutSquare value='B'/></DefaultVariables>"));
    EXPECT_EQ(settings.GetString(key("HutName"), ""), "MINE");
    EXPECT_EQ(settings.GetString(key("HutSquare"), ""), "B");

    settings.SetString(key("Owner"), "<Ærø & \"Sons\">");
    settings.SetString(key("no name"), "1");  // would end the file for every reader
    settings.SetString(key("a:b"), "1");
    ExportDefaultVariables(file_);
    EXPECT_THAT(ReadDefaultVariables(file_), ElementsAre(Pair("HutName", "MINE"), Pair("HutSquare", "B"),
                                                         Pair("Owner", "<Ærø & \"Sons\">")));
}

}  // namespace
}  // namespace Dunex
