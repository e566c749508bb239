#include "zireru4/message/xml_formatter.h"

#include <boost/algorithm/string/replace.hpp>
#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "zireru4/message/hut_report.h"
#include "zireru4/store/definition/definition_builder.h"

using namespace Zireru4;
using namespace Dunex::Engine;

namespace {

/// What stands inside the root element.
std::string Content(const std::string& document) {
    const std::size_t begin = document.find('>', document.find("<mtf:")) + 1;
    return document.substr(begin, document.rfind("</mtf:") - begin);
}

std::string Write(const HutReport& report, const MtfNode* tree) {
    return Content(FormatXml(report.Format(), tree));
}

TEST(FormatXml, WritesEmptyFieldsOnlyWhereTheyTellSomething) {
    struct {
        const char *content, *written;
    } const cases[] = {
        {"<Weather><Sky></Sky></Weather>", "<Weather/>"},
        {"<Weather><Time xsi:nil='true'/><SnowDepth xsi:nil='true'/></Weather>",
         "<Weather><SnowDepth xsi:nil=\"true\"/></Weather>"},
        {"<Beds><Beds>9</Beds></Beds>", "<Beds><Beds>9</Beds></Beds>"},
        {"<Beds><GroupOfFields><Free></Free></GroupOfFields></Beds>", "<Beds><GroupOfFields/></Beds>"},
        {"<Beds><GroupOfFields><Night xsi:nil='true'/></GroupOfFields></Beds>",
         "<Beds><GroupOfFields/></Beds>"},
        // parts that their formats do not allow are cut by length
        {"<Hut><Square><Column>C120</Column></Square></Hut>",
         "<Hut><Square><Column>C</Column><Blank "
         "xml:space=\"preserve\">1</Blank><Row>20</Row></Square></Hut>"},
    };
    const HutReport report;
    for (const auto& [content, written] : cases) {
        EXPECT_EQ(Write(report, report.Read(content).get()), written) << content;
    }
}

TEST(FormatXml, WritesEveryPartOfACompositeValue) {
    Definition::DefinitionBuilder build;
    Definition::FieldFormat* const room =
        build.DefineField("RoomType", build.fields.Composite({build.fields.Pattern("[A-Z]", 1, 1),
                                                              build.fields.Pattern("[0-9]*", 0, 2),
                                                              build.fields.Pattern("[A-Z]*", 0, 2)}));
    build.DefineSet("BED", "Bed", {{"Room", {room}}});
    const auto& format = *build.Message("M", {build.Set("BED", {.number = 1})});
    struct {
        const char *value, *parts;
    } const cases[] = {
        {"A12", "<Element1>A</Element1><Element2>12</Element2><Element3/>"},
        {"A", "<Element1>A</Element1><Element2/><Element3/>"},
        {"1", "<Element1>1</Element1><Element2/><Element3/>"},  // also of a wrong one
    };
    for (const auto& [value, parts] : cases) {
        const OwnedTree bed = Own(With(CreateSetNode(1), {WithValue(CreateCompositeValueNode(1, 1), value)}));
        EXPECT_EQ(Content(FormatXml(format, bed.get())),
                  "<Bed><Room>" + std::string(parts) + "</Room></Bed>");
    }
}

TEST(FormatXml, KeepsTheBlanksThatWereTypedIntoAValue) {
    const HutReport report;
    for (const char* const square : {"C 12", "C1 2", "C  2", "C 1 ", "  12", "C 1  2", "C   ", " C12"}) {
        const OwnedTree hut =
            Own(With(CreateSetNode(2), {WithValue(CreateCompositeValueNode(2, 2), square)}));
        const OwnedTree copy = report.Read(Write(report, hut.get()));
        EXPECT_EQ(GetMtfNodeValue(copy->GetFirstChild()->next), square) << Write(report, hut.get());
    }
}

TEST(FormatXml, GoesOnWithASetBehindAnotherOneInside) {
    const HutReport report;
    const OwnedTree hut =
        Own(With(CreateSetNode(2), {With(CreateSetNode(4), {Field(4, 1, "9")}), Field(2, 1, "A")}));
    EXPECT_EQ(Write(report, hut.get()), "<Hut><Beds><Beds>9</Beds></Beds><Name>A</Name></Hut>");
}

TEST(FormatXml, WritesEveryAmplificationAndNarrative) {
    const HutReport report;
    const auto remark = [](int number, const char* text) {
        return With(CreateSetNode(number), {Field(number, 1, text)});
    };
    const OwnedTree message = Own(With(CreateSegmentNode(0), {
                                                                 remark(997, "1"),
                                                                 remark(996, "2"),
                                                                 CreateSetNode(2),
                                                                 remark(996, "3"),
                                                                 remark(996, "4"),
                                                                 remark(997, "5"),
                                                                 CreateSegmentNode(10),
                                                                 remark(996, "6"),
                                                             }));
    const auto element = [](const std::string& name, const std::string& text) {
        return "<" + name + "><FreeText xml:space=\"preserve\">" + text + "</FreeText></" + name + ">";
    };
    const std::string written = Write(report, message->GetFirstChild());
    EXPECT_EQ(written, element("Narrative", "1") + element("Amplification", "2") + "<Hut>" +
                           element("Amplification", "3") + element("Amplification", "4") +
                           element("Narrative", "5") + "</Hut><Trail/>" + element("Amplification", "6"));
    EXPECT_EQ(Write(report, report.Read(written).get()), written);
}

TEST(FormatXml, KeepsTheWordOfAnUnrecognisedSet) {
    const HutReport report;
    for (const char* const content :
         {"<Unrecognised><FreeTextType>SKI/GOOD/FAST</FreeTextType></Unrecognised>",
          "<Hut/><Unrecognised><FreeTextType>SKI</FreeTextType></Unrecognised>"}) {
        EXPECT_EQ(Write(report, report.Read(content).get()), content);
    }
}

TEST(FormatXml, SkipsNodesWithoutAPlace) {
    const HutReport report;
    const OwnedTree message = Own(With(CreateSegmentNode(0), {CreateSetNode(500), CreateSegmentNode(2),
                                                              CreateSegmentNode(500), CreateSetNode(2)}));
    EXPECT_EQ(Write(report, message->GetFirstChild()), "<Hut/>");
}

/// An item as ListGhosts makes it.
GHOST_ITEM_T Ghost(int position, int first, int last, GHOST_ITEM_T* next, GHOST_ITEM_T* children = nullptr) {
    return {next, position, first, last, children};
}

TEST(FormatXml, ShowsWhatCouldBeInsertedAtItsPlace) {
    const HutReport report;
    const auto tree =
        report.Read("<Hut><Amplification/><Square><Column>C</Column><Row>12</Row></Square></Hut>"
                    "<Trail><Route/></Trail><Greeting/>");
    // Positions count all nodes, also the amplification, which is no element beside the others.
    GHOST_ITEM_T news = Ghost(3, 19, 20, nullptr);
    GHOST_ITEM_T damage = Ghost(1, 14, 17, nullptr);
    GHOST_ITEM_T trail = Ghost(3, 10, 0, &news, &damage);
    GHOST_ITEM_T weather = Ghost(2, 3, 3, &trail);
    EXPECT_EQ(
        Content(FormatXml(report.Format(), tree.get(), true, &weather)),
        R"(<Hut zoltid="0"><Amplification zoltid="0:0">)"
        R"(<FreeText xml:space="preserve" zoltid="0:0:0" xsi:nil="true"/></Amplification>)"
        R"(<Name zoltid="0:1" xsi:nil="true"/><Square zoltid="0:2">C12</Square>)"
        R"(<Contact zoltid="0:3" xsi:nil="true"/></Hut>)"
        R"(<ghost:Weather zoltid="1" zolt-create="0:3:1"/>)"
        R"(<Trail zoltid="1"><Route zoltid="1:0"><Destination zoltid="1:0:0" xsi:nil="true"/>)"
        R"(<Condition zoltid="1:0:1" xsi:nil="true"/><Length zoltid="1:0:2" xsi:nil="true"/></Route>)"
        R"(<ghost:Damage zoltid="1:1" zolt-create="3:14:1"><ghost:Finding zoltid="1:1" zolt-create="3:15:1"/>)"
        R"(<ghost:Needed zoltid="1:1" zolt-create="3:16:1"/></ghost:Damage></Trail>)"
        R"(<ghost:News zoltid="2" zolt-create="0:19:2"/><ghost:LostAndFound zoltid="2" zolt-create="0:20:2"/>)"
        R"(<Greeting zoltid="2"><FreeText xml:space="preserve" zoltid="2:0" xsi:nil="true"/></Greeting>)");
}

TEST(FormatXml, OffersAnotherOneOnBothSidesOfARepeatableSet) {
    const HutReport report;
    const auto tree = report.Read("<Weather/>");
    const std::string content = Content(FormatXml(report.Format(), tree.get(), true, nullptr));
    EXPECT_TRUE(content.starts_with(R"(<ghost:Weather zoltid="0"/><Weather zoltid="0"><Time )")) << content;
    EXPECT_TRUE(content.ends_with(R"(</Weather><ghost:Weather zoltid="1"/>)")) << content;
}

TEST(FormatXml, MarksSetsAndSegmentsWithTheClassificationOfTheMessage) {
    Definition::DefinitionBuilder build;
    build.DefineSet(
        "MSGID", "Identity",
        {{"MessageSecurityClassification", {build.freeText}}, {"MessageSecurityPolicy", {build.freeText}}});
    const auto& format =
        *build.Message("M", {build.Set("MSGID", {.number = 1}), build.Segment("Part", {build.Set("SET")})});
    struct {
        const char *classification, *policy, *marking;
    } const cases[] = {
        {"NATO SECRET", "HUTS", R"( ism:classification="NS" ism:ownerProducer="HUTS")"},
        {"nato secret", "-", R"( ism:classification="" ism:ownerProducer="")"},
    };
    for (const auto& [classification, policy, marking] : cases) {
        const OwnedTree tree =
            Own(With(CreateSetNode(1), {Field(1, 1, classification), Field(1, 2, policy)}));
        tree->AddSibling(CreateSetNode(996));
        tree->AddSibling(With(CreateSegmentNode(2), {CreateSetNode(3)}));

        build.standard.ismNamespace = "";
        const std::string plain = FormatXml(format, tree.get());
        EXPECT_EQ(plain.find("ism:"), plain.npos);

        build.standard.ismNamespace = "urn:ism";
        std::string expected = plain;
        boost::replace_first(expected, " mtfid", R"( xmlns:ism="urn:ism")" + std::string(marking) + " mtfid");
        for (const std::string element : {"<Identity", "<Part", "<SET"}) {
            boost::replace_first(expected, element, element + marking);
        }
        EXPECT_EQ(FormatXml(format, tree.get()), expected);
    }
}

}  // namespace
