#include "zireru4/import/identity.h"

#include <gmock/gmock.h>

#include "zireru4/import/snippet.h"

namespace Zireru4 {
namespace {

TEST(StandardIdentity, ComesFromTheNamespaceOfTheMessages) {
    const LogFile log;
    const SchemaSnippet messages(InSchema("<xsd:element name='E'><xsd:key/></xsd:element>"), "messages.xsd");
    const Dunex::Engine::SchemaReference standard = ReadStandardInfo(messages.File().parent_path());
    EXPECT_EQ(standard.messageName, "SOME_NAME");
    EXPECT_EQ(MakeStandardKey(standard), "huts_1.0_RARUVUZO");
    EXPECT_EQ(MakeStandardTitle(standard), "RARUVUZO 1.0");
    EXPECT_THAT(WithoutPlaces(log.Reports()),
                testing::ElementsAre("Error parsing element, 'key' element is not supported."));
}

TEST(StandardIdentity, IsRefusedForAnUnknownNamespace) {
    const LogFile log;
    const SchemaSnippet messages("<schema targetNamespace='urn:a:b'/>", "messages.xsd");
    EXPECT_THROW(ReadStandardInfo(messages.File().parent_path()), ZOLT::Exception);
    EXPECT_THAT(log.Reports(), testing::ElementsAre("Unrecognized target namespace format: urn:a:b"));
}

}  // namespace
}  // namespace Zireru4
