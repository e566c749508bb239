#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

using Definition::DefinitionText;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

std::string AppInfo(std::string_view texts) {
    return "<xsd:appinfo>" + std::string(texts) + "</xsd:appinfo>";
}

std::string Annotation(std::string_view texts) {
    return "<xsd:annotation>" + AppInfo(texts) + "</xsd:annotation>";
}

std::string Message(std::string_view name, std::string_view appInfos, std::string_view content = "") {
    return "<xsd:element name=\"" + std::string(name) + "\"><xsd:annotation>" + std::string(appInfos) +
           "</xsd:annotation><xsd:complexType><xsd:sequence>" + std::string(content) +
           "</xsd:sequence></xsd:complexType></xsd:element>";
}

std::string Set(std::string_view attributes, std::string_view annotation = "", std::string_view number = "",
                std::string_view type = "s:LineType") {
    std::string attribute;
    if (!number.empty()) attribute = "<xsd:attribute name=\"setSeq\" fixed=\"" + std::string(number) + "\"/>";
    return "<xsd:element " + std::string(attributes) + ">" + std::string(annotation) +
           "<xsd:complexType><xsd:complexContent><xsd:extension base=\"" + std::string(type) + "\">" +
           attribute + "</xsd:extension></xsd:complexContent></xsd:complexType></xsd:element>";
}

std::string Segment(std::string_view attributes, std::string_view annotation, std::string_view content) {
    return "<xsd:element " + std::string(attributes) + ">" + std::string(annotation) +
           "<xsd:complexType><xsd:sequence>" + std::string(content) +
           "</xsd:sequence></xsd:complexType></xsd:element>";
}

std::string Choice(std::string_view alternativeType, std::string_view content) {
    return "<xsd:choice>" +
           Annotation("<AlternativeType>" + std::string(alternativeType) + "</AlternativeType>") +
           std::string(content) + "</xsd:choice>";
}

/// A standard with the sets LINE and LAST, which have a field each.
class MessagesStandard : public ImportedStandard {
public:
    explicit MessagesStandard(
        std::string_view specialSets =
            "<xsd:complexType name=\"AmplificationType\"><xsd:sequence/>"
            "<xsd:attribute name=\"setid\" fixed=\"AMPN\"/></xsd:complexType>"
            "<xsd:complexType name=\"NarrativeType\"><xsd:sequence/>"
            "<xsd:attribute name=\"setid\" fixed=\"NARR\"/></xsd:complexType>") {
        Fields("<xsd:simpleType name=\"FreeTextType\"><xsd:restriction base=\"xsd:string\">"
               "<xsd:length value=\"1\"/></xsd:restriction></xsd:simpleType>");
        const auto set = [](std::string_view name, std::string_view identifier) {
            return "<xsd:complexType name=\"" + std::string(name) +
                   "\"><xsd:sequence><xsd:element name=\"Text\"><xsd:complexType><xsd:simpleContent>"
                   "<xsd:extension base=\"f:FreeTextType\"/></xsd:simpleContent></xsd:complexType>"
                   "</xsd:element></xsd:sequence><xsd:attribute name=\"setid\" fixed=\"" +
                   std::string(identifier) + "\"/></xsd:complexType>";
        };
        Sets(std::string(specialSets) + set("LineType", "LINE") + set("OtherLineType", "LINE") +
             set("LastType", "LAST"));
    }
};

/// The main structure of a message with this content, without the line of its top segment.
std::string StructureOf(std::string_view content) {
    MessagesStandard standard;
    standard.Messages(Message("Some", AppInfo("<MtfIdentifier>SOME</MtfIdentifier>"), content));
    const std::string text = DefinitionText::Of(*standard.Root().messageFormats.at(0));
    const std::string_view first = "0..1 O\n", behind = "  0  <>";
    const std::size_t begin = text.find(first) + first.size();
    return text.substr(begin, text.find(behind) - begin);
}

TEST(Messages, AreNamedByTheirFirstAppInfo) {
    MessagesStandard standard;
    standard.Messages(
        Message("SomeName",
                AppInfo("<MtfIdentifier>SOME NAME</MtfIdentifier><MtfName>TITLE</MtfName>"
                        "<MtfStructuralRelationshipRule>[1]R</MtfStructuralRelationshipRule>"
                        "<MtfStructuralRelationshipRule>[1]F1A/SOME NAME/</MtfStructuralRelationshipRule>") +
                    AppInfo("<MtfStructuralRelationshipRule>[1]R</MtfStructuralRelationshipRule>"
                            "<MtfStructuralRelationshipRule>[1]P</MtfStructuralRelationshipRule>"),
                Set("name=\"Line\"", "", "1")) +
        Message("Second", AppInfo("<MtfIdentifier>SOME NAME</MtfIdentifier>")));
    ASSERT_EQ(standard.Root().messageFormats.size(), 1U);
    EXPECT_THAT(standard.Reports(),
                ElementsAre(AllOf(HasSubstr("first appinfo"), HasSubstr("[1]P (/"), EndsWith("'SomeName')")),
                            EndsWith("'Second')")));
    EXPECT_EQ(standard.Root().xmlLang, "en");
    EXPECT_EQ(DefinitionText::Of(*standard.Root().messageFormats.front()),
              "SOME NAME \"TITLE\" <SomeName>\n"
              "  rule [1]R\n"
              "  rule [1]F1A/SOME NAME/\n"
              "  0 Top level segment <Top level dummy segment> 0..1 O\n"
              "    1 LINE <Line> 1..1 C required LINE #1 F1=SOME NAME +followers\n"
              "  0  <> 0..* O required\n"
              "    995 UNRECOGNISED <Unrecognised> 0..0 O UNRECOG #995\n"
              "    996 AMPLIFICATION <Amplification> 0..0 O AMPN #996\n"
              "    997 NARRATIVE <Narrative> 0..0 O NARR #997\n"
              "  AMPN is AmplificationType\n"
              "  LINE is LineType\n"
              "  NARR is NarrativeType\n"
              "  UNRECOG is Unrecognised\n");
}

TEST(Messages, ReportRulesThatNobodyCanUseWithTheirPlace) {
    MessagesStandard standard;
    standard.Messages(
        Message("Some",
                AppInfo("<MtfIdentifier>SOME</MtfIdentifier>"
                        "<MtfStructuralRelationshipRule>[1]F1A/X/ %s</MtfStructuralRelationshipRule>"
                        "<MtfStructuralRelationshipRule>[9]R</MtfStructuralRelationshipRule>"
                        "<MtfStructuralRelationshipRule>[1]R([1]F2@)</MtfStructuralRelationshipRule>"
                        "<MtfStructuralRelationshipRule>[1]R([1]F1=[9]F1)</MtfStructuralRelationshipRule>"
                        "<MtfStructuralRelationshipRule>[1]F1A/Y/</MtfStructuralRelationshipRule>"),
                Set("name=\"Line\"", "", "1")));
    EXPECT_THAT(DefinitionText::Of(*standard.Root().messageFormats.at(0)),
                AllOf(HasSubstr("rule [1]F1A/X/ %s"), Not(HasSubstr("[9]R")), HasSubstr("[1]R([1]F2@)"),
                      HasSubstr("F1=Y")));
    EXPECT_THAT(standard.Reports(),
                ElementsAre(AllOf(StartsWith("Error parsing SN rule: [1]F1A/X/ %s (/"), EndsWith("'Some')")),
                            AllOf(StartsWith("SN rule asks for what the message cannot have: [9]R (/"),
                                  EndsWith("'Some')")),
                            AllOf(StartsWith("SN rule names a place that the message does not have"),
                                  HasSubstr(": [1]R([1]F2@) (/")),
                            HasSubstr(": [1]R([1]F1=[9]F1) (/")));
}

TEST(Messages, TellWhatTheSchemaSaysInVain) {
    const std::string mandatory = Annotation("<OccurrenceCategory>Mandatory</OccurrenceCategory>");
    const std::string line = Set("name=\"Line\"", mandatory),
                      last = Set("name=\"Last\"", mandatory, "", "s:LastType");
    const auto choice = [&](std::string_view attributes, std::string_view type) {
        std::string text = Choice(type, line + last);
        return text.insert(text.find('>'), attributes);
    };
    const struct {
        std::string content;
        std::string_view report;  // none when it is empty
    } cases[] = {
        {Set("name=\"Line\""), ""},
        {Set("name=\"Line\"", Annotation("<OccurrenceCategory>Optional</OccurrenceCategory>")), ""},
        {Set("name=\"Line\" minOccurs=\"0\"", Annotation("<SetFormatPositionName>N</SetFormatPositionName>")),
         ""},
        {Set("name=\"Line\"", Annotation("<SetFormatPositionName>N</SetFormatPositionName>")),
         "'Line' may be missing"},
        {Set("name=\"Line\"", Annotation("<OccurrenceCategory>mandatory</OccurrenceCategory>")),
         "'Line' may be missing"},
        {Segment("name=\"Part\"", "", line), "'Part' may be missing"},
        {choice("", "Mutually Exclusive, One Required"), ""},
        {choice(" minOccurs=\"0\"", "Mutually Exclusive, None Required"), ""},
        {choice(" minOccurs=\"0\"", "Mutually Exclusive, One Required"),
         "The choice 'Line | Last' cannot be missing"},
        {choice(" maxOccurs=\"3\"", "Mutually Exclusive, None Required"),
         "The choice 'Line | Last' does not repeat"},
        {choice("", "One Required"), "The choice 'Line | Last' may be missing"},
        {"<xsd:element name=\"Words\"><xsd:complexType><xsd:simpleContent><xsd:extension "
         "base=\"f:FreeTextType\"/>"
         "</xsd:simpleContent></xsd:complexType></xsd:element>",
         "Element 'Words' is neither a set nor a segment"},
        {line + Set("name=\"Other\"", mandatory, "", "s:OtherLineType"),
         "No set of a text is read as 'Line'"},
    };
    for (const auto& [content, report] : cases) {
        MessagesStandard standard;
        standard.Messages(Message("Some", AppInfo("<MtfIdentifier>SOME</MtfIdentifier>"), content));
        if (report.empty()) {
            EXPECT_THAT(standard.Reports(), IsEmpty()) << content;
        } else {
            EXPECT_THAT(standard.Reports(), ElementsAre(HasSubstr(std::string(report)))) << content;
        }
    }
}

TEST(Messages, HoldTheSetsOfTheirType) {
    const auto annotation = [](std::string_view occurrence) {
        return Annotation("<SetFormatPositionName>NAME</SetFormatPositionName><OccurrenceCategory>" +
                          std::string(occurrence) + "</OccurrenceCategory>");
    };
    const std::string followers = " +followers\n";
    const struct {
        std::string set;
        std::string line;
    } cases[] = {
        {Set("name=\"ALine\""), "A LINE <ALine> 1..1 C required LINE #-1" + followers},
        {Set("name=\"ALine\" minOccurs=\"0\"", "", "12"), "A LINE <ALine> 0..1 C LINE #12" + followers},
        {Set("name=\"ALine\"", annotation("")), "NAME <ALine> 1..1 O LINE #-1" + followers},
        {Set("name=\"ALine\" minOccurs=\"0\"", annotation("Mandatory")),
         "NAME <ALine> 0..1 M required LINE #-1" + followers},
        {Set("name=\"ALine\" maxOccurs=\"unbounded\"",
             Annotation("<MinimumRepeatability>3 </MinimumRepeatability>"
                        "<SetFormatPositionUseDescription>U</SetFormatPositionUseDescription>")),
         " <ALine> 3..* O LINE #-1 (U)" + followers},
        {"<xsd:element name=\"TheLast\" type=\"s:LastType\" minOccurs=\"0\"/>",
         "THE LAST <TheLast> 0..1 C LAST #998\n"},
    };
    for (const auto& [set, line] : cases) EXPECT_EQ(StructureOf(set), "    1 " + line) << set;
}

TEST(Messages, HoldSegmentsAndChoices) {
    const std::string followers = " +followers\n";
    const std::string line =
        Set("name=\"Line\"", Annotation("<OccurrenceCategory>Mandatory</OccurrenceCategory>"));
    EXPECT_EQ(
        StructureOf(Segment("name=\"Outer\" maxOccurs=\"4\"",
                            Annotation("<SegmentStructureName>OUTER</SegmentStructureName>"
                                       "<OccurrenceCategory>Mandatory</OccurrenceCategory>"),
                            line + Segment("name=\"Inner\" minOccurs=\"0\"",
                                           Annotation("<OccurrenceCategory>Conditional</OccurrenceCategory>"
                                                      "<MinimumRepeatability>2</MinimumRepeatability>"),
                                           ""))),
        "    required:\n"
        "    1 OUTER <Outer> 1..4 M required\n"
        "      2  <Line> 1..1 M required LINE #-1" +
            followers + "      3  <Inner> 2..1 C\n");

    const struct {
        std::string_view type;
        std::string kind, set;
    } cases[] = {
        {"Mutually Exclusive, One Required", "2", "C"},
        {"Mutually Exclusive, None Required", "3", "M required"},
        {"Mutually exclusive, none required", "0", "M required"},
    };
    for (const auto& [type, kind, set] : cases) {
        EXPECT_EQ(StructureOf(Choice(type, line + Segment("name=\"Other\"", "", ""))),
                  "    choice of kind " + kind + "\n    | 1  <Line> 1..1 " + set + " LINE #-1" + followers +
                      "    | 2 Top level segment <Other> 1..1 O\n")
            << type;
    }
    EXPECT_EQ(StructureOf(Choice("Mutually Exclusive, One Required",
                                 line + "<xsd:element name=\"Last\" type=\"s:LastType\"/>")),
              "    choice of kind 2\n    | 1  <Line> 1..1 C LINE #-1" + followers +
                  "    | 2 LAST <Last> 1..1 C LAST #998\n");

    // A segment may hold nothing but a choice.
    EXPECT_EQ(
        StructureOf("<xsd:element name=\"Device\"><xsd:complexType>" +
                    Choice("Mutually Exclusive, One Required", line + Set("name=\"Other\"")) +
                    "</xsd:complexType></xsd:element>"),
        "    1 Top level segment <Device> 1..1 O\n      choice of kind 2\n      | 2  <Line> 1..1 C LINE #-1" +
            followers + "      | 3 OTHER <Other> 1..1 C LINE #-1" + followers);
}

TEST(Messages, ShareFreeTextWithAllOthers) {
    MessagesStandard standard;
    standard.Messages(
        Message("First", AppInfo("<MtfIdentifier>FIRST</MtfIdentifier>"),
                "<xsd:element name=\"Line\" type=\"s:LineType\"/>") +
        Message("Second", AppInfo("<MtfIdentifier>SECOND</MtfIdentifier>"), Set("name=\"Line\"")));
    EXPECT_THAT(DefinitionText::Of(*standard.Root().messageFormats.at(1)), HasSubstr("LINE #-1\n"));
}

TEST(Messages, RefuseWhatIsNoMessage) {
    const std::string name = AppInfo("<MtfIdentifier>SOME</MtfIdentifier>");
    const struct {
        std::string definitions;
        std::string_view failure;
    } cases[] = {
        {Message("Some", AppInfo("<MtfName>TITLE</MtfName>") + name), "Message 'Some' has no MtfIdentifier."},
        {"<xsd:element name=\"A\"><xsd:complexType><xsd:choice/></xsd:complexType></xsd:element>",
         "bad_cast"},
        {Message("Some", name, Choice("At Least One Required", "")), "At Least One Required not supported!"},
        {Message("Some", name, Choice("", "<xsd:element name=\"Empty\"/>")),
         "Element 'Empty' has no type of a set."},
        {Message("Some", name, Set("name=\"A\"", "", "first")), "bad lexical cast"},
        {Message("Some", name, Set("name=\"A\"", "", "1", "s:UnknownType")), "xmlName: UnknownType"},
        {Message("Some", name, "<xsd:element name=\"A\" type=\"s\"/>"), "Element 'A' has no type of a set."},
    };
    for (const auto& [definitions, failure] : cases) {
        MessagesStandard standard;
        EXPECT_THAT(FailureOf([&] { standard.Messages(definitions); }), HasSubstr(failure)) << definitions;
        EXPECT_TRUE(standard.Root().messageFormats.empty());
    }
    MessagesStandard withoutSpecialSets("");
    EXPECT_THAT(FailureOf([&] { withoutSpecialSets.Messages(Message("Some", name)); }),
                HasSubstr("name: AMPLIFICATION"));
}

}  // namespace
}  // namespace Zireru4
