#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

std::vector<std::string> TextsOf(const TextListHandle& list) {
    std::vector<std::string> texts;
    for (const auto* node = list.get(); node; node = node->next) {
        texts.push_back(node->text ? node->text : "(none)");
    }
    return texts;
}

struct ThreeLists {
    TextListHandle a, b, c;
};

TEST(LegalValues, OfACodeFieldAreThreeListsOfOneLength) {
    AcceptedStandard standard;
    ThreeLists trail;
    EXPECT_EQ(standard.BackEnd().GetLegalFieldValues(AcceptedStandard::Field("0011/001"), 0, trail.a.slot(),
                                                     trail.b.slot(), trail.c.slot()),
              0);
    EXPECT_THAT(TextsOf(trail.a), ElementsAre("GOOD", "WET", "ICY", "CLOSED"));
    EXPECT_THAT(TextsOf(trail.b),
                ElementsAre("Dry and safe", "Muddy or slippery", "Icy in places", "Not to be walked"));
    EXPECT_THAT(TextsOf(trail.c),
                ElementsAre("(none)", "(none)", "The hut lends spikes.", "The next line says why."));

    ThreeLists none;
    for (const char* const other : {"0033/001", "0050/001", "0099/001"}) {
        EXPECT_EQ(standard.BackEnd().GetLegalFieldValues(AcceptedStandard::Field(other), 0, none.a.slot(),
                                                         none.b.slot(), none.c.slot()),
                  0);
        EXPECT_FALSE(none.a || none.b || none.c) << other;
    }
}

TEST(LegalValues, AreExplainedAsASentence) {
    StandardCopy inCapitals;
    inCapitals.Replace("fields.xsd", "As it stands on the signposts.", "AS IT STANDS ON THE SIGNPOSTS.");
    AcceptedStandard standard(inCapitals);
    const auto ask = [&](const FieldId& field, ThreeLists& answer) {
        return standard.BackEnd().GetRangeSpec(field, 0, answer.a.slot(), answer.b.slot(), answer.c.slot());
    };
    const std::pair<const char*, const char*> cases[] = {
        {"0004/001", "As it stands on the signposts."},
        {"0050/001", "A square of the trail map."},
        {"0033/001", ""},  // numbers have no explanation
    };
    for (const auto& [key, explanation] : cases) {
        ThreeLists answer;
        EXPECT_EQ(ask(AcceptedStandard::Field(key), answer), 0);
        EXPECT_THAT(TextsOf(answer.a), ElementsAre("(none)"));
        EXPECT_THAT(TextsOf(answer.b), ElementsAre(explanation));
        EXPECT_THAT(TextsOf(answer.c), ElementsAre(explanation));
    }

    ThreeLists none;
    EXPECT_EQ(ask(AcceptedStandard::Field("0099/001"), none), 1);
    EXPECT_EQ(ask({AcceptedStandard::Message("LOVE LETTER"), "0033/001"}, none), 0);
    EXPECT_FALSE(none.a || none.b || none.c);
    EXPECT_THAT(standard.Log(),
                Contains(HasSubstr("Baseline not found in GetRangeSpec ZoroId: " + AcceptedStandard::Id())));
}

TEST(LegalCharacters, AreListedOneByOneAndInShort) {
    StandardCopy changed;
    changed.Replace("fields.xsd", "<xsd:maxInclusive value=\"20\"/>", "<xsd:maxInclusive value=\"9\"/>");
    changed.Replace("fields.xsd",
                    "left edge of the trail map.</FudExplanation>\n"
                    "      <MinimumLength>1</MinimumLength><MaximumLength>2<",
                    "left edge of the trail map.</FudExplanation>\n"
                    "      <MinimumLength>1</MinimumLength><MaximumLength>1<");
    AcceptedStandard standard(changed);
    const std::string capitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ", digits = "0123456789";
    const struct {
        const char* key;
        std::string characters, description;
    } cases[] = {
        {"0030/001", "-123456789", "1-9"},
        {"0032/003", "-" + digits, "0-9"},
        {"0033/001", "-" + digits, "0-9 -"},
        {"0034/001", "-." + digits, "0-9 ."},
        {"0035/001", "-." + digits, "0-9 - ."},
        {"0020/001", "-ABCDEFGH", "A B C D E F G H"},
        {"0004/003", " -" + digits + capitals, "A-Z 0-9 <space>"},
        {"0000000", "\x20(),-./" + digits + ":?" + capitals, "A-Z 0-9 <tab> <space> ( ) , - . / : ?"},
    };
    for (const auto& each : cases) {
        const FieldId field = AcceptedStandard::Field(each.key);
        std::string characters = "what was there";
        EXPECT_EQ(standard.BackEnd().GetLegalChars(nullptr, &field, 0, false, characters), 0);
        EXPECT_EQ(characters, each.characters) << each.key;
        Delegate::OptionalText description;
        int unused = 0;
        EXPECT_EQ(standard.BackEnd().LegalChars(nullptr, &field, 0, description, unused), 0);
        EXPECT_EQ(description, each.description) << each.key;
    }
}

TEST(LegalCharacters, OfAnUnknownFieldAreTheMarkerForNoData) {
    AcceptedStandard standard;
    const FieldId field = AcceptedStandard::Field("0099/001");
    const FieldId otherMessage{AcceptedStandard::Message("LOVE LETTER"), "0033/001"};
    std::string characters;
    Delegate::OptionalText description;
    int unused = 0;
    EXPECT_EQ(standard.BackEnd().GetLegalChars(nullptr, &field, 0, false, characters), 0);
    EXPECT_EQ(characters, "-");
    EXPECT_EQ(standard.BackEnd().LegalChars(nullptr, &field, 0, description, unused), 1);
    EXPECT_EQ(standard.BackEnd().GetLegalChars(nullptr, &otherMessage, 0, false, characters), 0);
    EXPECT_EQ(characters, "");
    EXPECT_EQ(standard.BackEnd().LegalChars(nullptr, &otherMessage, 0, description, unused), 0);
    EXPECT_FALSE(description);
}

}  // namespace
}  // namespace Dunex::Engine
