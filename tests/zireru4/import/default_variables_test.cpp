#include "zireru4/import/default_variables.h"

#include <gmock/gmock.h>

#include "own_settings.h"
#include "runtime/configuration.h"
#include "zireru4/import/snippet.h"

namespace Zireru4::Storage {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(DefaultVariables, AreTheElementsOfTheirList) {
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
        RecordingErrorHandler errors;
        EXPECT_EQ(ReadDefaultVariables(SchemaSnippet(test.document).File(), errors), test.variables)
            << test.document;
        EXPECT_THAT(errors.reports, ElementsAre()) << test.document;
    }
}

TEST(DefaultVariables, OfADamagedFileAreThoseBeforeTheDamage) {
    RecordingErrorHandler errors;
    const std::string farAway(100'000, ' ');  // what stands behind it is read later
    const SchemaSnippet damaged("<DefaultVariables><B value='1'/>" + farAway + "<C></DefaultVariables>");
    EXPECT_THAT(ReadDefaultVariables(damaged.File(), errors), ElementsAre(Pair("B", "1")));
    EXPECT_THROW(ReadDefaultVariables("/missing/variables.xml", errors), ZOLT::Exception);
    EXPECT_THAT(errors.reports,
                ElementsAre("Unable to parse: " + damaged.File().string(), "File does not exist"));
}

TEST(DefaultVariables, DoNotReplaceWhatTheUserHasSet) {
    LoadOwnSettings();
    Dunex::Config& settings = Dunex::GetConfiguration();
    const auto key = [](const char* name) {
        return Dunex::ConfigKey(Dunex::ConfigKeys::kDefaultValues, name);
    };
    settings.SetString(key("HutName"), "MINE");

    RecordingErrorHandler errors;
    ImportDefaultVariables(
        SchemaSnippet("<DefaultVariables><HutName value='A'/><HutSquare value='B'/></DefaultVariables>")
            .File(),
        errors);
    EXPECT_EQ(settings.GetString(key("HutName"), true), "MINE");
    EXPECT_EQ(settings.GetString(key("HutSquare"), true), "B");
}

}  // namespace
}  // namespace Zireru4::Storage
