#include "zireru4/sn/evaluation/phrases.h"

#include <gtest/gtest.h>

namespace Zireru4::SN {
namespace {

TEST(Phrases, HostsReplaceThemByTheirOwnNumbers) {
    PhraseTable phrases = MakeHostPhrases();
    EXPECT_EQ(phrases.size(), 58u);
    EXPECT_EQ(phrases.begin()->first, 21600);
    EXPECT_EQ(phrases.rbegin()->first, 21657);

    phrases[21639] = " is just %1%";
    const PhraseFormatter formatter(false, phrases);
    EXPECT_EQ((formatter.GetPhrase(Phrase::Equals) % "RED").str(), " is just RED");
    EXPECT_EQ(formatter.GetPhrase(Phrase::Segment).str(), "section group ");
    EXPECT_FALSE(formatter.IsUpperCase());
}

TEST(Phrases, TheBuiltInOnesAreInUpperCase) {
    const PhraseFormatter formatter = MakePhraseTable();
    EXPECT_EQ((formatter.GetPhrase(Phrase::Set) % "4" % "Track").str(), "SET 4 (Track)");
    EXPECT_TRUE(formatter.IsUpperCase());
}

TEST(Phrases, AnUnknownOneIsEmptyAndTakesNoValue) {
    const PhraseTable none;
    const PhraseFormatter formatter(false, none);
    EXPECT_EQ(formatter.GetPhrase(Phrase::FullStop).str(), "");
    EXPECT_THROW(formatter.GetPhrase(Phrase::Equals) % "RED", boost::io::too_many_args);
}

}  // namespace
}  // namespace Zireru4::SN
