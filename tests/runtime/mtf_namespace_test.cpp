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
        const auto parts = ReadMtfNamespace(c.text);
        ASSERT_TRUE(parts) << c.text;
        EXPECT_EQ(parts->targetNamespace, c.text);
        EXPECT_EQ(parts->baseNamespace, c.base) << c.text;
        EXPECT_EQ(parts->version, c.version) << c.text;
        EXPECT_EQ(parts->messageName, c.name) << c.text;
        EXPECT_EQ(parts->organization, c.organization) << c.text;
        EXPECT_EQ(parts->messageType, c.messageType) << c.text;
        EXPECT_EQ(parts->standard, c.standard) << c.text;
    }
}

TEST(MtfNamespace, OfAnotherFormIsNone) {
    for (const char* text : {"", "a:b:c:d:e", "a:b:c:d:e:f:g:h:i"})
        EXPECT_FALSE(ReadMtfNamespace(text)) << text;
    try {
        Dunex::Engine::SchemaReference("a:b");
        FAIL();
    } catch (const ZOLT::Exception& e) {
        EXPECT_STREQ(e.what(), "Unrecognized target namespace format: a:b");
    }
    EXPECT_EQ(Dunex::Engine::SchemaReference("urn:xml:mil:app-11:B.1.01.12:ack").messageName, "ack");
}

}  // namespace
