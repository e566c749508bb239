#include <gmock/gmock.h>

#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

using Import = void (ImportedStandard::*)(std::string_view definitions);

/// The definitions begin on line 4.
TEST(FaultsOfSchemas, NameTheirPlace) {
    const std::string numbers = "<xsd:annotation><xsd:appinfo><FieldFormatIndexReferenceNumber>1"
                                "</FieldFormatIndexReferenceNumber></xsd:appinfo></xsd:annotation>";
    const struct {
        Import import;
        std::string definitions, fault, place;
    } cases[] = {
        {&ImportedStandard::Fields,
         "<xsd:simpleType name='RightType'><xsd:restriction base='xsd:string'/>\n"
         "</xsd:simpleType>\n<xsd:simpleType name='AType'>" +
             numbers +
             "<xsd:restriction base='xsd:string'><xsd:length value='1'/></xsd:restriction>"
             "</xsd:simpleType>",
         "bad lexical cast", "line 6, 'AType'"},
        {&ImportedStandard::Fields,
         "<xsd:simpleType name='AType'>\n<xsd:restriction base='xsd:string'>\n<xsd:maxLength value='many'/>"
         "</xsd:restriction></xsd:simpleType>",
         "bad lexical cast", "line 6, 'AType'"},
        {&ImportedStandard::Composites, "<xsd:complexType name='AType'>\n<xsd:sequence/></xsd:complexType>",
         "must contain annotations", "line 4, 'AType'"},
        {&ImportedStandard::Sets,
         "<xsd:complexType name='SomeType'>\n<xsd:sequence>\n<xsd:element name='Some' maxOccurs='many'/>"
         "</xsd:sequence></xsd:complexType>",
         "bad lexical cast", "line 6, 'Some'"},
        {&ImportedStandard::Messages,
         "<xsd:element name='Some'>\n<xsd:complexType><xsd:choice/></xsd:complexType></xsd:element>",
         "bad_cast", "line 4, 'Some'"},
    };
    for (const auto& each : cases) {
        ImportedStandard standard;
        EXPECT_NE(FailureOf([&] { (standard.*each.import)("\n" + each.definitions); }), "");
        ASSERT_FALSE(standard.Reports().empty()) << each.definitions;
        EXPECT_THAT(standard.Reports().back(),
                    testing::AllOf(testing::HasSubstr(each.fault),
                                   testing::HasSubstr("/snippet.xsd, " + each.place + ")")));
    }
}

TEST(FaultsOfSchemas, APlusSignIsNone) {
    ImportedStandard standard;
    standard.Fields(
        "<xsd:simpleType name='AType'><xsd:restriction base='xsd:integer'>"
        "<xsd:minInclusive value='+1'/><xsd:maxInclusive value='+10'/></xsd:restriction></xsd:simpleType>");
    EXPECT_EQ(standard.Root().elementalFieldFormats.at(0)->integerRange->lowerBound, "1");
    EXPECT_EQ(standard.Root().elementalFieldFormats.at(0)->integerRange->upperBound, "10");
}

}  // namespace
}  // namespace Zireru4
