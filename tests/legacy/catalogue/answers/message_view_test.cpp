#include "legacy/catalogue/answers/message_view.h"

#include <gmock/gmock.h>

#include "examples/catalogue/sample_catalogue.h"
#include "support/opened_catalogue.h"

namespace Legacy {
namespace {

using Shared::DefinitionIndex;
using Shared::IndexedSet;

const DefinitionIndex& IndexOf(const OpenedCatalogue& catalogue, const char* id, const char* className) {
    return catalogue->Get<LegacyMessageView>(*catalogue->Root().messages.Find(id, className)).Index();
}

TEST(MessageView, LaysOutTheRowsOfClassAndMessage) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const DefinitionIndex& index = IndexOf(catalogue, "ARRIVAL", "HARBOR");
    EXPECT_EQ(index.messageName, "ARRIVAL OF A SHIP");
    ASSERT_EQ(index.RowCount(), 17);

    struct Row {
        const char* sfi;
        int setNumber, parent, link, group;
        const char* marks;  // s segment start, e its end, i initial, r repeatable
    };
    const Row expected[] = {
        {"DRILL", 1, 0, 0, 0, ""},   {"MSGID", 2, 0, 0, 0, ""},      {"REF", 3, 0, 3, 0, "r"},
        {"SHIP", 4, 0, 0, 0, ""},    {"TIME", 5, 0, 0, 0, ""},       {"(START)", 6, 0, 12, 0, "sr"},
        {"HOLD", 6, 6, 0, 0, "i"},   {"(START)", 7, 6, 11, 0, "sr"}, {"CARGO", 7, 8, 0, 0, "i"},
        {"BOX", 8, 8, 0, 0, ""},     {"(END)", 8, 8, 0, 0, "er"},    {"(END)", 8, 6, 0, 0, "er"},
        {"CREW", 9, 0, 0, 0, ""},    {"WATER", 10, 0, 0, 14, ""},    {"FUEL", 11, 0, 0, 14, ""},
        {"WASTE", 12, 0, 0, 14, ""}, {"TIME", 13, 0, 0, 0, ""}};
    for (int number = 1; number <= 17; ++number) {
        const IndexedSet& row = *index.FindSet(number);
        const Row& wanted = expected[number - 1];
        const std::string marks = std::string(row.segmentStart ? "s" : "") + (row.segmentEnd ? "e" : "") +
                                  (row.initial ? "i" : "") + (row.repeatable ? "r" : "");
        EXPECT_EQ(row.sfi, wanted.sfi) << number;
        EXPECT_EQ(row.position, number);
        EXPECT_EQ(row.setNumber, wanted.setNumber) << number;
        EXPECT_EQ(row.parentSegment, wanted.parent) << number;
        EXPECT_EQ(row.lastRow, wanted.link ? wanted.link : number) << number;
        EXPECT_EQ(row.sequenceGroupStart, wanted.group) << number;
        EXPECT_EQ(marks, wanted.marks) << number;
        EXPECT_EQ(row.definition == nullptr, row.segmentStart || row.segmentEnd) << number;
    }
    EXPECT_EQ(index.FindSet(5)->definition, index.FindSet(17)->definition);
    EXPECT_EQ(index.FindSet(5)->label, "ARRIVAL");
    EXPECT_EQ(index.FindSet(6)->label, "") << "a segment is named after its first set";
}

TEST(MessageView, KnowsTheSpecialSetsOfTheClass) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const DefinitionIndex& index = IndexOf(catalogue, "NOTICE", "COAST");
    EXPECT_EQ(index.FindSet(995)->name, "UNRECOGNISED");
    EXPECT_EQ(index.FindSet(995)->className, "COAST");
    EXPECT_EQ(index.FindSet(995)->definition->alternatives.at(0).fieldId, "999/001");
    EXPECT_EQ(index.FindSet(996)->name, "MORE ABOUT THE SET BEFORE");
    EXPECT_EQ(index.FindSet(997)->sfi, "");
    EXPECT_EQ(index.FindSet(997)->definition, nullptr);
    EXPECT_EQ(index.FindSet(998)->definition,
              catalogue->Get<LegacyMessageView>(*catalogue->Root().messages.Find("WEATHER", ""))
                  .Index()
                  .FindSet(998)
                  ->definition);
}

TEST(MessageView, DescribesTheFieldsOfASet) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const Shared::SetDefinition& ship =
        *FindSetDefinition(*catalogue, *catalogue->Root().sets.Find("SHIP", "HARBOR"));
    ASSERT_EQ(ship.alternatives.size(), 5u);
    EXPECT_EQ(ship.positionCount, 4);
    EXPECT_EQ(ship.alternatives[3].position, 4);
    EXPECT_EQ(ship.alternatives[4].descriptor, "FT");
    EXPECT_EQ(ship.alternatives[4].name, "DRAFT IN FEET");
    EXPECT_EQ(ship.alternatives[0].mfsLabel, "SHIP_NAME");
    ASSERT_EQ(ship.positions.size(), 2u);
    EXPECT_EQ(ship.positions[0].name, "LAST PORT");

    const Shared::SetDefinition& time =
        *FindSetDefinition(*catalogue, *catalogue->Root().sets.Find("TIME", "HARBOR"));
    ASSERT_EQ(time.alternatives[1].components.size(), 4u);
    EXPECT_EQ(time.alternatives[1].components[1].name, "HOUR");
    EXPECT_EQ(time.alternatives[1].components[3].label, "ZONE");
}

TEST(MessageView, PrefersTheForcedValuesOfTheClass) {
    Mission::File file = SampleCatalogue();
    for (Mission::Class& messageClass : file.classes) {
        if (messageClass.name == "HARBOR")
            messageClass.defaults = {{.setNumber = 5, .fieldNumber = 1, .operatorCode = '?', .value = "ANY"}};
    }
    const OpenedCatalogue catalogue(file);
    const DefinitionIndex& index = IndexOf(catalogue, "ARRIVAL", "HARBOR");
    const IndexedSet& time = *index.FindSet(17);
    const Shared::FieldAlternative& event = time.definition->alternatives[0];
    EXPECT_EQ(index.ForcedValue(time, event, 17), "DEPARTURE");
    EXPECT_EQ(index.ForcedValue(time, event, 5), std::nullopt) << "the class says that it is free";
}

TEST(MessageView, HasNoDefinitionOfASetWithAnUnknownField) {
    Mission::File file = SampleCatalogue();
    for (Mission::Set& set : file.sets) {
        if (set.id == "BERTH") set.alternatives[0].fieldId = "7777/001";
    }
    const OpenedCatalogue catalogue(file);
    const DefinitionIndex& index = IndexOf(catalogue, "BERTH ORDER", "HARBOR");
    EXPECT_EQ(index.FindSet(4)->name, "PLACE FOR A SHIP");
    EXPECT_EQ(index.FindSet(4)->definition, nullptr);
    EXPECT_NE(index.FindSet(3)->definition, nullptr);
}

}  // namespace
}  // namespace Legacy
