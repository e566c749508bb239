#include "zireru4/message/xml_parser.h"

#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "zireru4/message/hut_report.h"
#include "zireru4/store/definition/definition_builder.h"

namespace {

using Zireru4::ValidationErrors;

struct Reading {
    const char* content;
    const char* tree;
};

void ExpectTrees(std::initializer_list<Reading> readings) {
    const HutReport report;
    for (const auto& [content, tree] : readings) {
        EXPECT_EQ(TreeText(report.Read(content).get()), tree) << content;
    }
}

TEST(ParseXml, TellsMissingFieldsFromEmptyOnesAndFromThoseWithoutData) {
    ExpectTrees({
        {"<Weather/>", "S3(E3.1? E3.2? E3.3? E3.4?)"},
        {"<Weather></Weather>", "S3(E3.1? E3.2? E3.3? E3.4?)"},
        {"<Weather><Temperature>7</Temperature></Weather>", "S3(E3.1= E3.2=7 E3.3? E3.4?)"},
        {"<Weather><Time/><Sky></Sky><SnowDepth xsi:nil='true'/></Weather>", "S3(E3.1= E3.2= E3.3= E3.4=-)"},
        {"<Weather><Time xsi:nil='true'></Time></Weather>", "S3(E3.1=- E3.2? E3.3? E3.4?)"},
        {"<Weather><Time xsi:nil='1'/></Weather>", "S3(E3.1=- E3.2? E3.3? E3.4?)"},
        {"<Weather><Time>06<!-- o'clock -->00 </Time></Weather>", "S3(E3.1=0600  E3.2? E3.3? E3.4?)"},
    });
}

TEST(ParseXml, ReadsThroughWhatMayStandAnywhereInADocument) {
    ExpectTrees({
        {"<?a b?><Weather><?a b?><Time>06<?a b?>00</Time><?a b?></Weather>",
         "S3(E3.1=0600 E3.2? E3.3? E3.4?)"},
        {"<Weather><Time><?a b?></Time></Weather>", "S3(E3.1= E3.2? E3.3? E3.4?)"},
        {"<Greeting><FreeText>A <![CDATA[< B &]]> C</FreeText></Greeting>", "S21(E21.1=A < B & C)"},
        {"<Greeting><FreeText><![CDATA[A]]></FreeText></Greeting>", "S21(E21.1=A)"},
    });
    const HutReport report;
    const auto read = [&](const std::string& greeting) {
        return TreeText(
            Zireru4::ParseXml(report.Format(),
                              "<?xml version='1.0'?><?a b?><!DOCTYPE r SYSTEM '/etc/passwd'>"
                              "<?a b?><r xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'><Weather>"
                              "<SnowDepth xsi:nil='x'/></Weather><Greeting><FreeText>" +
                                  greeting + "</FreeText></Greeting></r>")
                .get());
    };
    EXPECT_EQ(read("A"), "S3(E3.1? E3.2? E3.3? E3.4?) S21(E21.1=A)");
    EXPECT_EQ(read("A &e;"), "") << "never expanded";
}

TEST(ParseXml, DropsTheBlanksAroundNumbersAndNoOthers) {
    ExpectTrees({
        {"<Weather><Time> 0600\n</Time><Temperature>\n  -7\n</Temperature><Sky> FOG </Sky><SnowDepth>\t1.4 "
         "</SnowDepth></Weather>",
         "S3(E3.1= 0600\n E3.2=-7 E3.3= FOG  E3.4=1.4)"},
        {"<Hut><Square><Column> C</Column><Blank> </Blank><Row> 12 </Row></Square></Hut>",
         "S2(E2.1= V2.2= C 12 E2.3?)"},
        {"<Trail><Damage><Finding><Place><Distance> 1.5 </Distance></Place></Finding></Damage></Trail>",
         "G10(G14(S15(E15.1= E15.3=1.5)))"},
    });
}

TEST(ParseXml, JoinsThePartsOfACompositeField) {
    ExpectTrees({
        {"<Hut><Square><Column>C</Column><Blank> </Blank><Row>12</Row></Square></Hut>",
         "S2(E2.1= V2.2=C 12 E2.3?)"},
        {"<Hut><Square><Row>12</Row><Column>C</Column></Square></Hut>", "S2(E2.1= V2.2=C12 E2.3?)"},
        {"<Hut><Square><Column/><Blank/></Square></Hut>", "S2(E2.1= V2.2= E2.3?)"},
        {"<Hut><Square><GridNumberType>12</GridNumberType></Square></Hut>", "S2(E2.1= V2.2=12 E2.3?)"},
        {"<Hut><Contact><Phone>5550142</Phone></Contact></Hut>", "S2(E2.1= V2.2= E2.4=5550142)"},
        {"<Trail><Damage><Finding><Place><Square><Column>D</Column></Square></Place></Finding></Damage></"
         "Trail>",
         "G10(G14(S15(E15.1= V15.2=D)))"},
    });
}

TEST(ParseXml, MakesANodeForEachRowAndForAGroupWithoutRows) {
    ExpectTrees({
        {"<Beds><Beds>9</Beds></Beds>", "S4(E4.1=9 R4.2(V4.2? E4.3?))"},
        {"<Beds><GroupOfFields/></Beds>", "S4(E4.1? R4.2(V4.2? E4.3?))"},
        {"<Beds><GroupOfFields><Free>1</Free></GroupOfFields>"
         "<GroupOfFields><Night><Day>14</Day></Night></GroupOfFields></Beds>",
         "S4(E4.1= R4.2(V4.2= E4.3=1) R4.2(V4.2=14 E4.3))"},
    });
}

TEST(ParseXml, PutsAmplificationsAndTheLikeBehindTheirSet) {
    ExpectTrees({
        {"<Greeting><Narrative><FreeText>N</FreeText></Narrative><Amplification><FreeText>A</FreeText>"
         "</Amplification><FreeText>G</FreeText></Greeting><Hut/>",
         "S21(E21.1=G) S997(E997.1=N) S996(E996.1=A) S2(E2.1? V2.2? E2.3?)"},
        {"<Amplification><Narrative/><FreeText>A</FreeText></Amplification>", "S996(E996.1=A) S997(E997.1?)"},
        {"<Trail/><Narrative/>", "G10 S997(E997.1?)"},
        {"<Unrecognised><FreeTextType>SKI/GOOD/FAST</FreeTextType></Unrecognised>", "S995(E995.1=GOOD/FAST)"},
        {"<Hut><Unrecognised><FreeTextType>SKI</FreeTextType></Unrecognised></Hut>",
         "S2(E2.1? V2.2? E2.3?) S995(E995.1?)"},
    });
}

TEST(ParseXml, LooksForAnElementOnItsOwnLevelFirst) {
    ExpectTrees({
        {"<Party><Walkers/></Party>", "G5(S7(R7.1(E7.1? E7.2? E7.3?)))"},
        {"<HUT/>", "S2(E2.1? V2.2? E2.3?)"},
        {"<CLOSED/>", "S9(E9.1? V9.2?)"},  // TrailClosed, too, is such a set
        {"<Trail><CLOSED/></Trail>", "G10(S13(E13.1? V13.2?))"},
        {"<Finding/>", "S15(E15.1? V15.2?)"},
    });
}

TEST(ParseXml, TakesPlacesWithOneNameInTheirOrder) {
    using namespace Zireru4::Definition;
    DefinitionBuilder build;
    const auto remark = [&](int number, int maximum = 1) {
        return build.Set("REMARK", {.number = number, .maximum = maximum});
    };
    const MessageFormat& format = *build.Message(
        "M", {remark(1, 2), build.Set("A", {.number = 2}),
              build.Choice(AlternativeKind::OneRequired, {build.Set("B", {.number = 3}), remark(4)}),
              remark(5), build.Segment("Leg", {remark(6), build.Set("A", {.number = 7}), remark(8)})});
    // 1 REMARK (twice), 2 A, 3 B or 4 REMARK, 5 REMARK, 6 Leg: 7 REMARK, 8 A, 9 REMARK
    const Reading readings[] = {
        {"<REMARK/><REMARK/><A/><B/><REMARK/>", "S1 S1 S2 S3 S5"},
        {"<REMARK/><A/><REMARK/><REMARK/>", "S1 S2 S4 S5"},
        {"<REMARK/><REMARK/><REMARK/><REMARK/><REMARK/>", "S1 S1 S4 S5 S5"},
        {"<A/><Amplification/><B/><Narrative/><REMARK/>", "S2 S996(E996.1?) S3 S997(E997.1?) S5"},
        {"<Leg><REMARK/><A/><REMARK/></Leg><Leg><A/><REMARK/></Leg>", "G6(S7 S8 S9) G6(S8 S9)"},
        {"<B/><A/><REMARK/>", "S3 S2 S4"},  // out of order
    };
    for (const auto& [content, tree] : readings) {
        const std::string document = "<r>" + std::string(content) + "</r>";
        EXPECT_EQ(TreeText(Zireru4::ParseXml(format, document).get()), tree) << content;
    }
}

TEST(ParseXml, SaysWhatHasNoPlaceOrWhereABrokenDocumentEnds) {
    const HutReport report;
    const auto findingsAbout = [&](const std::string& document) {
        ValidationErrors findings;
        EXPECT_FALSE(Zireru4::ParseXml(report.Format(), document, &findings)) << document;
        std::string text;
        for (const Zireru4::ValidationError& finding : findings) {
            text += std::to_string(static_cast<int>(finding.code)) + " in " +
                    std::to_string(finding.location.line) + ' ' + finding.detail->text;
        }
        return text;
    };
    const struct {
        const char* content;
        const char* finding;
    } cases[] = {
        {"<Ship/>", "34 in 2 Ship"},
        {"<Hut/>\n<Ship/>", "34 in 3 Ship"},
        {"<Hut>\n<Ship/></Hut>", "34 in 3 Ship"},
        {"<Hut>\ntext </Hut>", "34 in 3 text"},
        {"<Hut><Name><b>A</b></Name></Hut>", "34 in 2 b"},
        {"<Hut><Name>A</Name>\n<Name>B</Name></Hut>", "34 in 3 Name"},                 // twice
        {"<Weather><Sky>RAIN</Sky>\n<Time>0600</Time></Weather>", "34 in 3 Time"},     // too early
        {"<Beds><Free>1</Free></Beds>", "34 in 2 Free"},                               // outside its group
        {"<Hut><GroupOfFields><Name>A</Name></GroupOfFields></Hut>", "34 in 2 Name"},  // no set with a group
        {"<Beds><GroupOfFields/><Beds>1</Beds></Beds>", "34 in 2 Beds"},               // behind the group
        {"<Hut><Contact>5550142</Contact></Hut>", "34 in 2 5550142"},                  // which format?
        {"<Hut><Square>C 12</Square></Hut>", "34 in 2 C 12"},
        {"<Hut>\n<Name>A</Name>\n", "48 in 4 "},
        {"<Hut>\n<Name>A</Hut>", "48 in 3 "},
    };
    for (const auto& [content, finding] : cases)
        EXPECT_EQ(findingsAbout("\n<r>" + std::string(content) + "</r>"), finding) << content;

    for (const char* const document :
         {"<?xml version='1.0'?><r>", "<?xml version='1.0'?><r/>", "<?xml version='1.0'?>A", "<?x?><r>"})
        EXPECT_EQ(findingsAbout(document), "48 in 1 ") << document;
    // A text may begin with "<", too.
    for (const char* const text :
         {"", "MSGID/HUT REPORT//", "<r", "<r/>", "<MSGID/HUT REPORT//", "<r>\nMSGID/HUT REPORT//"})
        EXPECT_EQ(findingsAbout(text), "") << text;
}

}  // namespace
