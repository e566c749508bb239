#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

std::vector<std::string> TextsOf(const Owned<TEXT_LIST_T>& list) {
    std::vector<std::string> texts;
    for (const auto* node = list.get(); node; node = node->next) {
        texts.push_back(node->text ? node->text : "(none)");
    }
    return texts;
}

TEST(LegalValues, OfACodeFieldAreThreeListsOfOneLength) {
    AcceptedStandard standard;
    const ::Dunex::Engine::LegalValues trail =
        standard.BackEnd().GetLegalFieldValues(AcceptedStandard::Field("0011/001")).result;
    EXPECT_THAT(TextsOf(trail.codes), ElementsAre("GOOD", "WET", "ICY", "CLOSED"));
    EXPECT_THAT(TextsOf(trail.items),
                ElementsAre("Dry and safe", "Muddy or slippery", "Icy in places", "Not to be walked"));
    EXPECT_THAT(TextsOf(trail.explanations),
                ElementsAre("(none)", "(none)", "The hut lends spikes.", "The next line says why."));

    for (const char* const other : {"0033/001", "0050/001", "0099/001"}) {
        const auto [status, none] = standard.BackEnd().GetLegalFieldValues(AcceptedStandard::Field(other));
        EXPECT_EQ(status, 0);
        EXPECT_FALSE(none.codes || none.items || none.explanations) << other;
    }
}

TEST(LegalValues, AreThoseOfTheDefinitionThatCountsWhateverWasAskedBefore) {
    AcceptedStandard standard;
    StandardCopy roof;  // defines a message of the sample anew
    roof.RenameMessages("ROOF", "LADDER", "BED REQUEST");
    roof.Replace("fields.xsd", "\"WET\"", "\"DAMP\"");
    roof.Replace("fields.xsd", ">WET<", ">DAMP<");
    ASSERT_EQ(ImportFile(standard.BackEnd(), roof.File(), true), 0);
    const auto codes = [&](const char* message) {
        const FieldId field{AcceptedStandard::Message(message), "0011/001"};
        return TextsOf(standard.BackEnd().GetLegalFieldValues(field).result.codes);
    };
    EXPECT_THAT(codes("BED REQUEST"), ElementsAre("GOOD", "DAMP", "ICY", "CLOSED"));
    EXPECT_THAT(codes("HUT REPORT"), ElementsAre("GOOD", "WET", "ICY", "CLOSED"));
    EXPECT_THAT(codes("BED REQUEST"), ElementsAre("GOOD", "DAMP", "ICY", "CLOSED"));
}

TEST(LegalValues, AreExplainedAsASentence) {
    StandardCopy inCapitals;
    inCapitals.Replace("fields.xsd", "As it stands on the signposts.", "AS IT STANDS ON THE SIGNPOSTS.");
    AcceptedStandard standard(inCapitals);
    const std::pair<const char*, const char*> cases[] = {
        {"0004/001", "As it stands on the signposts."},
        {"0050/001", "A square of the trail map."},
        {"0033/001", ""},  // numbers have no explanation
    };
    for (const auto& [key, explanation] : cases) {
        const auto [status, range] = standard.BackEnd().GetRangeSpec(AcceptedStandard::Field(key));
        EXPECT_EQ(status, 0);
        EXPECT_THAT(TextsOf(range.codes), ElementsAre("(none)"));
        EXPECT_THAT(TextsOf(range.items), ElementsAre(explanation));
        EXPECT_THAT(TextsOf(range.explanations), ElementsAre(explanation));
    }

    EXPECT_EQ(standard.BackEnd().GetRangeSpec(AcceptedStandard::Field("0099/001")).status, 1);
    const auto none = standard.BackEnd().GetRangeSpec({AcceptedStandard::Message("LOVE LETTER"), "0033/001"});
    EXPECT_EQ(none.status, 0);
    EXPECT_FALSE(none.result.items);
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
    changed.Replace("fields.xsd", "CLOUDY", "WÖLKIG");
    changed.Replace("fields.xsd", "[A-Z][A-Z .\\-]{1,19}", "[A-ZÄÖÜ][A-ZÄÖÜé€ .\\-]{1,19}");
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
        {"0010/001", "-ACEFGIKLNORSWÖ", "A C E F G I K L N O R S W Ö"},
        {"0004/002", " -." + capitals + "ÄÖÜé€", "A-Z <space> - . Ä Ö Ü é €"},
        {"0004/003", " -" + digits + capitals, "A-Z 0-9 <space>"},
        {"0000000", "\x20(),-./" + digits + ":?" + capitals, "A-Z 0-9 <tab> <space> ( ) , - . / : ?"},
    };
    for (const auto& each : cases) {
        const FieldId field = AcceptedStandard::Field(each.key);
        EXPECT_EQ(standard.BackEnd().GetLegalChars(nullptr, &field, 0, false).result, each.characters)
            << each.key;
        EXPECT_EQ(standard.BackEnd().LegalChars(nullptr, &field, 0).result, each.description) << each.key;
    }
}

TEST(LegalCharacters, OfAnUnknownFieldAreTheMarkerForNoData) {
    AcceptedStandard standard;
    const FieldId field = AcceptedStandard::Field("0099/001");
    const FieldId otherMessage{AcceptedStandard::Message("LOVE LETTER"), "0033/001"};
    const auto characters = [&](const FieldId& of) {
        const auto [status, text] = standard.BackEnd().GetLegalChars(nullptr, &of, 0, false);
        return std::to_string(status) + " " + text;
    };
    EXPECT_EQ(characters(field), "0 -");
    EXPECT_EQ(characters(otherMessage), "0 ");
    const auto description = standard.BackEnd().LegalChars(nullptr, &field, 0);
    const auto ofOtherMessage = standard.BackEnd().LegalChars(nullptr, &otherMessage, 0);
    EXPECT_EQ(description.status, 1);
    EXPECT_EQ(ofOtherMessage.status, 0);
    EXPECT_FALSE(description.result || ofOtherMessage.result);
}

}  // namespace
}  // namespace Dunex::Engine
