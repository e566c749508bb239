#include "legacy/catalogue/answers/definitions.h"

#include <gmock/gmock.h>

#include "examples/catalogue/sample_catalogue.h"
#include "legacy/catalogue/files/frame.h"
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

/// 0 when the definition can be made.
template <class Make> int Missing(Make make) try {
    EXPECT_NE(make(), nullptr);
    return 0;
} catch (const NoAnswer& missing) {
    return missing.status;
}

Mission::Message& MessageOf(Mission::File& file, std::string_view id) {
    return *std::find_if(file.messages.begin(), file.messages.end(),
                         [&](auto& message) { return message.id == id; });
}

TEST(Definitions, DescribeAMessage) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const auto message = MakeMessageDefinition(*catalogue, "ARRIVAL  ", "HARBOR ");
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
        const auto message = MakeMessageDefinition(*catalogue, id, className);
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
        EXPECT_EQ(Missing([&] { return MakeMessageDefinition(*catalogue, id, className); }), plain) << id;
        EXPECT_EQ(Missing([&] { return MakeSetDefinitions(*catalogue, id, className); }), deep) << id;
    }
    EXPECT_EQ(Missing([&] { return MakeSetDefinition(*catalogue, "GONE", "HARBOR"); }), 3);
    EXPECT_EQ(Missing([&] { return MakeCodeLists(*catalogue, "7777/001", "HARBOR", 'R').codes; }), 2);
    const auto components = [&](const char* id, const char* className) {
        return Missing([&] { return MakeComponents(*catalogue, id, className); });
    };
    EXPECT_EQ(components("7777/001", "HARBOR"), 2);
    EXPECT_EQ(components("0001/001", "HARBOR"), 101);
    EXPECT_EQ(components("0070/001", "FORMS"), 15);
}

TEST(Definitions, ListEachSetOfAMessageOnce) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const auto sets = MakeSetDefinitions(*catalogue, "BERTH ORDER", "HARBOR");
    auto ids = Collect(sets.get(), [](const SET_DEFINITION_LIST_T& one) { return one.definition->set_id; });
    ASSERT_GT(ids.size(), 4u);
    EXPECT_THAT(std::vector(ids.end() - 4, ids.end()), ElementsAre("UNRECOG", "MORE", "NARR", "RMKS"));
    EXPECT_EQ(std::count(ids.begin(), ids.end(), "TIME"), 1) << "it stands in two rows";
}

TEST(Definitions, DescribeASetWithItsFields) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    auto set = MakeSetDefinition(*catalogue, "SHIP", "HARBOR");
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

    set = MakeSetDefinition(*catalogue, "CREW", "HARBOR");
    EXPECT_EQ(set->type, 'C');
    EXPECT_STREQ(set->column_headings, "/NAME                /BORN/TASK   ");

    set = MakeSetDefinition(*catalogue, "UNRECOG", "COAST");
    EXPECT_EQ(set->type, 'F');
    EXPECT_STREQ(set->fields->no_data_marker, "-");
    EXPECT_STREQ(set->class_name, "COAST");
}

TEST(Definitions, HaveTheGroupsOfTheMissionFileAlsoInBinaryClasses) {
    Mission::File file = SampleCatalogue();
    const auto groupsOfCargo = [&] {
        const OpenedCatalogue catalogue(file);
        const auto set = MakeSetDefinition(*catalogue, "CARGO", "HARBOR");
        return Collect(set->fields, [](const FIELD_T& field) { return std::to_string(field.group); });
    };
    const auto groups = groupsOfCargo();
    EXPECT_GT(std::count(groups.begin(), groups.end(), "2"), 1);
    for (Mission::Class& messageClass : file.classes) messageClass.type = "VMF";
    EXPECT_EQ(groupsOfCargo(), groups);
}

TEST(Definitions, ListComponentsAndCodesOfAField) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const auto components = MakeComponents(*catalogue, "5003/001", "HARBOR");
    EXPECT_THAT(Collect(components.get(),
                        [](const CMP_FLD_LIST_T& one) {
                            return std::string(one.label) + "," + one.character_classes + "," +
                                   one.checksum_indicator;
                        }),
                ElementsAre(std::string("OWNER,A,") + '\0', "NUMBER,N,O", "CHECK_DIGIT,N,R"));

    const auto textOf = [](const TEXT_LIST_T& one) { return OrEmpty(one.text); };
    const CodeLists values = MakeCodeLists(*catalogue, "0025/001", "HARBOR", 'V');
    EXPECT_THAT(Collect(values.codes.get(), textOf), ElementsAre("ANCHORAGE"));
    const CodeLists ranges = MakeCodeLists(*catalogue, "0025/001", "HARBOR", 'R');
    EXPECT_THAT(Collect(ranges.codes.get(), textOf), ElementsAre("[1 THROUGH 9]"));
    EXPECT_THAT(Collect(ranges.items.get(), textOf), ElementsAre("Mooring buoy"));
    EXPECT_THAT(Collect(ranges.explanations.get(), textOf), ElementsAre(""));
}

}  // namespace
}  // namespace Legacy
