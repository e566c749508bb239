#include "zireru4/sn/evaluation/phrases.h"

#include <gtest/gtest.h>

namespace Zireru4::SN {
namespace {

TEST(Phrases, HaveTheNumbersByWhichHostsReplaceThem) {
    const PhraseTable phrases = MakePhrases();
    EXPECT_EQ(phrases.size(), 58u);
    EXPECT_EQ(phrases.begin()->first, 21600);
    EXPECT_EQ(phrases.rbegin()->first, 21657);
    EXPECT_EQ(phrases.at(21639), " equals %1%");
}

}  // namespace
}  // namespace Zireru4::SN
