#include <gmock/gmock.h>

#include <stdexcept>

#include <boost/lexical_cast/bad_lexical_cast.hpp>

#include "zireru4/import/snippet.h"
#include "zireru4/import/xsd/documents.h"
#include "zireru4/import/xsd/tree_text.h"

namespace {

/// Definitions of a schema, the nodes that they give, and the reports.
struct Case {
    std::string definitions;
    std::string nodes;
    std::vector<std::string> reports = {};
};

void Check(const std::vector<Case>& cases) {
    for (const Case& test : cases) {
        SCOPED_TRACE(test.definitions);
        const LogFile log;
        const SchemaSnippet snippet(InSchema(test.definitions));
        const auto schema = XSD::OpenSchema(snippet.File());
        std::string nodes;
        for (const auto& child : schema->children)
            nodes += (nodes.empty() ? "" : "; ") + TreeText::Of(*child);
        EXPECT_EQ(nodes, test.nodes);
        EXPECT_EQ(WithoutPlaces(log.Reports()), test.reports);
    }
}

std::string InType(const std::string& content) {
    return "<xsd:complexType name='T'>" + content + "</xsd:complexType>";
}

std::string InSequence(const std::string& content) {
    return InType("<xsd:sequence>" + content + "</xsd:sequence>");
}

std::string InExtension(const std::string& content) {
    return InType("<xsd:complexContent><xsd:extension base='B'>" + content +
                  "</xsd:extension></xsd:complexContent>");
}

std::string Restriction(const std::string& base, const std::string& content) {
    return "<xsd:simpleType name='T'><xsd:restriction base='" + base + "'>" + content +
           "</xsd:restriction></xsd:simpleType>";
}

/// An annotation with one appinfo.
std::string Note(const std::string& texts) {
    return "<xsd:annotation><xsd:appinfo>" + texts + "</xsd:appinfo></xsd:annotation>";
}

TEST(SchemaDefinitions, AnnotationsKeepTheTextOfEachElementUnderItsName) {
    Check({
        {InSequence(""), "sequence T"},
        {InSequence("<xsd:annotation/>"), "sequence T"},
        {InSequence("<xsd:annotation><xsd:appinfo/></xsd:annotation>"), "sequence T{}"},
        {InSequence("<xsd:annotation><xsd:documentation><A>x</A></xsd:documentation></xsd:annotation>"),
         "sequence T"},
        {InSequence(Note("<A> 12 </A><B> </B><B/><a>y</a><A>1</A>")), "sequence T{A: 12 ,A:1,a:y}"},
        {InSequence(Note("<A>\n  a b\n\t c \n  d\n</A><B>a\nb</B>")), "sequence T{A:a b c d,B:a\nb}"},
        {InSequence(Note("<A><B>x</B></A><C>y</C>")), "sequence T{B:x,C:y}"},
        {InSequence(Note("<A>x<B/>y</A><C>z</C>") + Note("<A>x</A>")), "sequence T{A:xy,C:z}{A:x}"},
        {InSequence(Note("<A>1 &lt; 2<!-- so --> <![CDATA[& 2 > 1]]></A>")), "sequence T{A:1 < 2 & 2 > 1}"},
    });
}

TEST(SchemaDefinitions, TypesAreTheirContentWithNameAttributesAndAnnotations) {
    const std::string forPeople =
        "<xsd:annotation><xsd:documentation><xsd:element name='X'/></xsd:documentation></xsd:annotation>";
    const std::string type = "<xsd:complexType><xsd:sequence>" + Note("<A>1</A>") + "</xsd:sequence>" +
                             Note("<A>lost</A>") + Note("<A>2</A>") + forPeople + "</xsd:complexType>";
    Check({
        {forPeople + "<xsd:element name='E'>" + type + Note("<A>3</A>") + forPeople + "</xsd:element>",
         "sequence E{A:1}{A:2}{A:3}"},
        {"<xsd:element name='E'>" + InSequence("") + "</xsd:element>", "sequence T"},
        {"<xsd:element name='E' type='T'/>", ""},
        {"<xsd:element name='E'>" + Note("") + "</xsd:element>",
         "",
         {"Annotation node found out of context in 'E'."}},
        {"<xsd:element name='E'><xsd:key/></xsd:element>",
         "",
         {"Error parsing element, 'key' element is not supported."}},
        {InType("<xsd:attribute name='a' fixed='0'/><xsd:sequence/><xsd:attribute name='Code' fixed='1'/>"
                "<xsd:attribute name='CODE' fixed='2'/><xsd:attribute name='b'/><xsd:anyAttribute/>"),
         "sequence T @Code=2",
         {"Unsupported schema structure, attribute must not occur in the beginning of complexType element"}},
        {InType("<xsd:sequence/><xsd:choice/>"), "choice T 1..1"},
        {InType("") + Note("<element name='E'/>"), ""},
    });
}

TEST(SchemaDefinitions, SequencesAndChoicesHoldElementsAndEachOther) {
    const std::string inSequence =
        "Invalid schema definition, element does not allow entities of type 'any').";
    const std::string inElement =
        "Invalid schema definition, sequence or choice element does not allow entities of type 'key').";
    const std::string incomplete =
        "Illegal schema definition, attribute element of complexType 'T' is missing name or fixed value.";
    Check({
        {InSequence("<xsd:element name='A' type='f:A' nillable='true'/><xsd:choice minOccurs='0'>"
                    "<xsd:sequence><xsd:element name='B'/></xsd:sequence><xsd:element name='C'/></xsd:choice>"
                    "<xsd:element name='D'/>"),
         "sequence T(element A 1..1 f:A nillable=true, "
         "choice T 0..1(element B 1..1, element C 1..1), element D 1..1)"},
        {InType("<xsd:choice><xsd:sequence><xsd:element name='A'/><xsd:element name='B'/></xsd:sequence>"
                "<xsd:element name='C'/></xsd:choice>"),
         "choice T 1..1(element C 1..1)",
         {"A sequence in a choice must hold one element, this one is passed over."}},
        {InSequence(
             "<xsd:element name='A'>" + Note("<A>1</A>") + "<xsd:complexType><xsd:sequence/>" +
             "</xsd:complexType><xsd:attribute name='a' fixed='1'/><xsd:attribute name='b'/><xsd:key/>" +
             Note("<A>2</A>") + "</xsd:element>"),
         "sequence T(element A 1..1{A:1}{A:2} @a=1(sequence))",
         {incomplete, inElement}},
        {InSequence("<xsd:attribute name='a' fixed='1'/><xsd:attribute fixed='1'/>"),
         "sequence T @a=1",
         {incomplete}},
        // What an unknown element holds counts all the same, whatever its name.
        {InSequence("<xsd:any>" + Note("<A>1</A>") + "</xsd:any><xsd:element name='A'/>"),
         "sequence T{A:1}(element A 1..1)",
         {inSequence, inSequence}},
        {InSequence("<xsd:sequence><xsd:element name='A'/></xsd:sequence><xsd:element name='B'/>") +
             InType("<xsd:choice/>"),
         "sequence T(element A 1..1, element B 1..1); choice T 1..1",
         {"Invalid schema definition, element does not allow entities of type 'sequence').",
          "Invalid schema definition, element does not allow entities of type 'sequence')."}},
        {InSequence("<xsd:element><xsd:complexType name='U'><xsd:choice/></xsd:complexType></xsd:element>"),
         "sequence T(element  -1..-1  nillable=(choice U 1..1))",
         {"Error parsing sequence or choice (in complexType 'T'), no attributes are defined for element."}},
        {InType("<xsd:sequence minOccurs='0'/>"),
         "sequence T",
         {"Invalid schema definition, parameters on sequence-elements are not allowed (found in 'T')."}},
        {InType("<xsd:choice><xsd:attribute name='a' fixed='1'/></xsd:choice>"),
         "choice T 1..1",
         {"Invalid schema definition, choice element does not allow entities of type 'attribute')."}},
    });
}

TEST(SchemaDefinitions, OccurrencesAreReportedWhenTheyContradictEachOther) {
    const std::string negative = "One or both of minOccurs and maxOccurs is set to negative value. "
                                 "This may cause validation issues.";
    const std::string less =
        "Value of maxOccurs is set to less then minOccurs. Setting maxOccurs to unbounded.";
    const auto choice = [](const std::string& occurrences) {
        return InType("<xsd:choice " + occurrences + "/>");
    };
    Check({
        {choice("minOccurs='0'"), "choice T 0..1"},
        {choice("minOccurs='2' maxOccurs='unbounded'"), "choice T 2..*"},
        {choice("maxOccurs='2147483647'"), "choice T 1..2147483647"},
        {choice("minOccurs='3' maxOccurs='2'"), "choice T 3..*", {less}},
        {choice("minOccurs='-1'"), "choice T -1..1", {negative}},
        {choice("minOccurs='0' maxOccurs='-3'"), "choice T 0..*", {negative, less}},
        {InSequence("<xsd:element name='A' minOccurs='2'/>"), "sequence T(element A 2..*)", {less}},
    });
}

TEST(SchemaDefinitions, ExtensionsHoldFixedAttributesAndTheElementsOfTheirSequence) {
    Check({
        {InExtension("<xsd:sequence><xsd:element name='A'/><xsd:choice><xsd:element name='B'/></xsd:choice>"
                     "<xsd:sequence><xsd:element name='C'/></xsd:sequence><xsd:element name='D'/>"
                     "</xsd:sequence><xsd:attribute name='a' fixed='1'/><xsd:attribute name='b'/>"
                     "<xsd:anyAttribute/>"),
         "extension T B @a=1(element A 1..1, element B 1..1, element C 1..1, element D 1..1)",
         {"Elements of xsd:choice count one after the other here, as in a plain sequence.",
          "Illegal schema definition, attribute element of complexContent in complexType 'T' is missing name "
          "or fixed value."}},
        {InType("<xsd:complexContent>" + Note("<A>2</A>") + "<xsd:extension base='B'>" + Note("<A>1</A>") +
                "</xsd:extension>" + "</xsd:complexContent>" + Note("<A>3</A>")),
         "extension T B{A:1}{A:2}{A:3}"},
        {InType("<xsd:complexContent><xsd:restriction/><xsd:extension/></xsd:complexContent>"),
         "extension",
         {"Invalid schema definition, complexContent does not allow entities of type 'restriction').",
          "Illegal schema definition, extension element of complexContent in complexType 'T' is missing base "
          "identifier."}},
        {InType("<xsd:simpleContent><xsd:extension base='B'>" + Note("<A>1</A>") +
                "<xsd:attribute ref='x'/><xsd:attribute ref='y' name='a' fixed='1'/><xsd:attribute name='b'/>"
                "</xsd:extension></xsd:simpleContent><xsd:attribute name='c' fixed='2'/>"),
         "simple T B{A:1} @a=1 @c=2 @ref=y"},
        {InType("<xsd:simpleContent><xsd:restriction base='B'><xsd:length value='1'/></xsd:restriction>"
                "</xsd:simpleContent>"),
         "",
         {"A restriction in simpleContent is not supported, the field has no format."}},
        {InType("<xsd:simpleContent id='i'><xsd:extension/></xsd:simpleContent>"),
         "",
         {"Unsupported attributes found while parsing simpleContent - 'T'",
          "Error parsing extension-element of simpleContent (in complexType 'T'), no attributes are "
          "defined"}},
    });
}

TEST(SchemaDefinitions, SimpleContentHasTheAnnotationsBesideItsExtension) {
    const std::string extension = "<xsd:extension base='B'>" + Note("<A>1</A>") + "</xsd:extension>";
    Check({
        {InType("<xsd:simpleContent>" + Note("<A>2</A>") + extension + "</xsd:simpleContent>" +
                Note("<A>3</A>")),
         "simple T B{A:1}{A:2}{A:3}"},
        {InType("<xsd:simpleContent>" + extension + Note("<A>2</A>") + "</xsd:simpleContent>"),
         "simple T B{A:1}{A:2}"},
    });
}

TEST(SchemaDefinitions, ElementsOfAllCountInTheirOrder) {
    const std::string all = "<xsd:all><xsd:element name='B'/><xsd:element name='A'/></xsd:all>";
    const std::string report = "Elements of xsd:all count one after the other here, as in a plain sequence.";
    Check({
        {InExtension(all), "extension T B(element B 1..1, element A 1..1)", {report}},
        {InType(all), "sequence T(element B 1..1, element A 1..1)", {report}},
    });
}

TEST(SchemaDefinitions, TellWhatDoesNotCount) {
    const std::string group = "<xsd:group ref='G'/>", report = "Groups of elements are not imported: 'G'";
    Check({
        {InExtension(group), "extension T B", {report}},
        {InExtension("<xsd:sequence>" + group + "</xsd:sequence>"), "extension T B", {report}},
        {InType(group), "", {report}},
        {"<xsd:group name='G'><xsd:sequence><xsd:element name='A'><xsd:complexType><xsd:sequence/>"
         "</xsd:complexType></xsd:element></xsd:sequence></xsd:group>",
         "",
         {report}},
        {InSequence("<xsd:element name='A' fixed='1'/><xsd:element ref='f:B'/>"),
         "sequence T(element A 1..1, element  1..1)",
         {"The fixed value of element 'A' is not checked.",
          "References to elements are not followed: 'f:B'"}},
    });
    for (const char* pattern : {"\\p{Lu}+", "A\\P{L}", "\\i\\c*", "[\\c]", "[A-Z-[IO]]+"}) {
        const LogFile log;
        const std::string facet = "<xsd:pattern value='" + std::string(pattern) + "'/>";
        XSD::OpenSchema(SchemaSnippet(InSchema(Restriction("xsd:string", facet))).File());
        EXPECT_THAT(log.Reports(), testing::ElementsAre(testing::HasSubstr(pattern)));
    }
    Check({{Restriction("xsd:string", "<xsd:pattern value='[A-Z\\]\\-[]-[0-9]\\\\i\\d'/>"),
            "string T -1 -1..-1 /[A-Z\\]\\-[]-[0-9]\\\\i\\d/"}});
}

TEST(SchemaDefinitions, SimpleTypesRestrictTextsAndNumbers) {
    const std::string annotated =
        "<xsd:enumeration value='A'>" + Note("<A>1</A>") + "</xsd:enumeration><xsd:enumeration value='B'/>";
    const auto integer = [](const std::string& minimum, const std::string& maximum) {
        return Restriction("xsd:integer", "<xsd:minInclusive value='" + minimum +
                                              "'/><xsd:maxInclusive value='" + maximum + "'/>");
    };
    Check({
        {Restriction("xsd:string", ""), "string T -1 -1..-1"},
        {Restriction("xsd:string", "<xsd:pattern value='[A-Z]'/><xsd:pattern value='1'/>" +
                                       std::string("<xsd:minLength value='2'/><xsd:maxLength value='3'/>")),
         "string T -1 2..3 /[A-Z]/ /1/"},
        {Restriction("xsd:string", "<xsd:length value='4'/>" + annotated + Note("<A>2</A>")),
         "string T 4 -1..-1{A:2}(value A{A:1}, value B)"},
        {"<xsd:simpleType name='T'><xsd:restriction base='xsd:string'/></xsd:simpleType>",
         "string T -1 0..2147483647",
         {"Error parsing string simpleType 'T', xsd:restriction is empty."}},
        {integer("007", "-007"), "integer T 7..-7"},
        {integer("-0", ""), "integer T 0..999999999999999999"},
        {integer("-99999999999999999999", "99999999999999999999"),
         "integer T -99999999999999999999..99999999999999999999"},
        {Restriction("xsd:decimal", "<xsd:minInclusive value='-0.50'/><xsd:maxInclusive value='1.0'/>"
                                    "<xsd:pattern value='1'/>"),
         "decimal T -0.50..1.0 /1/"},
        {Restriction("xsd:integer", "<xsd:length value='1'/>"),
         "integer T -999999999999999999..999999999999999999",
         {"Error parsing integer simpleType 'T', unsupported field in restriction 'length'"}},
        {"<xsd:simpleType name='T'>" + Note("<A>lost</A>") +
             "<xsd:restriction base='xsd:integer'/><xsd:restriction base='xsd:decimal'>" + Note("<A>1</A>") +
             "</xsd:restriction>" + Note("<A>2</A>") + "</xsd:simpleType>",
         "decimal T -999999999999999999..999999999999999999{A:1}{A:2}"},
        {Restriction("xs:string", "<xsd:length value='1'/>"),
         "",
         {"Error parsing simpleType-element 'T'. 'xs:string' restriction is not supported.",
          "Error parsing simpleType-element 'T'. 'length' element is not supported.",
          "Error parsing restriction-element of simpleType 'T', no attributes are defined"}},
        {"<xsd:simpleType><xsd:restriction base='xsd:integer'/></xsd:simpleType>",
         "integer  -999999999999999999..999999999999999999",
         {"Error parsing simpleType-element, no attributes are defined"}},
    });
}

TEST(SchemaDefinitions, NumbersThatAreNoneEndTheReading) {
    const LogFile log;
    const auto read = [](const std::string& definitions) {
        XSD::OpenSchema(SchemaSnippet(InSchema(definitions)).File());
    };
    for (const char* occurrences : {"many", "1.5", "2147483648", " 1"}) {
        const std::string choice = InType("<xsd:choice maxOccurs='" + std::string(occurrences) + "'/>");
        EXPECT_THROW(read(choice), boost::bad_lexical_cast) << occurrences;
    }
    for (const char* length : {"", "12a", "2147483648"}) {
        const std::string text = "<xsd:length value='" + std::string(length) + "'/>";
        EXPECT_THROW(read(Restriction("xsd:string", text)), boost::bad_lexical_cast) << length;
    }
    for (const char* bound : {"0.5", "1.5", "0x10", "many"}) {
        const std::string text = "<xsd:minInclusive value='" + std::string(bound) + "'/>";
        EXPECT_THROW(read(Restriction("xsd:integer", text)), std::invalid_argument) << bound;
    }
}

}  // namespace
