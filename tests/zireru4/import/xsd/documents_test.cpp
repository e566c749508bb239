#include "zireru4/import/xsd/documents.h"

#include <gmock/gmock.h>

#include "zireru4/import/snippet.h"
#include "zireru4/import/xsd/tree_text.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

std::string Read(std::shared_ptr<XSD::Schema> (&open)(const boost::filesystem::path&),
                 const std::string& document, std::vector<std::string> reports = {}) {
    const LogFile log;
    const auto schema = open(SchemaSnippet(document).File());
    EXPECT_EQ(WithoutPlaces(log.Reports()), reports) << document;
    return TreeText::Of(*schema);
}

TEST(SchemaDocuments, MessagesHaveTheirImportsApart) {
    const std::string document = R"(<?xml version="1.0"?><?any thing?>
        <!DOCTYPE xsd:schema [<!ENTITY name "N">]>
        <xsd:schema xmlns:xsd="http://www.w3.org/2001/XMLSchema" xmlns:ism="urn:is%6D" xml:lang="en"
                    targetNamespace="urn:a%20b">
          <xsd:annotation><xsd:appinfo><A>passed over</A></xsd:appinfo></xsd:annotation>
          <xsd:import namespace="urn:c" schemaLocation="c.xsd"/>
          <xsd:element name="&name;"><xsd:complexType><xsd:sequence/></xsd:complexType></xsd:element>
          <xsd:complexType name="T"><xsd:choice/></xsd:complexType>
        </xsd:schema>)";
    EXPECT_EQ(Read(XSD::OpenMessageSchema, document),
              "schema urn:a b en urn:ismimport urn:c c.xsd(sequence N)");
    EXPECT_EQ(Read(XSD::OpenSchema, document),
              "schema urn:a b(import urn:c c.xsd, sequence N, choice T 1..1)");
}

TEST(SchemaDocuments, TellWhatIsNotImported) {
    for (const std::string element : {"xsd:include", "xsd:redefine"}) {
        const std::string document =
            InSchema("<" + element + " schemaLocation='more.xsd'><xsd:annotation/></" + element +
                     "><xsd:element name='A' type='T'/>");
        const std::string inclusion = "Definitions in other files are not imported: 'more.xsd'";
        Read(XSD::OpenSchema, document, {inclusion});
        Read(XSD::OpenMessageSchema, document,
             {inclusion, "Message 'A' has no content, and is not imported."});
    }
}

TEST(SchemaDocuments, TellOnceThatElementsAreWrittenUnqualified) {
    const std::string qualified = "<schema targetNamespace='urn:x' elementFormDefault='qualified'/>";
    Read(XSD::OpenMessageSchema, qualified, {XSD::kElementsAreUnqualified});
    Read(XSD::OpenSchema, qualified);  // as who only asks which standard it is; builders tell
    EXPECT_TRUE(XSD::OpenSchema(SchemaSnippet(qualified).File())->hasQualifiedElements);
}

TEST(SchemaDocuments, WithoutTargetNamespaceAreReported) {
    const std::string report = "Error parsing schema, targetNamespace is missing";
    EXPECT_EQ(Read(XSD::OpenSchema, "<schema xmlns='urn:x'/>", {report}), "schema");
    EXPECT_EQ(Read(XSD::OpenMessageSchema, "<schema xmlns='urn:x' targetNamespace=''/>", {report}), "schema");
}

TEST(SchemaDocuments, ThatAreMissingDamagedOrNoSchemaAreFatal) {
    const std::string start = "<schema targetNamespace='urn:x'>";
    const std::string farAway(100'000, ' ');  // what stands behind it is read later
    const struct {
        std::string document, reason;
    } cases[] = {
        {"", "'. "},
        {"MSGID/X//", "'. "},
        {"<?schema x?><other/>", "'. "},
        {start + "<element></schema>", "tag mismatch"},
        {start + farAway + "<element></schema>", "tag mismatch"},
    };
    for (const auto& test : cases) {
        const LogFile log;
        const SchemaSnippet snippet(test.document);
        EXPECT_THROW(XSD::OpenSchema(snippet.File()), ZOLT::Exception) << test.document;
        EXPECT_THAT(log.Reports(),
                    ElementsAre(AllOf(HasSubstr(snippet.File().string()), HasSubstr(test.reason)),
                                "Invalid or empty XSD Schema."))
            << test.document;
    }
    const LogFile log;
    EXPECT_THROW(XSD::OpenMessageSchema("/missing/messages.xsd"), ZOLT::Exception);
    EXPECT_THROW(XSD::OpenSchema(SchemaSnippet("<schema targetNamespace='urn:%4'/>").File()),
                 ZOLT::Exception);
    EXPECT_THAT(WithoutPlaces(log.Reports()), ElementsAre(HasSubstr("/missing/messages.xsd"),
                                                          "Invalid or empty XSD Schema.", "Malformed URI."));
}

TEST(SchemaDocuments, OfTheSampleStandardGiveNoReport) {
    const boost::filesystem::path folder =
        boost::filesystem::path(DUNEX_SOURCE_DIR) / "examples/standard/schema";
    const LogFile log;
    for (const char* name : {"fields.xsd", "composites.xsd", "sets.xsd"})
        EXPECT_FALSE(XSD::OpenSchema(folder / name)->children.empty()) << name;
    EXPECT_EQ(XSD::OpenMessageSchema(folder / "messages.xsd")->children.size(), 3U);
    EXPECT_THAT(log.Reports(), ElementsAre());
}

}  // namespace
