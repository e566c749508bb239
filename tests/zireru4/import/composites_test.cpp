#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

using Definition::DefinitionText;
using testing::HasSubstr;

std::string Use(int number, std::string_view name) {
    return "<xsd:appinfo><FieldFormatIndexReferenceNumber>20</FieldFormatIndexReferenceNumber><FudNumber>" +
           std::to_string(number) + "</FudNumber><FudName>" + std::string(name) +
           "</FudName><FudExplanation>E</FudExplanation></xsd:appinfo>";
}

std::string CompositeType(std::string_view uses, std::string_view content) {
    return "<xsd:complexType name=\"PlaceType\"><xsd:annotation>" + std::string(uses) +
           "</xsd:annotation><xsd:sequence>" + std::string(content) + "</xsd:sequence></xsd:complexType>";
}

class CompositeFields : public testing::Test {
protected:
    CompositeFields() {
        standard_.Fields(R"(
            <xsd:simpleType name="LetterType"><xsd:annotation><xsd:appinfo><EntryType>Instructive</EntryType>
                <FieldFormatIndexReferenceNumber>1</FieldFormatIndexReferenceNumber><FudNumber>1</FudNumber>
                <MinimumLength>1</MinimumLength><MaximumLength>1</MaximumLength></xsd:appinfo></xsd:annotation>
                <xsd:restriction base="xsd:string"><xsd:pattern value="[A-F]"/><xsd:pattern value="[X]"/>
                </xsd:restriction></xsd:simpleType>
            <xsd:simpleType name="NumberType"><xsd:restriction base="xsd:integer"><xsd:pattern value="[0-9]+"/>
                </xsd:restriction></xsd:simpleType>)");
    }

    ImportedStandard standard_;
};

TEST_F(CompositeFields, ExistOnceForEachUse) {
    standard_.Composites(CompositeType(Use(1, "ONE") + Use(2, "TWO") + Use(1, "AGAIN"),
                                       R"(<xsd:element name="Letter" type="f:LetterType"/>
                                          <xsd:element name="Number" type="NumberType"/>)") +
                         "<xsd:complexType name=\"Passed\"><xsd:choice/></xsd:complexType>");
    std::string formats;
    for (const auto& format : standard_.Root().compositeFieldFormats) formats += DefinitionText::Of(*format);
    EXPECT_EQ(formats,
              "0020/001 PlaceType \"ONE\" (E) LetterType <Letter> NumberType <Number> of [A-F] [X] [0-9]\n"
              "0020/002 PlaceType \"TWO\" (E) LetterType <Letter> NumberType <Number> of [A-F] [X] [0-9]\n");
}

TEST_F(CompositeFields, WithoutNumberHaveTheirNameOnce) {
    standard_.Composites(CompositeType(Use(0, "ONE") + Use(0, "TWO"), ""));
    ASSERT_EQ(standard_.Root().compositeFieldFormats.size(), 1U);
    EXPECT_EQ(standard_.Root().compositeFieldFormats.front()->format.fudName, "ONE");
}

TEST_F(CompositeFields, TellWhichPartsCountOnceAllTheSame) {
    standard_.Composites(CompositeType(Use(1, "ONE") + Use(2, "TWO"),
                                       R"(<xsd:element name="Letter" type="f:LetterType" minOccurs="0"/>
                                          <xsd:element name="Number" type="f:NumberType"/>
                                          <xsd:element name="More" type="f:NumberType" maxOccurs="2"/>)"));
    EXPECT_THAT(standard_.Reports(), testing::ElementsAre(HasSubstr("'Letter' of 'PlaceType'"),
                                                          HasSubstr("'More' of 'PlaceType'")));
}

TEST_F(CompositeFields, RefuseWhatIsNoComposite) {
    const struct {
        std::string definitions;
        std::string_view failure;
    } cases[] = {
        {"<xsd:complexType name=\"A\"><xsd:sequence/></xsd:complexType>", "must contain annotations"},
        {"<xsd:simpleType name=\"A\"><xsd:restriction base=\"xsd:decimal\"/></xsd:simpleType>",
         "xsd:decimal"},
        {CompositeType(Use(1, "ONE"), "<xsd:choice/>"), "bad_cast"},
        {CompositeType(Use(1, "ONE"), "<xsd:element name=\"A\" type=\"a:b:LetterType\"/>"),
         "name: b:LetterType"},
        {CompositeType("<xsd:appinfo><FudNumber>1</FudNumber></xsd:appinfo>", ""), "bad lexical cast"},
    };
    for (const auto& [definitions, failure] : cases) {
        EXPECT_THAT(FailureOf([&] { standard_.Composites(definitions); }), HasSubstr(failure)) << definitions;
    }
    EXPECT_TRUE(standard_.Root().compositeFieldFormats.empty());
}

}  // namespace
}  // namespace Zireru4
