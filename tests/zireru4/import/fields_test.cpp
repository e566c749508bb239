#include <string>
#include <string_view>
#include <vector>

#include <gmock/gmock.h>

#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

using Definition::DefinitionText;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// An annotation with the numbers 12 and 3, lengths from 2 to 10, and more texts.
std::string Annotation(std::string_view texts) {
    return "<xsd:annotation><xsd:appinfo><FieldFormatIndexReferenceNumber>12</"
           "FieldFormatIndexReferenceNumber>"
           "<FudNumber>3</FudNumber><MinimumLength>2</MinimumLength><MaximumLength>10</MaximumLength>" +
           std::string(texts) + "</xsd:appinfo></xsd:annotation>";
}

std::string SimpleType(std::string_view annotation, std::string_view facets, std::string_view name = "AType",
                       std::string_view base = "xsd:string") {
    return "<xsd:simpleType name=\"" + std::string(name) + "\">" + std::string(annotation) +
           "<xsd:restriction base=\"" + std::string(base) + "\">" + std::string(facets) +
           "</xsd:restriction></xsd:simpleType>";
}

std::string ComplexType(std::string_view name, std::string_view base) {
    return "<xsd:complexType name=\"" + std::string(name) + "\"><xsd:simpleContent><xsd:extension base=\"" +
           std::string(base) + "\"/></xsd:simpleContent></xsd:complexType>";
}

std::string Value(std::string_view appInfos) {
    return "<xsd:enumeration value=\"ignored\"><xsd:annotation>" + std::string(appInfos) +
           "</xsd:annotation></xsd:enumeration>";
}

TEST(ElementalFields, FollowTheirSimpleTypes) {
    constexpr std::string_view kPattern = "<xsd:pattern value=\"[A-F]\"/>";
    const struct {
        std::string type;
        std::string_view format;
    } cases[] = {
        // What the type says about itself.
        {SimpleType("", ""), "0000000 AType free text 1..1 instructive /[\\s\\S]*/ of [\\s\\S]\n"},
        {SimpleType(Annotation("<EntryType>INSTRUCTIVE</EntryType><FudName>N</FudName>"
                               "<FudExplanation>E</FudExplanation><InputAssistance>I</InputAssistance>"),
                    kPattern),
         "0012/003 AType \"N\" (E) pattern 2..10 instructive /[A-F]/ help: I; of [A-F]\n"},
        {SimpleType(Annotation("<EntryType>Range</EntryType><DataType>Literal</DataType>"
                               "<StartValue>A</StartValue><FinishValue>F</FinishValue>"),
                    kPattern),
         "0012/003 AType range 2..10 Literal 'A' '' 'F' '' /[A-F]/ of [A-F]\n"},
        {SimpleType(Annotation(""), "<xsd:minInclusive value=\"-7\"/><xsd:maxInclusive value=\"012\"/>",
                    "AType", "xsd:integer"),
         "0012/003 AType integer 2..10 [-7, 12] /[+\\-0-9]+/ of [+\\-0-9]\n"},
        {SimpleType("", kPattern, "AType", "xsd:integer"),
         "0000000 AType integer 1..20 [-999999999999999999, 999999999999999999] /[A-F]/ of [A-F]\n"},
        {SimpleType(Annotation("<MinimumDecimalPlaces>1</MinimumDecimalPlaces>"
                               "<MaximumDecimalPlaces>2</MaximumDecimalPlaces>"),
                    "<xsd:minInclusive value=\"-0.50\"/>", "AType", "xsd:decimal"),
         "0012/003 AType decimal 2..10 [-0.50, 999999999999999999] places 1..2 /[+\\-0-9.]+/ of "
         "[+\\-0-9.]\n"},

        // Lengths.
        {SimpleType(Annotation(""), "<xsd:minLength value=\"1\"/><xsd:maxLength value=\"20\"/>"),
         "0012/003 AType pattern 1..20 instructive /[\\s\\S]*/ of [\\s\\S]\n"},
        {SimpleType(Annotation(""), "<xsd:minLength value=\"0\"/><xsd:maxLength value=\"20\"/>"),
         "0012/003 AType pattern 2..10 instructive /[\\s\\S]*/ of [\\s\\S]\n"},
        {SimpleType(Annotation(""), "<xsd:length value=\"3\"/><xsd:maxLength value=\"20\"/>"),
         "0012/003 AType pattern 3..3 instructive /[\\s\\S]*/ of [\\s\\S]\n"},

        // Values of lists.
        {SimpleType(
             Annotation(""),
             Value("<xsd:appinfo><DataCode>AB</DataCode><DataItem>one</DataItem></xsd:appinfo>"
                   "<xsd:appinfo><DataCode>lacks an item</DataCode></xsd:appinfo>"
                   "<xsd:appinfo><DataCode>C</DataCode><DataCode>BA-</DataCode><DataItem>two</DataItem>"
                   "<Explanation>E</Explanation><InputAssistance>I</InputAssistance></xsd:appinfo>")),
         "0012/003 AType list 2..10 AB=one BA-=two (E) help: I; of [\\-AB]\n"},
    };
    for (const auto& [type, format] : cases) {
        ImportedStandard standard;
        standard.Fields(type);
        EXPECT_EQ(DefinitionText::Of(*standard.Root().elementalFieldFormats.at(0)), format) << type;
        EXPECT_THAT(standard.Reports(), IsEmpty());
    }
}

std::string Code(std::string_view code) {
    return Value("<xsd:appinfo><DataCode>" + std::string(code) +
                 "</DataCode><DataItem>I</DataItem></xsd:appinfo>");
}

TEST(ElementalFields, AreAtLeastAsWideAsTheirCodes) {
    const struct {
        std::string type;
        std::string_view format;
    } cases[] = {
        {SimpleType(Annotation(""), Code("AB") + Code("ABCDE")), "list 2..10 "},
        {SimpleType(Annotation(""), Code("A") + Code("ABCDEFGHIJK")), "list 1..11 "},
        {SimpleType(Annotation(""), "<xsd:length value=\"3\"/>" + Code("ABCD") + Code("ÄÖÜ")), "list 3..4 "},
        // A field without a value has it in every format.
        {SimpleType(Annotation(""), Code("-") + Code("AB")), "list 2..10 "},
        {SimpleType("", Code("ABC") + Code("AB") + Code("ABCD")), "list 2..4 "},
        {SimpleType("", Code("-")), "list 1..1 "},
    };
    for (const auto& [type, format] : cases) {
        ImportedStandard standard;
        standard.Fields(type);
        EXPECT_THAT(DefinitionText::Of(*standard.Root().elementalFieldFormats.at(0)),
                    HasSubstr(" AType " + std::string(format)))
            << type;
        EXPECT_THAT(standard.Reports(), IsEmpty());
    }
}

TEST(ElementalFields, TellWhichValuesDoNotCount) {
    const struct {
        std::string type;
        std::string_view format, report;
    } cases[] = {
        {SimpleType(Annotation("<EntryType>Range</EntryType><DataType>Numeric</DataType>"), ""),
         "0012/003 AType undefined 2..10 of\n", "The DataType of 'AType'"},
        {SimpleType(Annotation(""), Code("ABC") + Code("") + "<xsd:enumeration value=\"ABC\"/>"),
         "0012/003 AType list 2..10 ABC=I of [ABC]\n", "do not count, in 'AType': 2"},
        {SimpleType(Annotation("<EntryType>Instructive</EntryType>"), Code("ABC")),
         "0012/003 AType pattern 2..10 instructive /[\\s\\S]*/ of [\\s\\S]\n", "The enumeration of 'AType'"},
    };
    for (const auto& [type, format, report] : cases) {
        ImportedStandard standard;
        standard.Fields(type);
        EXPECT_EQ(DefinitionText::Of(*standard.Root().elementalFieldFormats.at(0)), format);
        EXPECT_THAT(standard.Reports(), ElementsAre(HasSubstr(std::string(report))));
    }
}

TEST(ElementalFields, AllowAllValuesOfTheirBaseWhereTheyHaveNoPattern) {
    const auto range = [](std::string_view base, std::string_view annotation) {
        return SimpleType(annotation, "<xsd:minInclusive value=\"1\"/><xsd:maxInclusive value=\"50\"/>",
                          "AType", base);
    };
    const struct {
        std::string type;
        std::vector<std::string_view> right, wrong;
    } cases[] = {
        {range("xsd:integer", ""), {"5", "+50"}, {"0", "51", "5.0", "FIVE", "5-"}},
        {range("xsd:integer", Annotation("")), {"05"}, {"5"}},  // too short
        {SimpleType("", "", "AType", "xsd:integer"), {"0", "-123456"}, {"1.5"}},
        {SimpleType("", "<xsd:minInclusive value=\"0.5\"/>", "AType", "xsd:decimal"),
         {"0.5", "7000"},
         {"0.4"}},
        {range("xsd:decimal", ""), {"5", "1.25", "+5."}, {"50.01", ".5", ".", "1.2.5"}},
        {SimpleType("", "<xsd:minLength value=\"2\"/><xsd:maxLength value=\"5\"/>"),
         {"A 1?"},
         {"A", "ABCDEF"}},
        {SimpleType(Annotation("<EntryType>Range</EntryType><DataType>String</DataType>"), ""),
         {"AB"},
         {"A"}},
        {ComplexType("FreeTextType", "FreeTextBaseType") + SimpleType("", "", "FreeTextBaseType"),
         {"TWO\nLINES: a/b"},
         {"A//B"}},
    };
    for (const auto& [type, right, wrong] : cases) {
        ImportedStandard standard;
        standard.Fields(type);
        const Definition::ElementalFieldFormat& format = *standard.Root().elementalFieldFormats.at(0);
        for (const std::string_view value : right) EXPECT_TRUE(format.IsValid(value)) << type << value;
        for (const std::string_view value : wrong) EXPECT_FALSE(format.IsValid(value)) << type << value;
    }
}

TEST(ElementalFields, ReadLengthsAsDecimalNumbers) {
    const struct {
        std::string_view text;
        std::uint32_t length;
    } cases[] = {{"010", 10}, {"08", 8}, {"0x1F", 31}, {"-1", 1}};
    for (const auto& [text, length] : cases) {
        ImportedStandard standard;
        standard.Fields(SimpleType("<xsd:annotation><xsd:appinfo>"
                                   "<FieldFormatIndexReferenceNumber>1</FieldFormatIndexReferenceNumber>"
                                   "<FudNumber>1</FudNumber><MinimumLength>1</MinimumLength><MaximumLength>" +
                                       std::string(text) + "</MaximumLength></xsd:appinfo></xsd:annotation>",
                                   ""));
        const Definition::ElementalFieldFormat& format = *standard.Root().elementalFieldFormats.at(0);
        EXPECT_EQ(format.maximumLength, length) << text;
        EXPECT_EQ(format.format.IsFreeText(), text == "-1") << text;
    }
}

TEST(ElementalFields, ShareRunningNumbersWhereTheyHaveNone) {
    ImportedStandard standard;
    standard.Fields(SimpleType("", "", "First") + ComplexType("SecondType", "FreeTextBaseType") +
                    SimpleType("", "", "WithoutNumber", "xsd:integer") +
                    SimpleType(Annotation(""), "", "WithNumber") + SimpleType("", "", "Third") +
                    // These are known, by their numbers or by their names.
                    SimpleType(Annotation(""), "", "SameNumber") + SimpleType("", "", "First") +
                    ComplexType("SecondType", "BlankSpaceCharacterBaseType"));
    std::vector<std::string> formats;
    for (const auto& format : standard.Root().elementalFieldFormats)
        formats.push_back(format->format.GetFirnFudn() + " " + std::string(format->format.name));
    EXPECT_THAT(formats, ElementsAre("0000000 First", "0000001 SecondType", "0000000 WithoutNumber",
                                     "0012/003 WithNumber", "0000002 Third"));
    EXPECT_THAT(
        standard.Reports(),
        ElementsAre(HasSubstr("'SameNumber' has the numbers of 'WithNumber', which counts in its place.")));
}

TEST(ElementalFields, TakeNoNumberThatAnotherOneHas) {
    std::string withoutUse = Annotation("");
    withoutUse.replace(withoutUse.find("<FudNumber>3") + 11, 1, "0");
    ImportedStandard standard;
    standard.Fields(SimpleType("", "", "A") + SimpleType("", "", "B") + SimpleType("", "", "C") +
                    SimpleType(withoutUse, "", "WithoutNumber") + SimpleType(Annotation(""), "", "HasIt"));
    const auto* format =
        standard.Root().Find(Definition::kElementalByKey, "0012/003", Definition::Report::No);
    ASSERT_TRUE(format);
    EXPECT_EQ(format->format.name, "HasIt");
}

TEST(ElementalFields, CompleteComplexTypesFromTheirSimpleTypes) {
    ImportedStandard standard;
    standard.Fields(
        ComplexType("MyFreeTextType", "MyFreeTextBaseType") +
        SimpleType(Annotation("<EntryType>unknown</EntryType><InputAssistance>I</InputAssistance>"),
                   "<xsd:pattern value=\"[A-F]*\"/>", "MyFreeTextBaseType") +
        SimpleType("", "<xsd:length value=\"1\"/><xsd:pattern value=\"[ ]\"/>",
                   "BlankSpaceCharacterBaseType") +
        // A simple type in place of the complex one has values of its own.
        SimpleType(Annotation("").replace(Annotation("").find("12"), 2, "13"), "",
                   "BlankSpaceCharacterType"));
    EXPECT_EQ(DefinitionText::Of(standard.Root()),
              "0000000 MyFreeTextType free text 2..10 /[A-F]*/ help: I; of [A-F]\n"
              "0012/003 MyFreeTextBaseType pattern 2..10 instructive /[A-F]*/ help: I; of [A-F]\n"
              "0000001 BlankSpaceCharacterBaseType pattern 1..1 instructive /[ ]/ of [ ]\n"
              "0013/003 BlankSpaceCharacterType pattern 1..1 blank instructive /[\\s\\S]*/ /[ ]/ of [\\s\\S] "
              "[ ]\n\n\n\n");
}

TEST(ElementalFields, RefuseWhatIsNoField) {
    const auto withNumbers = [](std::string_view number, std::string_view length) {
        return SimpleType("<xsd:annotation><xsd:appinfo><FieldFormatIndexReferenceNumber>1"
                          "</FieldFormatIndexReferenceNumber><FudNumber>" +
                              std::string(number) +
                              "</FudNumber><MinimumLength>1</MinimumLength><MaximumLength>" +
                              std::string(length) + "</MaximumLength></xsd:appinfo></xsd:annotation>",
                          "");
    };
    const struct {
        std::string definitions;
        std::string_view failure;
    } cases[] = {
        {"<xsd:complexType name=\"A\"><xsd:choice/></xsd:complexType>", "type choice in complexType"},
        {"<xsd:complexType name=\"A\"><xsd:sequence/></xsd:complexType>", "type sequence in complexType"},
        {"<xsd:complexType name=\"A\"><xsd:complexContent><xsd:extension base=\"B\"/></xsd:complexContent>"
         "</xsd:complexType>",
         "type extension in complexContent"},
        {SimpleType(Annotation("<EntryType>list</EntryType>"), ""),
         "Error reading elemental field: AType - unsupported entry type"},
        {ComplexType("A", "OtherType"), "Invalid complexType 'A', extension base must be FreeTextBaseType or "
                                        "BlankSpaceCharacterBaseType."},
        {SimpleType("", "", "MyFreeTextBaseType"), "name: MyFreeTextType"},
        {withNumbers("", "1"), "bad lexical cast"},
        {withNumbers("1", ""), "mpz_set_str"},
        {withNumbers("1", "1x"), "mpz_set_str"},
    };
    for (const auto& [definitions, failure] : cases) {
        ImportedStandard standard;
        EXPECT_THAT(FailureOf([&] { standard.Fields(definitions); }), HasSubstr(failure)) << definitions;
    }
}

}  // namespace
}  // namespace Zireru4
