#include "runtime/mtf_namespace.h"

#include <dunex/identifiers.h>
#include <dunex/internal_exception.h>
#include <gtest/gtest.h>

namespace {

TEST(MtfNamespace, IsReadByTheNumberOfItsParts) {
    const struct {
        std::string text, base, version, name, organization, messageType, standard;
    } cases[] = {
        {"urn:xml:mil:app-11:B.1.01.12:ack", "urn:xml:mil:app-11:B.1.01.12", "B.1.01.12", "ack", "mil", "xml",
         "app-11"},
        {"urn:xml:mil:app-11:ack:b.1.01.12", "urn:xml:mil:app-11:b.1.01.12", "b.1.01.12", "ack", "mil", "xml",
         "app-11"},
        {"urn:xml:mil:app-11:B.1.1.12:ack", "urn:xml:mil:app-11:ack", "ack", "B.1.1.12", "mil", "xml",
         "app-11"},
        {"urn:nato:mtf:app-11:c:ack", "urn:nato:mtf:app-11:c", "c", "ack", "nato", "mtf", "app-11"},
        {"urn:xml:nato:mtf:app-11:c:ack", "urn:xml:nato:mtf:app-11:c", "c", "ack", "nato", "mtf", "app-11"},
        {"urn:xml:nato:mtf:app-11:c:x:ack", "urn:xml:nato:mtf:app-11:c:x", "c", "ack", "nato", "mtf",
         "app-11"},
        {"urn::nato:mtf::c:", "urn::nato:mtf::c", "c", "", "nato", "mtf", ""},
    };
    for (const auto& c : cases) {
        MtfNamespace parts;
        ASSERT_TRUE(ParseMtfNamespace(c.text, parts)) << c.text;
        EXPECT_EQ(parts.base, c.base) << c.text;
        EXPECT_EQ(parts.version, c.version) << c.text;
        EXPECT_EQ(parts.name, c.name) << c.text;
        EXPECT_EQ(parts.organization, c.organization) << c.text;
        EXPECT_EQ(parts.messageType, c.messageType) << c.text;
        EXPECT_EQ(parts.standard, c.standard) << c.text;
    }
}

TEST(MtfNamespace, OfAnotherFormChangesNothing) {
    for (const std::string text : {"", "a:b:c:d:e", "a:b:c:d:e:f:g:h:i"}) {
        MtfNamespace parts;
        parts.name = "kept";
        EXPECT_FALSE(ParseMtfNamespace(text, parts)) << text;
        EXPECT_EQ(parts.name, "kept") << text;
    }
}

TEST(MtfNamespace, MatchesAStandardByItsIdentityOrExactly) {
    const std::string standard = "urn:xml:mil:app-11:B.1.01.12";
    EXPECT_TRUE(NamespaceMatchesStandard(standard, "", "ack", "mil", "B.1.01.12", "app-11"));
    EXPECT_FALSE(NamespaceMatchesStandard(standard, "", "ack", "mil", "B.1.01.13", "app-11"));
    EXPECT_TRUE(NamespaceMatchesStandard("urn:mtf:x", "urn:mtf:x", "", "mil", "", ""));
    EXPECT_FALSE(NamespaceMatchesStandard(standard, "urn:mtf:x", "ack", "mil", "B.1.01.12", "app-11"));
    EXPECT_TRUE(NamespaceMatchesStandard("unknown", "", "ack", "", "", ""));
}

TEST(MtfNamespace, DescribesAStandard) {
    const Dunex::Engine::SchemaReference standard("urn:xml:mil:app-11:B.1.01.12:ack");
    EXPECT_EQ(standard.targetNamespace, "urn:xml:mil:app-11:B.1.01.12:ack");
    EXPECT_EQ(standard.baseNamespace, "urn:xml:mil:app-11:B.1.01.12");
    EXPECT_EQ(standard.version, "B.1.01.12");
    EXPECT_EQ(standard.messageName, "ack");
    EXPECT_EQ(standard.standard, "app-11");

    try {
        Dunex::Engine::SchemaReference("a:b");
        FAIL();
    } catch (const ZOLT::Exception& e) {
        EXPECT_STREQ(e.what(), "Unrecognized target namespace format: a:b");
    }
}

}  // namespace
