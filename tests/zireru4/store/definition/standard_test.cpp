#include "zireru4/store/definition/standard.h"

#include <exception>
#include <functional>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "runtime/log_file.h"
#include "zireru4/store/definition/sample_message.h"

namespace Zireru4::Definition {
namespace {

using testing::ContainsRegex;
using testing::ThrowsMessage;

constexpr char kMiss[] = "Unable to find .* in standard.*: key.*road-1.*road-1 B";

TEST(Standard, FindsTheFirstFormatUnderEachKeyAndListsAll) {
    DefinitionBuilder build;
    const Standard& standard = build.standard;
    FieldFormat* const field = build.DefineField("NameType", build.fields.Number("1", "9"));
    FieldFormat* const composite =
        build.DefineField("PairType", build.fields.Composite({field->elemental.get()}));
    SetFormat* const set = build.DefineSet("SET", "Set", {{"Name", {field}}});
    MessageFormat* const message = build.Message("M", {});
    const std::size_t fields = standard.elementalFieldFormats.size();
    build.DefineField("NameType", build.fields.Number("10", "99"));
    build.DefineField("PairType", build.fields.Composite({}));
    build.DefineSet("SET", "Set", {});
    build.Message("M", {});

    EXPECT_EQ(standard.Find(kElementalByName, "NameType", Report::No), field->elemental);
    EXPECT_EQ(standard.Find(kElementalByKey, field->GetFirnFudn(), Report::No), field->elemental);
    EXPECT_EQ(standard.Find(kCompositeByName, "PairType", Report::No), composite->composite);
    EXPECT_EQ(standard.Find(kCompositeByKey, composite->GetFirnFudn(), Report::No), composite->composite);
    EXPECT_EQ(standard.Find(kSetByXsdName, "Set", Report::No), set);
    EXPECT_EQ(&standard.GetElementalFieldFormat("NameType"), field->elemental);
    EXPECT_EQ(&standard.GetSetFormatByXsdName("Set"), set);
    EXPECT_EQ(&standard.GetSetFormat("SET"), set);
    EXPECT_EQ(standard.Find(kSetById, "SET", Report::No), set);
    EXPECT_EQ(standard.FindMessageFormat("M", Report::No), message);
    EXPECT_EQ(standard.elementalFieldFormats.size(), fields + 1);
    EXPECT_EQ(standard.messageFormats.size(), 2u);
}

TEST(Standard, ReportsWhatItCannotFindWhenAsked) {
    const LogFile log;
    const DefinitionBuilder build;
    const auto in = [&](const auto& index) {
        return [&](Report report) { return build.standard.Find(index, "key", report) != nullptr; };
    };
    const std::function<bool(Report)> lookUps[] = {
        [&](Report report) { return build.standard.FindMessageFormat("key", report) != nullptr; },
        in(kCompositeByKey),
        in(kCompositeByName),
        in(kElementalByKey),
        in(kElementalByName),
        in(kSetByXsdName),
        in(kSetById)};
    std::size_t reports = 0;
    for (const auto& finds : lookUps) {
        EXPECT_FALSE(finds(Report::No));
        EXPECT_EQ(log.Messages().size(), reports);
        EXPECT_FALSE(finds(Report::Yes));
        ASSERT_EQ(log.Messages().size(), ++reports);
        EXPECT_THAT(log.Messages().back(), ContainsRegex(kMiss));
    }
}

TEST(Standard, EndsAnImportThatCannotGoOnWithoutAFormat) {
    const LogFile log;
    const DefinitionBuilder build;
    const Standard& standard = build.standard;
    const struct {
        std::function<void()> lookUp;
        std::string failure;
    } cases[] = {
        {[&] { standard.GetElementalFieldFormat("key"); },
         "Unable to find elemental field format in standard, name: key (road-1) (road-1 B)"},
        {[&] { standard.GetSetFormat("key"); }, "Unable to find set format in standard name: key"},
        {[&] { standard.GetSetFormatByXsdName("key"); },
         "Unable to find set format in standard xmlName: key"},
    };
    for (const auto& c : cases) {
        EXPECT_THAT(c.lookUp, ThrowsMessage<std::exception>(c.failure));
        EXPECT_THAT(log.Messages().back(), ContainsRegex(kMiss));
    }
}

TEST(Standard, HasNamesForItsSpecialSetsAndItself) {
    HeapFixture heap;
    auto* standard = heap.Make<Standard>();
    EXPECT_EQ(standard->GetAmplificationName(), "Amplification");
    EXPECT_EQ(standard->GetNarrativeName(), "Narrative");
    EXPECT_EQ(standard->GetNamespaceComponent(), "");

    standard->amplificationName = "More";
    standard->narrativeName = "Story";
    standard->targetNamespace = "urn:dunex:mtf:road-1:B:trip";
    EXPECT_EQ(standard->GetAmplificationName(), "More");
    EXPECT_EQ(standard->GetNarrativeName(), "Story");
    EXPECT_EQ(standard->GetNamespaceComponent(), "urn:dunex:mtf:road-1:B");
}

}  // namespace
}  // namespace Zireru4::Definition
