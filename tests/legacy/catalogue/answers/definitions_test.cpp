#include "legacy/catalogue/answers/definitions.h"

#include <gmock/gmock.h>

#include "examples/catalogue/sample_catalogue.h"
#include "support/opened_catalogue.h"

namespace Legacy {
namespace {

using testing::ElementsAre;

template <class Node, class Text> std::vector<std::string> Collect(const Node* first, Text&& text) {
    std::vector<std::string> texts;
    for (; first; first = first->next) texts.emplace_back(text(*first));
    return texts;
}

std::string OrEmpty(const char* text) {
    return text ? text : "";
}

Mission::Message& MessageOf(Mission::File& file, std::string_view id) {
    return *std::find_if(file.messages.begin(), file.messages.end(),
                         [&](auto& message) { return message.id == id; });
}

TEST(Definitions, DescribeAMessage) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    Owned<MESSAGE_DEFINITION_T> message;
    ASSERT_EQ(MakeMessageDefinition(*catalogue, "ARRIVAL  ", "HARBOR ", message), 0);
    EXPECT_EQ(message->set_count, 17);
    EXPECT_EQ(message->remarks_position, 17);
    EXPECT_EQ(message->binary, 0);

    const auto marks = Collect(message->sets, [](const MESSAGE_AUTOMAT_T& row) {
        return std::string(row.set_id) + std::string(row.marks).substr(0, 3);
    });
    EXPECT_THAT(
        std::vector(marks.begin() + 5, marks.begin() + 13),
        ElementsAre("(START)", "HOLD[  ", "(START)", "CARGO|[ ", "BOX]] ", "(END)", "(END)", "CREW   "));
    const MESSAGE_AUTOMAT_T* segment = message->sets;
    while (segment->flags != 5) segment = segment->next;
    EXPECT_STREQ(segment->label, "HOLDS");
    EXPECT_EQ(segment->set_name, nullptr);
    EXPECT_STREQ(segment->next->set_name, "HOLD");
    EXPECT_EQ(segment->next->flags, 2u);

    EXPECT_THAT(
        Collect(message->special_sets,
                [](const MESSAGE_FREETEXT_T& set) { return std::to_string(set.number) + set.set_id; }),
        ElementsAre("995UNRECOG", "996MORE", "997NARR", "998RMKS"));
    EXPECT_EQ(message->special_set_count, 4);
    EXPECT_THAT(
        Collect(message->defaults, [](const MESSAGE_DEFAULTS_T& known) { return OrEmpty(known.value); }),
        ElementsAre("ARRIVAL", "DEPARTURE"));
    EXPECT_STREQ(message->functions->name, "FillInShip");
}

TEST(Definitions, LeaveOutSpecialSetsThatTheClassLacksOrTheMessageHas) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const auto specialSets = [&](const char* id, const char* className) {
        Owned<MESSAGE_DEFINITION_T> message;
        EXPECT_EQ(MakeMessageDefinition(*catalogue, id, className, message), 0);
        return Collect(message->special_sets,
                       [](const MESSAGE_FREETEXT_T& set) { return OrEmpty(set.set_id); });
    };
    EXPECT_THAT(specialSets("NOTICE", "HARBOR"), ElementsAre("UNRECOG", "MORE", "NARR"));
    EXPECT_THAT(specialSets("WEATHER", "COAST"), ElementsAre("UNRECOG", "MORE"));
}

TEST(Definitions, SayWhatIsMissing) {
    Mission::File file = SampleCatalogue();
    for (Mission::Set& set : file.sets) {
        if (set.id == "TOPIC") set.alternatives[0].fieldId = "7777/001";
    }
    MessageOf(file, "TIDE TABLE").rows[0].id = "GONE";
    const OpenedCatalogue catalogue(file);
    struct Case {
        const char* id;
        const char* className;
        int plain, deep;
    };
    for (const auto& [id, className, plain, deep] : {Case{"ARRIVAL", "GONE", 1, 1},
                                                     {"GONE", "HARBOR", 4, 4},
                                                     {"ARRIVAL", "COAST", 4, 4},
                                                     {"TIDE TABLE", "HARBOR", 3, 3},
                                                     {"NOTICE", "HARBOR", 0, 6},
                                                     {"ARRIVAL", "HARBOR", 0, 0}}) {
        Owned<MESSAGE_DEFINITION_T> message;
        Owned<SET_DEFINITION_LIST_T> sets;
        EXPECT_EQ(MakeMessageDefinition(*catalogue, id, className, message), plain) << id;
        EXPECT_EQ(message != nullptr, plain == 0) << id;
        EXPECT_EQ(MakeSetDefinitions(*catalogue, id, className, sets), deep) << id;
        EXPECT_EQ(sets != nullptr, deep == 0) << id;
    }
    Owned<SET_DEFINITION_T> set;
    EXPECT_EQ(MakeSetDefinition(*catalogue, "GONE", "HARBOR", set), 3);
    Owned<CMP_FLD_LIST_T> components;
    EXPECT_EQ(MakeComponents(*catalogue, "7777/001", "HARBOR", components), 2);
    EXPECT_EQ(MakeComponents(*catalogue, "0001/001", "HARBOR", components), 101);
    EXPECT_EQ(MakeComponents(*catalogue, "0070/001", "FORMS", components), 15);
}

TEST(Definitions, ListEachSetOfAMessageOnce) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    Owned<SET_DEFINITION_LIST_T> sets;
    ASSERT_EQ(MakeSetDefinitions(*catalogue, "BERTH ORDER", "HARBOR", sets), 0);
    auto ids = Collect(sets.get(), [](const SET_DEFINITION_LIST_T& one) { return one.definition->set_id; });
    ASSERT_GT(ids.size(), 4u);
    EXPECT_THAT(std::vector(ids.end() - 4, ids.end()), ElementsAre("UNRECOG", "MORE", "NARR", "RMKS"));
    EXPECT_EQ(std::count(ids.begin(), ids.end(), "TIME"), 1) << "it stands in two rows";
}

TEST(Definitions, DescribeASetWithItsFields) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    Owned<SET_DEFINITION_T> set;
    ASSERT_EQ(MakeSetDefinition(*catalogue, "SHIP", "HARBOR", set), 0);
    EXPECT_EQ(set->field_count, 5);
    EXPECT_EQ(set->position_count, 4);
    const FIELD_T& name = *set->fields;
    EXPECT_STREQ(name.functions->text, "AskForShip");
    EXPECT_STREQ(name.number_definition, "The name as it is painted on the ship.");
    EXPECT_STREQ(name.character_classes, "ANBS");
    const FIELD_T& callSign = *name.next;
    EXPECT_STREQ(callSign.help_extract, "four to six characters");
    EXPECT_STREQ(callSign.use_explanation, "Ships under 12 m may use the sign of their home port.");
    EXPECT_THAT(
        Collect(set->position_names, [](const FIELD_POS_NAME_T& one) { return OrEmpty(one.mfs_label); }),
        ElementsAre("", "DRAFT"));

    ASSERT_EQ(MakeSetDefinition(*catalogue, "CREW", "HARBOR", set), 0);
    EXPECT_EQ(set->type, 'C');
    EXPECT_STREQ(set->column_headings, "/NAME                /BORN/TASK   ");

    ASSERT_EQ(MakeSetDefinition(*catalogue, "UNRECOG", "COAST", set), 0);
    EXPECT_EQ(set->type, 'F');
    EXPECT_STREQ(set->fields->no_data_marker, "-");
    EXPECT_STREQ(set->class_name, "COAST");
}

TEST(Definitions, HaveTheGroupsOfTheMissionFileAlsoInBinaryClasses) {
    Mission::File file = SampleCatalogue();
    const auto groupsOfCargo = [&] {
        const OpenedCatalogue catalogue(file);
        Owned<SET_DEFINITION_T> set;
        EXPECT_EQ(MakeSetDefinition(*catalogue, "CARGO", "HARBOR", set), 0);
        return Collect(set->fields, [](const FIELD_T& field) { return std::to_string(field.group); });
    };
    const auto groups = groupsOfCargo();
    EXPECT_GT(std::count(groups.begin(), groups.end(), "2"), 1);
    for (Mission::Class& messageClass : file.classes) messageClass.type = "VMF";
    EXPECT_EQ(groupsOfCargo(), groups);
}

TEST(Definitions, ListComponentsAndCodesOfAField) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    Owned<CMP_FLD_LIST_T> components;
    ASSERT_EQ(MakeComponents(*catalogue, "5003/001", "HARBOR", components), 0);
    EXPECT_THAT(Collect(components.get(),
                        [](const CMP_FLD_LIST_T& one) {
                            return std::string(one.label) + "," + one.character_classes + "," +
                                   one.checksum_indicator;
                        }),
                ElementsAre(std::string("OWNER,A,") + '\0', "NUMBER,N,O", "CHECK_DIGIT,N,R"));

    const auto textOf = [](const TEXT_LIST_T& one) { return OrEmpty(one.text); };
    Owned<TEXT_LIST_T> codes, items, explanations;
    ASSERT_EQ(MakeLegalValues(*catalogue, "0025/001", "HARBOR", codes, items, explanations), 0);
    EXPECT_THAT(Collect(codes.get(), textOf), ElementsAre("ANCHORAGE"));
    ASSERT_EQ(MakeRanges(*catalogue, "0025/001", "HARBOR", codes, items, explanations), 0);
    EXPECT_THAT(Collect(codes.get(), textOf), ElementsAre("[1 THROUGH 9]"));
    EXPECT_THAT(Collect(items.get(), textOf), ElementsAre("Mooring buoy"));
    EXPECT_THAT(Collect(explanations.get(), textOf), ElementsAre(""));
    EXPECT_EQ(MakeRanges(*catalogue, "7777/001", "HARBOR", codes, items, explanations), 2);
}

}  // namespace
}  // namespace Legacy
