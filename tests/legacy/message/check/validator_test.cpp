#include <algorithm>

#include <dunex/functions.h>

#include "api/tree/tree_text.h"
#include "legacy/message/describe_findings.h"
#include "legacy/message/sample_messages.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

using Trees = SampleMessages;

TEST_F(Trees, TakesEmptySetsOfATreeForAbsentUnlessTheyAreMandatory) {
    const OpenMessage message = Open("BERTH ORDER", "HARBOR");
    const auto judge = [&](const char* ship, const char* berth, const char* wait) {
        const OwnedTree tree(
            With(CreateSegmentNode(0),
                 {With(CreateSetNode(1), {Field(1, 1, nullptr)}),
                  With(CreateSetNode(2), {Field(2, 1, "BERTH ORDER"), Field(2, 2, "PILOT STATION")}),
                  With(CreateSetNode(3), {Field(3, 1, ship)}), With(CreateSetNode(4), {Field(4, 2, berth)}),
                  With(CreateSetNode(5), {Field(5, 1, wait)})}));
        std::vector<Finding> found;
        ValidateTree(message, tree->GetFirstChild(), kCheckRequiredFields | kReportAllErrors, 0, 0, 0, found);
        return Describe(found);
    };
    EXPECT_EQ(judge("MIA", "7", nullptr), "");
    EXPECT_EQ(judge("MIA", nullptr, "7"), "");
    EXPECT_EQ(judge("MIA", nullptr, nullptr), "");
    EXPECT_EQ(judge(nullptr, nullptr, "7"), "12 line 0 SHIP.1");
}

TEST_F(Trees, NumbersWhatIsWrongAsInTheTreeOfTheHost) {
    Mission::File file = SampleCatalogue();
    Mission::Message& arrival = *std::ranges::find(file.messages, "ARRIVAL", &Mission::Message::id);
    arrival.acnConditions.clear();
    arrival.rules = "(10)F1 > 100\n";
    const OpenedCatalogue catalogue(file);
    const OpenMessage message = Open("ARRIVAL", "HARBOR", catalogue);
    const auto set = [](int row, const std::vector<const char*>& values) {
        MtfNode* const node = CreateSetNode(row);
        for (std::size_t i = 0; i < values.size(); ++i)
            node->AddChild(Field(row, static_cast<int>(i) + 1, values[i]));
        return node;
    };
    const auto places = [&](const std::vector<const char*>& ship) {
        const OwnedTree tree = Own(set(2, {"ARRIVAL", "MIA", "001", "JUN"}));
        tree->AddSibling(set(4, ship));
        tree->AddSibling(set(5, {"ARRIVAL", "161430Z", "JUN"}));
        tree->AddSibling(
            With(CreateSegmentNode(6), {set(7, {}), With(CreateSegmentNode(8), {set(9, {}), set(10, {})})}));
        tree->AddSibling(set(14, {"50"}));
        std::vector<Finding> found;
        ValidateTree(message, tree.get(), kCheckStructure | kCheckRules | kReportAllErrors, 0, 0, 0, found);
        std::string text;
        for (const Finding& finding : found)
            text += std::to_string(finding.set_ordinal) + '.' + std::to_string(finding.field_number) + ' ';
        return text;
    };
    EXPECT_EQ(places({"MIA"}), "2.2 ");
    // The segment without values counts with all its sets.
    EXPECT_EQ(places({"MIA", "OYAB2", nullptr, nullptr}), "7.1 ");
}

TEST_F(Trees, NumbersWhatStandsBehindEmptyPartsAsTheHostDoes) {
    Mission::File file = SampleCatalogue();
    std::ranges::find(file.sets, "HOLD", &Mission::Set::id)->alternatives = {
        {.fieldId = "0016/001", .className = "HARBOR", .position = 1, .occurrence = 'M', .repeated = '*'},
        {.fieldId = "0007/001", .className = "HARBOR", .position = 2, .occurrence = 'M'}};
    const OpenedCatalogue catalogue(file);
    const OpenMessage message = Open("ARRIVAL", "HARBOR", catalogue);
    const auto row = [](const char* number) {
        return With(CreateFieldGroupNode(7, 1), {Field(7, 1, number)});
    };
    const OwnedTree holds(With(CreateSegmentNode(6), {CreateSetNode(7)}));
    holds->AddSibling(
        With(CreateSegmentNode(6),
             {CreateSetNode(996), With(CreateSetNode(7), {row("1"), row(""), row(""), Field(7, 2, "")})}));
    std::vector<Finding> found;
    ValidateTree(message, holds.get(), kCheckRequiredFields, 0, 6, 12, found);
    ASSERT_EQ(Describe(found), "12 line 0 HOLD.4");
    EXPECT_EQ(found[0].set_ordinal, 3);
    EXPECT_EQ(found[0].segment, 2);
}

/// Rules count rows, and findings the fields of all.
TEST_F(Trees, DoWithoutTheEmptyRowThatReadingHasLeftBesideOthers) {
    Mission::File file = SampleCatalogue();
    std::ranges::find(file.messages, "TIDE TABLE", &Mission::Message::id)->rules = "(3)FG,1F1 < 10\n";
    const OpenedCatalogue catalogue(file);
    const OpenMessage message = Open("TIDE TABLE", "HARBOR", catalogue);
    const auto row = [](const char* day) {
        MtfNode* const node = CreateFieldGroupNode(3, 1);
        const char* const values[] = {day, "04", "12", "3.1"};
        for (int number = 1; number <= 4; ++number) {
            MtfNode* const field = node->AddChild(Field(3, number, day ? values[number - 1] : nullptr));
            field->SetAbsent(!day);
        }
        return node;
    };
    const auto judge = [&](const std::vector<const char*>& days, int options) {
        const OwnedTree tree = Own(With(CreateSetNode(2), {Field(2, 1, "TIDE TABLE"), Field(2, 2, "MIA"),
                                                           Field(2, 3, "001"), Field(2, 4, "JUN")}));
        MtfNode* const table = CreateSetNode(3);
        tree->AddSibling(table);
        for (const char* const day : days) table->AddChild(row(day));
        std::vector<Finding> found;
        ValidateTree(message, tree.get(), options | 7 | kReportAllErrors, 0, 0, 0, found);
        return Describe(found);
    };
    for (const int options : {0, int(kCheckEmptyParts)}) {
        for (const auto& days :
             {std::vector<const char*>{nullptr, "01"}, {"01", nullptr}, {"01", nullptr, "16"}})
            EXPECT_EQ(judge(days, options), "");
        EXPECT_EQ(judge({nullptr, "16", "01"}, options), "35 line 0 TIDE.5");
        EXPECT_EQ(judge({nullptr, "01", "99"}, options), "61 line 0 TIDE.9");
    }
}

TEST_F(Trees, MissesNoRowsAndNoOptionalFieldsThatRepeat) {
    Mission::File file = SampleCatalogue();
    Mission::Set& cargo = *std::ranges::find(file.sets, "CARGO", &Mission::Set::id);
    for (const char occurrence : {'M', 'O'}) {
        for (std::size_t i = 1; i < cargo.alternatives.size(); ++i)
            cargo.alternatives[i].occurrence = occurrence;
        const OpenedCatalogue catalogue(file);
        const OpenMessage message = Open("ARRIVAL", "HARBOR", catalogue);
        std::vector<Finding> found;
        const OwnedTree owner = Own(With(CreateSetNode(9), {Field(9, 1, "MIA")}));
        ValidateTree(message, owner.get(), kCheckStructure, 8, 0, 0, found);
        EXPECT_EQ(Describe(found), occurrence == 'M' ? "12 line 0 CARGO.2" : "");
        found.clear();
        const OwnedTree crew = Own(CreateSetNode(13));
        ValidateTree(message, crew.get(), kCheckStructure | kCheckEmptyParts, 0, 13, 13, found);
        EXPECT_EQ(Describe(found), "");
    }
}

TEST_F(Trees, MissesTheSetThatOpensASegmentAlsoBehindAnEmptyOne) {
    const OpenMessage message = Open("ARRIVAL", "HARBOR");
    const OwnedTree owners(With(
        CreateSegmentNode(6),
        {CreateSetNode(996), With(CreateSegmentNode(8), {With(CreateSetNode(9), {Field(9, 1, "MIA")})})}));
    std::vector<Finding> found;
    ValidateTree(message, owners.get(), kCheckStructure | kReportAllErrors, 0, 6, 12, found);
    EXPECT_EQ(Describe(found), "29 line 0 CARGO, 12 line 0 CARGO.2");
}

}  // namespace
