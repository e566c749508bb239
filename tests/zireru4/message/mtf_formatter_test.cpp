#include "zireru4/message/mtf_formatter.h"

#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "zireru4/message/hut_report.h"

using namespace Zireru4;

namespace {

/// What is written, with '-' in front when a field without data was among it and '>' when a field is too
/// long.
std::string Write(const HutReport& report, const Dunex::Engine::MtfNode* tree, int lineLength = 0,
                  bool trim = false) {
    Formatter formatter(report.Format(), lineLength > 0, lineLength, trim);
    const std::string text = formatter.Format(tree);
    return (formatter.NoDataWritten() ? "-" : "") + std::string(formatter.LineTooLong() ? ">" : "") + text;
}

TEST(Formatter, WritesFieldsUpToTheLastNeededOne) {
    struct {
        const char *content, *text, *trimmed;
    } const cases[] = {
        {"", "", ""},
        {"<Trail/>", "", ""},
        {"<Weather/>", "-WEATHER/-/-/-//", "WEATHER//"},
        {"<Weather><Temperature>7</Temperature></Weather>", "-WEATHER/-/7/-//", "-WEATHER/-/7//"},
        {"<Weather><Sky></Sky></Weather>", "-WEATHER/-/-/-//", "-WEATHER/-/-//"},
        {"<Weather><SnowDepth xsi:nil='true'/></Weather>", "-WEATHER/-/-/-/-//", "-WEATHER/-/-/-/-//"},
        {"<Beds><Beds>9</Beds></Beds>", "BEDS/9//", "BEDS/9//"},
        {"<Beds><GroupOfFields><Free>1</Free></GroupOfFields></Beds>", "-BEDS/-/-/1//", "-BEDS/-/-/1//"},
        {"<Unrecognised><FreeTextType>SKI/GOOD/FAST</FreeTextType></Unrecognised>", "SKI/GOOD/FAST//",
         "SKI/GOOD/FAST//"},
        {"<Unrecognised><FreeTextType>SKI</FreeTextType></Unrecognised>", "-SKI/-//", "SKI//"},
    };
    const HutReport report;
    for (const auto& [content, text, trimmed] : cases) {
        const auto tree = report.Read(content);
        EXPECT_EQ(Write(report, tree.get()), text) << content;
        EXPECT_EQ(Write(report, tree.get(), 0, true), trimmed) << content;
    }
}

TEST(Formatter, RequiresTheFieldsOfAGroupOnlyWhereTheGroupIsRequired) {
    HutReport report;
    const auto tree = report.Read("<Beds><Beds>9</Beds><GroupOfFields><Night/></GroupOfFields>"
                                  "<GroupOfFields><Night/></GroupOfFields></Beds>"
                                  "<Beds><GroupOfFields><Night><Day>14</Day></Night></GroupOfFields></Beds>");
    EXPECT_EQ(Write(report, tree.get()), "-BEDS/9//\nBEDS/-/14//");
    report.Set("BEDS").groupOccurrence = 0;  // then the schema says it
    EXPECT_EQ(Write(report, tree.get()), "-BEDS/9//\nBEDS/-/14//");
    report.Set("BEDS").groupOccurrence = 'M';
    EXPECT_EQ(Write(report, tree.get()), "-BEDS/9/-/-//\nBEDS/-/14/-//");
}

TEST(Formatter, KeepsTheValuesOfATableInTheirColumns) {
    const HutReport report;
    const auto tree = report.Read(
        "<Party><Walkers><GroupOfFields><Name>MIA</Name><Meal>ANY</Meal></GroupOfFields>"
        "<GroupOfFields><Name>JÖRG é</Name><Age>Ä</Age><Meal>ANY</Meal></GroupOfFields></Walkers></Party>"
        "<Trail><Damage><Needed><GroupOfFields><Article>NAILS</Article><Amount>1.5</Amount><Unit>KG</Unit>"
        "</GroupOfFields><GroupOfFields><Article>A VERY LONG NAME FOR SOMETHING THAT A HUT NEEDS</Article>"
        "<Unit>PCS</Unit><Price>1.00</Price></GroupOfFields></Needed></Damage></Trail>");
    EXPECT_EQ(Write(report, tree.get()),
              "-WALKERS\n"
              "/NAME                /AGE/MEAL\n"
              "/MIA                 /  -/ANY\n"
              "/JÖRG é              /  Ä/ANY//\n"
              "MATERIAL\n"
              "/ARTICLE           /AMOUNT/UNIT/PRICE\n"
              "/NAILS             /   1.5/KG  \n"
              "/A VERY LONG NAME FOR SOMETHING THAT A HUT NEEDS/     -/PCS /   1.00\n"
              "//");
}

TEST(Formatter, GoesOnWithATableBehindASetInside) {
    using namespace Dunex::Engine;
    const HutReport report;
    const auto row = [](const char* name) {
        return With(CreateFieldGroupNode(7, 1), {Field(7, 1, name), Field(7, 2, "41"), Field(7, 3, "ANY")});
    };
    const OwnedTree walkers = Own(With(CreateSetNode(7), {row("IDA"), CreateSetNode(2), row("JON")}));
    EXPECT_TRUE(Write(report, walkers.get()).ends_with("\n/JON                 / 41/ANY//"));
}

TEST(Formatter, WritesAValueThatTheHostGaveToAFieldWithoutOne) {
    const HutReport report;
    const auto tree =
        report.Read("<Party><Walkers><GroupOfFields><Name>MIA</Name></GroupOfFields></Walkers></Party>");
    Dunex::Engine::MtfNode* const row = tree->GetFirstChild()->GetFirstChild();
    row->GetFirstChild()->next->next->SetValue("ANY");
    EXPECT_EQ(Write(report, tree.get()),
              "-WALKERS\n/NAME                /AGE/MEAL\n/MIA                 /  -/ANY//");
}

TEST(Formatter, KeepsValuesInTheirPlacesWhereAHostHasMadeNoNode) {
    using namespace Dunex::Engine;
    const HutReport report;
    const OwnedTree hut = Own(With(CreateSetNode(2), {Field(2, 3, "R07")}));
    EXPECT_EQ(Write(report, hut.get()), "-HUT/-/-/R07//");
    const auto night = [] { return With(CreateFieldGroupNode(4, 2), {Field(4, 3, "12")}); };
    const OwnedTree beds = Own(With(CreateSetNode(4), {Field(4, 1, "112"), night(), night()}));
    EXPECT_EQ(Write(report, beds.get()), "-BEDS/112/-/12/-/12//");
    const OwnedTree nights =
        Own(With(CreateSetNode(4), {With(CreateFieldGroupNode(4, 2), {Field(4, 2, "14SEP")}), night()}));
    EXPECT_EQ(Write(report, nights.get()), "-BEDS/-/14SEP/-/-/12//");
    const OwnedTree walkers = Own(
        With(CreateSetNode(7), {With(CreateFieldGroupNode(7, 1), {Field(7, 1, "MIA"), Field(7, 3, "ANY")})}));
    EXPECT_TRUE(Write(report, walkers.get()).ends_with("\n/MIA                 /  -/ANY//"));
}

TEST(Formatter, WritesAPositionOnceWhereAHostHasMadeANodeForEachFormat) {
    using namespace Dunex::Engine;
    const HutReport report;
    const auto write = [&](const char* square, const char* distance, const char* words) {
        const OwnedTree damage = Own(With(CreateSetNode(15), {Field(15, 1, "ROPE"), Field(15, 2, square),
                                                              Field(15, 3, distance), Field(15, 4, words)}));
        return Write(report, damage.get());
    };
    EXPECT_EQ(write("B 12", nullptr, nullptr), "DAMAGE/ROPE/AT:B 12//");
    EXPECT_EQ(write(nullptr, "1.5", nullptr), "DAMAGE/ROPE/KM:1.5//");
    EXPECT_EQ(write(nullptr, nullptr, "NEAR THE HUT"), "DAMAGE/ROPE/NEAR THE HUT//");
    EXPECT_EQ(write(nullptr, nullptr, nullptr), "-DAMAGE/ROPE/-//");
}

TEST(Formatter, AsksNoFieldForItsParent) {
    using namespace Dunex::Engine;
    const HutReport report;
    const auto tree = report.Read("<Beds><Beds>9</Beds></Beds>");
    tree->GetFirstChild()->next->GetFirstChild()->next->parent = nullptr;  // a host may have set `next` alone
    EXPECT_EQ(Write(report, tree.get()), "BEDS/9//");
}

TEST(Formatter, KeepsTheEndOfASetApartFromAColonBeforeIt) {
    const HutReport report;
    const auto tree = report.Read("<Greeting><FreeText>SEE BELOW:</FreeText></Greeting>");
    EXPECT_EQ(Write(report, tree.get()), "GREETING/SEE BELOW:\n//");  // "://" is text
}

TEST(Formatter, BreaksLongLines) {
    struct {
        const char *content, *text;
    } const cases[] = {
        // "//" must fit, too
        {"<Hut><Name>ABCDEFGHIJKLMN</Name></Hut>", "-HUT/ABCDEFGHIJKLMN\n/-//"},
        {"<Hut><Name>ABCDEFGHIJKLMNO</Name></Hut>", "-HUT\n/ABCDEFGHIJKLMNO/-//"},
        {"<Hut><Name>ABCDEFGHIJKLMNOPQRSTU</Name></Hut>", "->HUT\n/ABCDEFGHIJKLMNOPQRSTU\n/-//"},
        {"<Greeting><FreeText>ONE TWO THREE FOUR FIVE</FreeText></Greeting>",
         "GREETING/ONE TWO \nTHREE FOUR FIVE//"},
        {"<Greeting><FreeText>ONE TWO THREE FOUR FIVE SIX</FreeText></Greeting>",
         "GREETING/ONE TWO \nTHREE FOUR FIVE \nSIX//"},
        {"<Greeting><FreeText>ONE TWO THREE FOUR FIVE SIX  </FreeText></Greeting>",
         "GREETING/ONE TWO \nTHREE FOUR FIVE \nSIX  //"},
        {"<Greeting><FreeText>ONE TWO THREE FOUR FIVE SIX:</FreeText></Greeting>",
         "GREETING/ONE TWO \nTHREE FOUR FIVE SIX:\n//"},
        {"<Hut><Name>ABCDEFGHIJKLMNOPQRST</Name></Hut>", "->HUT\n/ABCDEFGHIJKLMNOPQRST\n/-//"},
        {"<Trail><Detour><Via>ABCDEFGHIJKLMNOPQRS</Via></Detour></Trail>",
         "DETOUR\n/ABCDEFGHIJKLMNOPQRS\n//"},
        {"<Greeting><FreeText>ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789</FreeText></Greeting>",
         "GREETING/ABCDEFGHIJK\nLMNOPQRSTUVWXYZ01234\n56789//"},
        {"<Greeting><FreeText>ONE\n\nTWO THREE FOUR</FreeText></Greeting>",
         "GREETING/ONE\n\nTWO THREE FOUR//"},
        {"<News><Topic>N</Topic><FreeText>ONE TWO THREE</FreeText></News>", "GENTEXT/N/ONE TWO \nTHREE//"},
        // a line counts its characters, and none is cut
        {"<Hut><Name>ÄÖÜÄÖÜÄÖÜÄÖÜÄÖ</Name></Hut>", "-HUT/ÄÖÜÄÖÜÄÖÜÄÖÜÄÖ\n/-//"},
        {"<Greeting><FreeText>ÄÖÜÄÖÜÄÖÜÄÖÜ ÄÖÜÄÖÜÄÖÜ ÄÖÜ</FreeText></Greeting>",
         "GREETING\n/ÄÖÜÄÖÜÄÖÜÄÖÜ \nÄÖÜÄÖÜÄÖÜ ÄÖÜ//"},
        // no room behind the topic
        {"<News><Topic>ABCDEFG</Topic><FreeText>ONE TWO</FreeText></News>", "GENTEXT/ABCDEFG/ONE \nTWO//"},
        {"<News><Topic>ABCDEFG</Topic><FreeText>ONE</FreeText></News>", "GENTEXT/ABCDEFG\n/ONE//"},
        {"<News><Topic>ABCDEFGH</Topic><FreeText>FOUR TWO</FreeText></News>",
         "GENTEXT/ABCDEFGH\n/FOUR TWO//"},
        {"<News><Topic>ABCDEFGHIJKLMNOPQRSTU</Topic><FreeText>ONE</FreeText></News>",
         ">GENTEXT\n/ABCDEFGHIJKLMNOPQRSTU\n/ONE//"},
        {"<News><Topic>ABCDEFGHIJKLMNOPQRS</Topic><FreeText>ABCDEFGHIJKLMNOPQRSTU</FreeText></News>",
         "GENTEXT\n/ABCDEFGHIJKLMNOPQRS\n/ABCDEFGHIJKLMNOPQRS\nTU//"},
    };
    const HutReport report;
    for (const auto& [content, text] : cases) {
        EXPECT_EQ(Write(report, report.Read(content).get(), 20), text) << content;
    }
}

TEST(Formatter, BreaksOnlyTheFreeTextOfASetThatAMessageNamesByItsType) {
    HutReport report;
    auto& remark = report.Set("GENTEXT");
    remark.identifier = "REMARK";
    remark.freeText = true;
    const auto tree =
        report.Read("<News><Topic>THE NEW ROOF</Topic><FreeText>ONE TWO THREE</FreeText></News>");
    EXPECT_EQ(Write(report, tree.get(), 18), "REMARK\n/THE NEW ROOF/ONE \nTWO THREE//");
}

TEST(Formatter, MeasuresEachLineOfAValue) {
    HutReport report;
    report.Set("GENTEXT").identifier = "REMARK";  // free text that is not broken
    const auto tree =
        report.Read("<News><Topic>N</Topic><FreeText>ONE TWO THREE\nFOUR FIVE SIX</FreeText></News>");
    EXPECT_EQ(Write(report, tree.get(), 20), "REMARK/N\n/ONE TWO THREE\nFOUR FIVE SIX//");
    // A line end in front of the "//" would belong to the text.
    EXPECT_EQ(Write(report, tree.get(), 14), ">REMARK/N\n/ONE TWO THREE\nFOUR FIVE SIX//");
}

TEST(Formatter, NeverBreaksTheRowOfATable) {
    const HutReport report;
    const auto tree = report.Read("<Party><Walkers><GroupOfFields><Name>MIA</Name><Age>9</Age><Meal>ANY</"
                                  "Meal></GroupOfFields></Walkers>"
                                  "</Party>");
    const std::string text = "WALKERS\n/NAME                /AGE/MEAL\n/MIA                 /  9/ANY//";
    constexpr int kRowLength = 29;
    EXPECT_EQ(Write(report, tree.get(), kRowLength), text);
    EXPECT_EQ(Write(report, tree.get(), kRowLength - 1), ">" + text);
}

}  // namespace
