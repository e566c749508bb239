#include "zireru4/message/automaton_walk.h"

#include <iterator>
#include <string>
#include <string_view>

#include <gtest/gtest.h>

#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

/// The numbers of the components that a way passes; `)` behind the end of a segment.
std::string PathText(const AutomatonWalk::Path& path) {
    std::string text;
    for (const auto* transition : path) {
        text += text.empty() ? "" : " ";
        text += std::to_string(transition->label->automatNumber);
        if (transition->isSegmentEnd) text += ")";
    }
    return text;
}

class Walk : public testing::Test {
protected:
    const SegmentComponent* At(int number) const {
        return number == 0 ? nullptr : index_.PlaceAt(number)->component;
    }
    /// The special set that may follow a set.
    const SegmentComponent* Follower(int number, int which) const {
        const MessageAutomata& automaton = sample_.format.GetAutomaton();
        return &*std::next(automaton.FollowersOf(*index_.PlaceAt(number)->setPosition).begin(), which);
    }
    std::string JumpBehind(const SegmentComponent* component, bool noSkip = false) {
        AutomatonWalk::Path path;
        const bool isInPlace = walk_.JumpBehind(component, path, noSkip);
        return PathText(path) + (isInPlace ? "" : "!");
    }

    const SampleMessage sample_;
    const MessageIndex index_{sample_.format};
    AutomatonWalk walk_{index_};
};

TEST_F(Walk, FollowsAMessageNodeByNode) {
    for (const int number : {1, 996, 997, 2, 3, 4, 5, 6, 995, 4, 5, 2, 3, 9, 11}) {
        EXPECT_TRUE(walk_.Advance(At(number))) << number;
    }
    EXPECT_EQ(JumpBehind(nullptr), "!") << "at the end nothing is missing";
}

TEST_F(Walk, StaysWhereItIsWhenAComponentIsNotNext) {
    ASSERT_TRUE(walk_.Advance(At(1)));
    for (const int number : {1, 3, 5, 11, 0}) EXPECT_FALSE(walk_.Advance(At(number))) << number;
    EXPECT_TRUE(walk_.Advance(At(9)));
}

TEST_F(Walk, NamesWhatIsMissingOnTheShortestWay) {
    EXPECT_EQ(JumpBehind(At(5)), "1 2 3 4");
    EXPECT_EQ(JumpBehind(At(3)), "4) 2) 2");
    EXPECT_EQ(JumpBehind(At(1)), "!") << "there is no way back";
    EXPECT_EQ(JumpBehind(nullptr), "2) 9 11!") << "an optional set without followers is named as well";
    EXPECT_EQ(JumpBehind(At(11)), "2) 9");
}

TEST_F(Walk, CanNameWhatIsOptionalToo) {
    ASSERT_TRUE(walk_.Advance(At(1)));
    EXPECT_FALSE(walk_.IsNextWithoutGap(At(11)));
    EXPECT_EQ(JumpBehind(At(11), true), "2 3 4 5 6 4) 2) 9");
}

TEST_F(Walk, GoesOnBehindTheVerySpecialSetThatItWasLedTo) {
    ASSERT_EQ(JumpBehind(At(5)), "1 2 3 4");
    ASSERT_EQ(JumpBehind(Follower(5, 1)), "");
    EXPECT_FALSE(walk_.Advance(At(3)));
    EXPECT_TRUE(walk_.Advance(At(6)));
    EXPECT_EQ(JumpBehind(Follower(3, 1)), "4) 2) 2 3");
    EXPECT_EQ(JumpBehind(At(996)), "!") << "the place for the message as a whole is not on any way";
}

TEST(MessageIndex, KnowsTheShapeOfEachSet) {
    DefinitionBuilder build;
    FieldFormat* const word = build.DefineField("WordType", build.fields.Pattern("[A-Z]{1,9}", 1, 9));
    build.DefineSet("PLAIN", "Plain", {{"A", {word}}});
    build.DefineSet("TABLE", "Table", {{"A", {word}}})->columnar = true;
    build.DefineSet("LETTER", "Letter", {{"A", {word}}, {"B", {build.freeText}}});
    build.DefineSet("LETTERS", "Letters", {{"A", {word, word}}, {"B", {build.freeText}}});
    build.DefineSet("TEXT", "Text", {{"A", {build.freeText}}});
    build.DefineSet("GENTEXT", "GeneralText", {});
    const MessageIndex index(*build.Message("M", {build.Set("PLAIN"), build.Set("TABLE"), build.Set("LETTER"),
                                                  build.Set("LETTERS"), build.Set("TEXT"),
                                                  build.Set("GENTEXT"), build.Set("PLAIN")}));

    const std::pair<std::string_view, SetShape> shapes[] = {
        {"PLAIN", SetShape::Linear},     {"TABLE", SetShape::Columnar}, {"LETTER", SetShape::Gentext},
        {"LETTERS", SetShape::Linear},   {"TEXT", SetShape::FreeText},  {"GENTEXT", SetShape::Gentext},
        {"UNRECOG", SetShape::FreeText}, {"AMPN", SetShape::FreeText},
    };
    for (const auto& [identifier, shape] : shapes) {
        ASSERT_TRUE(index.FindSet(identifier)) << identifier;
        EXPECT_EQ(index.FindSet(identifier)->shape, shape) << identifier;
    }
    EXPECT_EQ(index.FindSet("OTHER"), nullptr);
    EXPECT_EQ(index.FindSet("PLAIN")->places,
              (std::vector<const PlaceEntry*>{index.PlaceAt(1), index.PlaceAt(7)}));
    EXPECT_TRUE(index.Unrecognised()->unrecognised);
}

}  // namespace
