#include "legacy/message/fields/tree_value.h"

#include "legacy/message/describe_findings.h"
#include "legacy/message/sample_messages.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

using TreeValues = SampleMessages;

TEST_F(TreeValues, ComparesAValueWithTheOneThatIsForced) {
    const OpenMessage message = Open("ARRIVAL", "HARBOR");
    const Model::Field& month = *(*sample_)->Root().fields.Find("0004/001", "HARBOR");
    const struct {
        const char *forced, *value;
        bool isRight;
    } cases[] = {{"MAY", "MAY", true},   {" MAY  ", "MAY", true}, {"MAY", "JUN", false},
                 {"Month", "JUN", true}, {"Month", "", true},     {"MAY", "", false}};
    for (const auto& c : cases) {
        std::vector<Finding> found;
        JudgeTreeValue({message.catalogue, *message.grammar.MessageClass()}, "ARRIVAL",
                       {.field = month, .value = c.value, .occurrence = 'O', .fixedValue = c.forced}, found);
        EXPECT_EQ(found.empty(), c.isRight) << c.forced << ' ' << c.value;
    }
}

TEST_F(TreeValues, SaysWhatIsWrongWithAValueOfATree) {
    const OpenMessage message = Open("ARRIVAL", "HARBOR");
    const struct {
        const char *field, *value, *found;
    } cases[] = {
        {"0005/001", "FERRIES, ONE A DAY", ""},
        {"0005/001", "FERRIES; ONE A DAY", "18 line 0 "},
        {"0005/001", "AN ICEBREAKER OPENS THE HARBOR EVERY DAY.", "63 line 0 "},
        {"0008/001", "OYA", "63 line 0 "},
        {"0003/001", "017", ""},
        {"0003/001", "17", "64 line 0 "},
        {"0003/001", "000", "61 line 0 "},
        {"0003/001", "1,7", "61 line 0 "},
        {"0009/001", "HAMBURG", ""},
        {"0009/001", "BERLIN", "62 line 0 "},
        {"0009/001", "Hamburg", "62 line 0 "},
        {"0009/001", "HAM-BURG", "62 line 0 "},
    };
    for (const auto& c : cases) {
        std::vector<Finding> found;
        JudgeTreeValue({message.catalogue, *message.grammar.MessageClass()}, "ARRIVAL",
                       {.field = *(*sample_)->Root().fields.Find(c.field, "HARBOR"), .value = c.value},
                       found);
        EXPECT_EQ(Describe(found), c.found) << c.field << ' ' << c.value;
    }
    // A tree may lack the last parts of a value.
    const std::vector<std::string_view> amount{"12"};
    std::vector<Finding> found;
    JudgeTreeValue({message.catalogue, *message.grammar.MessageClass()}, "ARRIVAL",
                   {.field = *(*sample_)->Root().fields.Find("5004/001", "HARBOR"),
                    .value = "12",
                    .components = &amount},
                   found);
    EXPECT_EQ(Describe(found), "63 line 0 ");
}

TEST_F(TreeValues, MayLackTheTextOfALineButNotSaySo) {
    Mission::File file = SampleCatalogue();
    file.fields.push_back({.id = "999/001", .className = "HARBOR", .kind = 'F', .characterMask = 15});
    const OpenedCatalogue catalogue(file);
    const OpenMessage message = Open("ARRIVAL", "HARBOR", catalogue);
    const Model::Field& text = *catalogue->Root().fields.Find("999/001", "HARBOR");
    for (const auto& [value, expected] : {std::pair("", ""), {"-", "20 line 0 "}, {"FOG", ""}}) {
        std::vector<Finding> found;
        JudgeTreeValue({message.catalogue, *message.grammar.MessageClass()}, "ARRIVAL",
                       {.field = text, .value = value, .occurrence = 'O'}, found);
        EXPECT_EQ(Describe(found), expected) << value;
    }
}

TEST_F(TreeValues, OfFreeTextInBinaryMessagesHaveNoLimitWhenTheFieldNamesNone) {
    for (const auto& [longest, expected] : {std::pair(0u, ""), {3u, ""}, {2u, "16 line 0 "}}) {
        Mission::File file = SampleCatalogue();
        file.fields.push_back({.id = "0099/001",
                               .className = "VMF-6017B",
                               .kind = 'F',
                               .maximumLength = longest,
                               .characterMask = 15});
        const OpenedCatalogue catalogue(file);
        const OpenMessage message = Open("K01.3", "VMF-6017B", catalogue);
        std::vector<Finding> found;
        JudgeTreeValue({message.catalogue, *message.grammar.MessageClass()}, "K01.3",
                       {.field = *catalogue->Root().fields.Find("0099/001", "VMF-6017B"), .value = "FOG"},
                       found);
        EXPECT_EQ(Describe(found), expected) << longest;
    }
}

}  // namespace
