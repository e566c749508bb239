#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

using Definition::DefinitionText;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

std::string AppInfo(std::string_view texts) {
    return "<xsd:annotation><xsd:appinfo>" + std::string(texts) + "</xsd:appinfo></xsd:annotation>";
}

/// The usual set type, AircraftDataType with the setid ACDATA.
std::string Set(std::string_view annotation, std::string_view fields) {
    return "<xsd:complexType name=\"AircraftDataType\">" + std::string(annotation) +
           "<xsd:complexContent><xsd:extension base=\"SetBaseType\"><xsd:sequence>" + std::string(fields) +
           "</xsd:sequence><xsd:attribute name=\"SetId\" "
           "fixed=\"ACDATA\"/></xsd:extension></xsd:complexContent>"
           "</xsd:complexType>";
}

/// An element that refers to an elemental format; without numbers when there are none.
std::string Field(std::string_view attributes, std::string_view numbers = "FF1-1",
                  std::string_view annotation = "", std::string_view type = "f:WordsType") {
    std::string attribute;
    if (!numbers.empty())
        attribute = "<xsd:attribute name=\"ffirnFudn\" fixed=\"" + std::string(numbers) + "\"/>";
    return "<xsd:element " + std::string(attributes) + ">" + std::string(annotation) +
           "<xsd:complexType><xsd:simpleContent><xsd:extension base=\"" + std::string(type) + "\">" +
           attribute + "</xsd:extension></xsd:simpleContent></xsd:complexType></xsd:element>";
}

std::string Composite(std::string_view name, std::string_view numbers,
                      std::string_view type = "c:PlaceType") {
    return "<xsd:element name=\"" + std::string(name) +
           "\"><xsd:complexType><xsd:complexContent><xsd:extension base=\"" + std::string(type) +
           "\"><xsd:attribute name=\"ffirnFudn\" fixed=\"" + std::string(numbers) +
           "\"/></xsd:extension></xsd:complexContent></xsd:complexType></xsd:element>";
}

std::string Choice(std::string_view name, std::string_view annotation, std::string_view alternatives) {
    return "<xsd:element name=\"" + std::string(name) + "\">" + std::string(annotation) +
           "<xsd:complexType><xsd:choice>" + std::string(alternatives) +
           "</xsd:choice></xsd:complexType></xsd:element>";
}

std::string Group(std::string_view fields) {
    return "<xsd:element name=\"GroupOfFields\" minOccurs=\"0\" "
           "maxOccurs=\"7\"><xsd:complexType><xsd:sequence>" +
           std::string(fields) + "</xsd:sequence></xsd:complexType></xsd:element>";
}

/// A standard with the formats WordsType (1-1), OtherType (1234-1), FreeTextType and PlaceType (20-1).
class SetsStandard : public ImportedStandard {
public:
    SetsStandard() {
        const auto field = [](std::string_view name, std::string_view ffirn) {
            return "<xsd:simpleType name=\"" + std::string(name) + "\">" +
                   AppInfo("<FieldFormatIndexReferenceNumber>" + std::string(ffirn) +
                           "</FieldFormatIndexReferenceNumber><FudNumber>1</FudNumber>"
                           "<MinimumLength>1</MinimumLength><MaximumLength>9</MaximumLength>") +
                   "<xsd:restriction base=\"xsd:string\"><xsd:length "
                   "value=\"1\"/></xsd:restriction></xsd:simpleType>";
        };
        Fields("<xsd:simpleType name=\"FreeTextBaseType\"><xsd:restriction base=\"xsd:string\">"
               "<xsd:pattern value=\"[A-Z]*\"/></xsd:restriction></xsd:simpleType>"
               "<xsd:complexType name=\"FreeTextType\"><xsd:simpleContent>"
               "<xsd:extension base=\"FreeTextBaseType\"/></xsd:simpleContent></xsd:complexType>" +
               field("WordsType", "1") + field("OtherType", "1234"));
        Composites("<xsd:complexType name=\"PlaceType\">" +
                   AppInfo("<FieldFormatIndexReferenceNumber>20</FieldFormatIndexReferenceNumber>"
                           "<FudNumber>1</FudNumber>") +
                   "<xsd:sequence/></xsd:complexType>");
    }

    /// The last set, without the line of its name.
    std::string FieldsOfSet() {
        const std::string text = DefinitionText::Of(*Root().setFormats.back());
        return text.substr(text.find('\n') + 1);
    }
};

TEST(Sets, AreDescribedByTheirTypes) {
    const struct {
        std::string type;
        std::string_view set;
    } cases[] = {
        {Set("", ""), "ACDATA \"AIRCRAFT DATA\" AircraftDataType\n"},
        {Set(AppInfo("<ColumnarIndicator>Y</ColumnarIndicator>"), ""),
         "ACDATA \"\" AircraftDataType id  columnar\n"},
        {Set(AppInfo("<ColumnarIndicator>y</ColumnarIndicator><SetFormatName>A</SetFormatName>"
                     "<SetFormatName>NAME</SetFormatName><SetFormatIdentifier>ID</SetFormatIdentifier>"
                     "<MaximumRepeatabilityForGroupOfFields>unbounded</MaximumRepeatabilityForGroupOfFields>"
                     "<MinimumRepeatabilityForGroupOfFields>2</MinimumRepeatabilityForGroupOfFields>"
                     "<GroupOfFieldsOccurrenceCategory>Mandatory</GroupOfFieldsOccurrenceCategory>"),
             ""),
         "ACDATA \"NAME\" AircraftDataType id ID '2'..'-1' M\n"},
        // A plain sequence says nothing about a group.
        {"<xsd:complexType name=\"Plain\">" +
             AppInfo("<SetFormatName>NAME</SetFormatName><SetFormatIdentifier>ID</SetFormatIdentifier>"
                     "<MaximumRepeatabilityForGroupOfFields>9</MaximumRepeatabilityForGroupOfFields>") +
             "<xsd:sequence/></xsd:complexType>",
         "ID \"NAME\" Plain\n"},
        // A schema may name its own types with a prefix.
        {"<xsd:complexType name=\"CrewType\"><xsd:complexContent><xsd:extension base=\"s:SetBaseType\">"
         "<xsd:attribute name=\"setid\" fixed=\"CREW\"/></xsd:extension></xsd:complexContent>"
         "</xsd:complexType>",
         "CREW \"CREW\" CrewType\n"},
    };
    for (const auto& [type, set] : cases) {
        SetsStandard standard;
        standard.Sets(type + type);
        ASSERT_EQ(standard.Root().setFormats.size(), 2U);  // the other one is that of unrecognised lines
        EXPECT_EQ(DefinitionText::Of(*standard.Root().setFormats.back()), set);
    }
}

TEST(Sets, HoldAPositionForEachField) {
    const std::string annotated = AppInfo(
        "<FieldFormatPositionName>NAME </FieldFormatPositionName><ColumnHeader>H </ColumnHeader>"
        "<FieldFormatPositionConcept>C</FieldFormatPositionConcept><FieldDescriptor>D</FieldDescriptor>"
        "<AssignedFfirnFudUseDescription>U</AssignedFfirnFudUseDescription>"
        "<DefaultVariable>V</DefaultVariable><Justification>right</Justification>"
        "<OccurrenceCategory>Conditional</OccurrenceCategory>");
    const struct {
        std::string fields;
        std::string_view positions;
    } cases[] = {
        {Field("name=\"A\"", "FF1-1", annotated) + Field("name=\"B\" minOccurs=\"0\""),
         "  1 NAME <A> (C) column H 1..1 M =1: D:WordsType 0001/001 $V (U)\n"
         "  2 B <B> 0..1 O =2: WordsType 0001/001\n"},
        {Field("name=\"A\" minOccurs=\"0\" nillable=\"true\"", "FF1-1",
               AppInfo("<OccurrenceCategory>Conditional</OccurrenceCategory>")) +
             "<xsd:element name=\"Amplification\" type=\"AmplificationType\"/>" + Field("name=\"B\""),
         "  1 A <A> 0..1 C nillable =1: WordsType 0001/001\n  2 B <B> 1..1 M =2: WordsType 0001/001\n"},
        // What the field says holds for its first alternative.
        {Choice("A", annotated,
                Field("name=\"X\"", "FF1-1", AppInfo("<FieldDescriptor>E</FieldDescriptor>")) +
                    Composite("Y", "FF20-1")) +
             Field("name=\"B\""),
         "  1 NAME <A> (C) column H 1..1 M =1: E:WordsType 0001/001 <X> $V (U), PlaceType 0020/001 <Y>\n"
         "  2 B <B> 1..1 M =3: WordsType 0001/001\n"},
        {Field("name=\"A\"") + Group(Field("name=\"B\"") + Field("name=\"C\"")),
         "  1 A <A> 1..1 M =1: WordsType 0001/001\n"
         "  2 B <B> 1..1 M =2 in group from =2: WordsType 0001/001\n"
         "  3 C <C> 1..1 M =3 in group from =2: WordsType 0001/001\n"},
    };
    for (const auto& [fields, positions] : cases) {
        SetsStandard standard;
        standard.Sets(Set("", fields));
        EXPECT_EQ(standard.FieldsOfSet(), positions);
        EXPECT_THAT(standard.Reports(), IsEmpty());
    }

    SetsStandard columnar;
    columnar.Sets(
        Set(AppInfo("<ColumnarIndicator>Y</ColumnarIndicator>"),
            Choice("A", annotated, Field("name=\"X\"") + Field("name=\"Y\"")) + Field("name=\"B\"")));
    EXPECT_THAT(columnar.FieldsOfSet(), HasSubstr("(U) right, WordsType 0001/001 <Y> right\n"));
    EXPECT_THAT(columnar.FieldsOfSet(), EndsWith("=3: WordsType 0001/001\n"));
}

TEST(Sets, FindFieldFormatsByNumbersBeforeNames) {
    const struct {
        std::string field;
        std::string_view format;
    } cases[] = {
        {Field("name=\"A\"", "FF1234-1"), "OtherType 1234/001"},
        {Field("name=\"A\"", "xFF1234/001y"), "OtherType 1234/001"},
        {Field("name=\"A\"", "FF99-1"), "WordsType 0001/001"},
        {Field("name=\"A\"", "none"), "WordsType 0001/001"},
        {Field("name=\"A\"", "FF0-0"), "WordsType 0001/001"},
        // Not that of the field before it.
        {Field("name=\"B\"", "FF1234-1") + Field("name=\"A\"", ""), "WordsType 0001/001"},
        {Composite("A", "FF20-1", "c:Unknown"), "PlaceType 0020/001"},
        {Composite("A", "FF20-9", "PlaceType"), "PlaceType 0020/001"},
    };
    for (const auto& [field, format] : cases) {
        SetsStandard standard;
        standard.Sets(Set("", field));
        EXPECT_THAT(standard.FieldsOfSet(), HasSubstr(": " + std::string(format) + "\n")) << field;
    }
}

TEST(Sets, TellWhichFieldHasTheNumbersOfAnotherType) {
    SetsStandard standard;
    standard.Sets(Set("", Field("name=\"A\"") + Field("name=\"B\"", "FF1234-1") +
                              Field("name=\"Text\"", "FF1234-1", "", "f:FreeTextType")));
    EXPECT_THAT(
        standard.Reports(),
        ElementsAre(HasSubstr("'WordsType' has the numbers of 'OtherType', which counts in its place.")));
}

TEST(Sets, HoldFieldsThatNameTheirTypeInAnAttribute) {
    SetsStandard standard;
    const std::string annotation = AppInfo("<FieldDescriptor>D</FieldDescriptor>");
    standard.Sets(Set("", "<xsd:element name=\"A\" type=\"f:WordsType\" minOccurs=\"0\">" + annotation +
                              "</xsd:element><xsd:element name=\"B\" type=\"c:PlaceType\"/>" +
                              Choice("C", "",
                                     "<xsd:element name=\"X\" type=\"f:OtherType\"/>"
                                     "<xsd:element name=\"Y\" type=\"f:FreeTextType\"/>")));
    EXPECT_EQ(standard.FieldsOfSet(),
              "  1 A <A> 0..1 O =1: D:WordsType 0001/001\n"
              "  2 B <B> 1..1 M =2: PlaceType 0020/001\n"
              "  3 C <C> 1..1 M =3: OtherType 1234/001 <X>, FreeTextType 0000001 <Y>\n");
    EXPECT_THAT(standard.Reports(), IsEmpty());
}

TEST(Sets, KnowDescriptorsWithoutTheColonBehindThem) {
    for (const auto& [written, descriptor] : {std::pair("TEL:", "TEL:"), {" TEL : ", "TEL:"}, {":", ""}}) {
        SetsStandard standard;
        const std::string text = "<FieldDescriptor>" + std::string(written) + "</FieldDescriptor>";
        standard.Sets(Set("", Field("name=\"A\"", "FF1-1", AppInfo(text))));
        EXPECT_THAT(standard.FieldsOfSet(),
                    EndsWith("=1: " + std::string(descriptor) + "WordsType 0001/001\n"));
    }
}

TEST(Sets, TellWhatTheyDoNotFollow) {
    const auto table = [](std::string_view indicator) {
        return AppInfo("<SetFormatName>A</SetFormatName><ColumnarIndicator>" + std::string(indicator) +
                       "</ColumnarIndicator>");
    };
    const struct {
        std::string set;
        std::vector<std::string> reports;
    } cases[] = {
        {Set("", "<xsd:element name=\"A\" type=\"x:WordsType\"/>"), {"Field 'A' has no format"}},
        {Set("", Field("name=\"A\" maxOccurs=\"3\"")), {"field 'A' counts once"}},
        {Set("", Field("name=\"Narrative\"") + "<xsd:element name=\"Amplification\" type=\"f:WordsType\"/>"),
         {"Field 'Narrative'", "Field 'Amplification'"}},
        {Set("", Group(Field("name=\"A\"")) + Group(Field("name=\"B\""))), {"second GroupOfFields"}},
        {Set("", "<xsd:element name=\"Row\" maxOccurs=\"2\"><xsd:complexType><xsd:sequence>" +
                     Field("name=\"A\"") + "</xsd:sequence></xsd:complexType></xsd:element>"),
         {"'Row' is not called GroupOfFields"}},
        {Set("", "<xsd:element name=\"A\"><xsd:complexType><xsd:choice minOccurs=\"0\">" +
                     Field("name=\"X\"") + "</xsd:choice></xsd:complexType></xsd:element>"),
         {"'A' does not follow its minOccurs"}},
        {Set("", Group(Field("name=\"A\"")) + Field("name=\"B\"") +
                     Field("name=\"C\"", "", "", "f:FreeTextType")),
         {"field 'B' only behind a single row"}},
        {Set(table("Yes"), Group(Field("name=\"A\""))), {"neither Y nor N"}},
        {Set(table("Y"), Field("name=\"A\"")), {"single row"}},
    };
    for (const auto& [set, reports] : cases) {
        SetsStandard standard;
        standard.Sets(set);
        ASSERT_EQ(standard.Reports().size(), reports.size()) << set;
        for (std::size_t i = 0; i < reports.size(); ++i)
            EXPECT_THAT(standard.Reports()[i], AllOf(HasSubstr(reports[i]), HasSubstr("'AircraftDataType'")));
    }
}

TEST(Sets, MarkTheSpecialOnesByTheirNames) {
    SetsStandard standard;
    standard.Sets(
        "<xsd:complexType name=\"SetBaseType\"><xsd:sequence><xsd:element name=\"MoreText\"/>"
        "<xsd:element name=\"Story\"/><xsd:element name=\"Ignored\"/></xsd:sequence></xsd:complexType>"
        "<xsd:complexType name=\"StoryType\"><xsd:sequence/></xsd:complexType>"
        "<xsd:complexType name=\"MoreTextType\"><xsd:sequence/></xsd:complexType>"
        "<xsd:complexType name=\"AmplificationType\"><xsd:sequence/></xsd:complexType>");
    EXPECT_EQ(standard.Root().GetAmplificationName(), "MoreText");
    EXPECT_EQ(standard.Root().GetNarrativeName(), "Story");
    std::string sets;
    for (const auto& set : standard.Root().setFormats) sets += DefinitionText::Of(*set);
    EXPECT_EQ(sets, "UNRECOG \"UNRECOGNISED\" Unrecognised free text #995\n"
                    "  1 FREE TEXT <FreeTextType> 1..1 M nillable =1: FreeTextType 0000001\n"
                    " \"STORY\" StoryType free text #997\n"
                    " \"MORE TEXT\" MoreTextType free text #996\n"
                    " \"AMPLIFICATION\" AmplificationType\n");
}

TEST(Sets, TellWhichOnesHaveNoNameOrThatOfASpecialSet) {
    SetsStandard standard;
    const std::string copied = AppInfo("<SetFormatName>NARRATIVE</SetFormatName>");
    standard.Sets("<xsd:complexType name=\"NarrativeType\"><xsd:sequence/></xsd:complexType>" +
                  Set(copied, Field("name=\"A\"")));
    EXPECT_THAT(standard.Reports(),
                ElementsAre(HasSubstr("neither setid nor SetFormatIdentifier, in set type 'NarrativeType'"),
                            HasSubstr("'AircraftDataType' has the SetFormatName of 'NarrativeType'")));
}

TEST(Sets, RefuseWhatIsNoSet) {
    const struct {
        std::string definitions;
        std::string_view failure;
    } cases[] = {
        {"<xsd:complexType name=\"SetBaseType\"><xsd:sequence><xsd:element name=\"A\"/></xsd:sequence>"
         "</xsd:complexType>",
         "SetBaseType base set incomplete."},
        {"<xsd:simpleType name=\"A\"><xsd:restriction base=\"xsd:integer\"/></xsd:simpleType>",
         "xsd:integer"},
        {Set("", Field("name=\"A\"", "FF9-1", "", "f:Unknown")), "name: Unknown"},
        {Set("", Composite("A", "FF9-1", "c:Unknown")),
         "Unable to find field format in standard, name: Unknown"},
        {Set("", Field("name=\"A\"", "FF1-99999999999")), "bad lexical cast"},
        {"<xsd:complexType name=\"A\"><xsd:simpleContent><xsd:extension "
         "base=\"f:WordsType\"/></xsd:simpleContent>"
         "</xsd:complexType>",
         "Type 'A' has a field format outside a field: f:WordsType"},
        {"<xsd:complexType name=\"A\"><xsd:choice>" + Group("") + "</xsd:choice></xsd:complexType>",
         "'GroupOfFields' stands outside a set"},
        {"<xsd:complexType name=\"A\"><xsd:sequence><xsd:choice/></xsd:sequence></xsd:complexType>",
         "Choice 'A' stands among the fields of a set"},
    };
    for (const auto& [definitions, failure] : cases) {
        SetsStandard standard;
        EXPECT_THAT(FailureOf([&] { standard.Sets(definitions); }), HasSubstr(failure)) << definitions;
    }
    ImportedStandard withoutFreeText;
    EXPECT_THAT(FailureOf([&] { withoutFreeText.Sets(""); }), HasSubstr("name: FreeTextType"));
}

}  // namespace
}  // namespace Zireru4
