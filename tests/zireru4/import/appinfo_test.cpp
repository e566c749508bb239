#include "zireru4/import/appinfo.h"

#include <gmock/gmock.h>

namespace Zireru4 {
namespace {

using testing::ElementsAre;

TEST(AppInfos, FindFirstAndLastTextsOfRepeatedKeys) {
    XSD::Sequence node;
    node.annotation = std::make_shared<XSD::Annotation>();
    node.annotation->appInfos = {{},
                                 {{"Name", "b1"}, {"Name", "b2"}, {"Name", "b3"}, {"Empty", ""}},
                                 {{"Name", "c1"}, {"Name", "c2"}, {"Empty", "c"}, {"name", "other key"}}};
    const AppInfos all(node);

    EXPECT_EQ(all.First("Name"), "b1");
    EXPECT_EQ(all.First("Empty"), "");  // the key counts, not the text
    EXPECT_EQ(all.First("Missing"), "");
    EXPECT_EQ(all.Last("Name"), "c2");
    EXPECT_EQ(all.Last("Missing"), "");
    EXPECT_EQ(all.Last("Missing", "other"), "other");
    EXPECT_EQ(all.OnlyFirst().First("Name"), "");
    EXPECT_THAT(all.All("Name"), ElementsAre("b1", "b2", "b3", "c1", "c2"));

    const std::vector<AppInfos> single = all.OneByOne();
    ASSERT_EQ(single.size(), 3U);
    EXPECT_EQ(single[0].First("Name"), "");
    EXPECT_EQ(single[1].First("Name"), "b1");
    EXPECT_EQ(single[1].Last("Name"), "b3");
    EXPECT_THAT(single[2].All("Name"), ElementsAre("c1", "c2"));
}

TEST(AppInfos, AreEmptyForANodeWithoutAnnotation) {
    const AppInfos none{XSD::Element()};
    EXPECT_EQ(none.First("Name"), "");
    EXPECT_EQ(none.Last("Name"), "");
    EXPECT_EQ(none.OnlyFirst().First("Name"), "");
    EXPECT_TRUE(none.OneByOne().empty());
}

}  // namespace
}  // namespace Zireru4
