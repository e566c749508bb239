#include "zireru4/message/validator.h"

#include <initializer_list>
#include <string>

#include <gtest/gtest.h>

#include "zireru4/message/written_tree.h"
#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;
using namespace Zireru4::Definition;
using Dunex::Engine::MtfNode;

namespace {

/// Findings as "code@column set/start#place f-field.component", without what is 0.
std::string Texts(const ValidationErrors& errors) {
    std::string text;
    const auto add = [&](std::string_view sign, std::uint32_t number) {
        if (number) text.append(sign).append(std::to_string(number));
    };
    for (const ValidationError& error : errors) {
        if (!text.empty()) text += ", ";
        text += std::to_string(static_cast<int>(error.code));
        add("@", error.location.column);
        add(" ", error.setOrdinal);
        add("/", error.segmentStart);
        add("#", error.automatNumber);
        add("f", error.fieldOrdinal);
        add(".", error.componentNumber);
    }
    return text;
}

struct Checks {
    bool reportEmptyRequiredFields = true;
    int first = 0, last = 0;
};

std::string Validate(const MessageFormat& format, const WrittenTree& tree, NodeLocations locations,
                     Checks checks = {}) {
    Validator validator(format, checks.reportEmptyRequiredFields);
    validator.SetNodeLocations(&locations);
    ValidationErrors errors;
    const bool isRight = validator.Validate(tree.Root(), errors, checks.first, checks.last);
    EXPECT_EQ(isRight, errors.empty());
    return Texts(errors);
}

std::string Validate(const MessageFormat& format, std::string_view text, Checks checks = {}) {
    const WrittenTree tree(format, text);
    return Validate(format, tree, tree.locations, checks);
}

struct Case {
    const char* message;
    const char* findings;
    Checks checks = {};
};

TEST(Validator, FindsNothingInARightMessage) {
    const SampleMessage sample;
    for (const char* const message :
         {"1/TRIP/DEPOT 4/017; 2(3/VAN/SMITH; 4(5/OSLO/121400; 6[TIMBER/900][NAILS/12]); 4(5/BERGEN/-)); "
          "2(3/TRUCK/?); 9/E16; 996/CLOSED AT NIGHT; 997/ DETOUR ; 11/BACK ON FRIDAY",
          "1/TRIP/A; 10/FERRY"}) {
        EXPECT_EQ(Validate(sample.format, message), "") << message;
    }
}

TEST(Validator, FindsSetsAndSegmentsThatAreMissingOrOutOfPlace) {
    const SampleMessage sample;
    const Case cases[] = {
        {"9/E16", "30#1"},
        {"1/TRIP/A", "31/1#9"},
        {"1/TRIP/A; 2(3/VAN); 11/X", "31/3#9"},
        {"1/TRIP/A; 2(3/VAN; 4(6[A/1])); 9/E16", "30/3#5"},
        {"1/TRIP/A; 9/E16; 2(3/VAN)", "34@20 3/3#2"},
        // Too early, and followed by what belongs there.
        {"1/TRIP/A; 11/X; 2(3/VAN); 996/X; 9/E16", "34@11 2/1#11"},
        {"2(3/VAN); 1/TRIP/A; 9/E16", "30#1, 34@11 2#1"},  // it is the other one that is late
        {"1/TRIP/A; 9/E16; 9/E16", "54@11 2/1#9, 34@18 3/1#9"},
        {"1/TRIP/A; 2(4(5/OSLO/121400)); 9/E16", "29@15/2#2, 30/1#3"},
        {"1/TRIP/A; 2(); 9/E16", "29#2"},
        {"1/TRIP/A; 50/X; 9/E16", "4@11 2/1#50"},
        {"1/TRIP/A; 50(3/VAN); 9/E16", "29@14/2#50"},
        {"1/TRIP/A; 995/X; 9/E16", "60@11 2/1#995"},
        // Beside the segment that they belong to.
        {"1/TRIP/A; 3/VAN; 9/E16", "34@11 2/1#3"},
        {"1/TRIP/A; 2(3/VAN); 4(5/OSLO/121400); 9/E16", "34@23 3/3#4"},
        {"1/TRIP/A; 5/OSLO/121400; 2(3/VAN); 9/E16", "34@11 2/1#5"},
        {"1/TRIP/A; 2(3/VAN; 9/E16); 10/FERRY", "34@20 3/2#9"},
        {"1/TRIP/A; 2(3/VAN); 10/FAR TOO LONG", "63@24 3#10f1"},
    };
    for (const Case& each : cases)
        EXPECT_EQ(Validate(sample.format, each.message), each.findings) << each.message;
}

TEST(Validator, FindsMissingSegmentsWithTheirRequiredSets) {
    DefinitionBuilder build;
    const MessageFormat& format = *build.Message(
        "M",
        {build.Set("A", {.number = 1, .required = true}),
         build.Segment("S", {build.Set("B", {.number = 2, .required = true}), build.Set("C", {.number = 3})},
                       {.required = true}),
         build.Choice(AlternativeKind::OneRequired,
                      {build.Segment("T", {build.Set("D", {.number = 4, .required = true})}),
                       build.Set("E", {.number = 5})}),
         build.Set("F", {.number = 6, .required = true})});
    // 1 A, 2 S, 3 B, 4 C, 6 T, 7 D, 9 E, 10 F
    EXPECT_EQ(Validate(format, "1; 9; 10"), "32#2, 30/2#3");
    EXPECT_EQ(Validate(format, "1; 2(3); 10"), "31/3#9");
    EXPECT_EQ(Validate(format, "1; 9"), "32#2, 30/2#3, 30#10") << "the way behind a segment closes it";
}

TEST(Validator, KnowsWhereASegmentEndsThatBeginsWithAChoice) {
    DefinitionBuilder build;
    const MessageFormat& format = *build.Message(
        "M", {build.Segment("S",
                            {build.Choice(AlternativeKind::OneRequired,
                                          {build.Set("A", {.number = 1}), build.Set("B", {.number = 2})}),
                             build.Set("C", {.number = 3})},
                            {.maximum = -1})});
    // 1 S, 2 A, 3 B, 4 C
    EXPECT_EQ(Validate(format, "1(2; 4); 1(3)"), "");
    EXPECT_EQ(Validate(format, "1(2; 4; 3)"), "34@9 3/1#3") << "its text would have two segments";
    EXPECT_EQ(Validate(format, "1(2; 3; 4)"), "34@6 2/1#3");

    const WrittenTree tree(format, "1(2; 4)");
    tree.Root()->GetFirstChild()->next->parent = nullptr;  // so it is when a host adds a list of nodes
    EXPECT_EQ(Validate(format, tree, {}), "");

    const WrittenTree moved(format, "1(2; 4; 3); 996/X");
    // So it is when it has taken the node out of the segment.
    moved.Root()->next->parent = moved.Root()->GetFirstChild()->parent;
    EXPECT_EQ(Validate(format, moved, {}), "34 3/1#3");
}

TEST(Validator, LetsASegmentBeginWithASegmentWhereNoSetMustStandBeforeIt) {
    DefinitionBuilder build;
    const auto inner = [&](std::string_view name, std::string_view set, int number, bool required) {
        return build.Segment(name, {build.Set(set, {.number = number, .required = true})},
                             {.required = required});
    };
    const MessageFormat& format = *build.Message(
        "M",
        {build.Segment("Inner", {inner("S", "A", 1, true), build.Set("B", {.number = 2})}),
         build.Segment("Optional",
                       {build.Set("C", {.number = 3}), build.Set("D", {.number = 4, .required = true}),
                        inner("T", "E", 5, false)}),
         build.Segment("Required",
                       {build.Set("F", {.number = 6, .required = true}), inner("U", "G", 7, false)}),
         build.Segment("Choice", {build.Choice(AlternativeKind::OneRequired, {build.Set("H", {.number = 8}),
                                                                              build.Set("I", {.number = 9})}),
                                  inner("V", "J", 10, false)})});
    // 1(2(3) 5)  7(8 9 10(11))  14(15 16(17))  20(21 22 23(24))
    for (const Case& each : std::initializer_list<Case>{{"1(2(3); 5); 7(9; 10(11)); 14(15; 16(17))", ""},
                                                        {"1(2(3))", ""},
                                                        {"7(10(11))", "30#9"},
                                                        {"14(16(17))", "29@7/1#14, 30#15"},
                                                        {"20(23(24))", "29@7/1#20, 31#21"},
                                                        {"1()", "29#1"}}) {
        EXPECT_EQ(Validate(format, each.message), each.findings) << each.message;
    }
}

TEST(Validator, MissesNothingAroundASetThatStandsTwiceInItsSegment) {
    DefinitionBuilder build;
    const MessageFormat& format = *build.Message(
        "M", {build.Segment("S",
                            {build.Set("A", {.number = 1, .required = true}),
                             build.Set("B", {.number = 2, .required = true}), build.Set("C", {.number = 3})},
                            {.required = true, .maximum = -1})});
    // 1 S, 2 A, 3 B, 4 C
    const Case cases[] = {
        {"1(2; 2; 3; 4)", "54@3 1/1#2"},
        {"1(2; 3; 4; 2; 3)", "54@3 1/1#2, 54@6 2/1#3"},
        {"1(2; 2)", "54@3 1/1#2, 30/2#3"},
    };
    for (const Case& each : cases) EXPECT_EQ(Validate(format, each.message), each.findings) << each.message;
}

TEST(Validator, LetsSpecialSetsEndAMessageWhoseLastSetRepeats) {
    DefinitionBuilder build;
    const MessageFormat& format =
        *build.Message("M", {build.Set("A", {.number = 1, .required = true}),
                             build.Set("B", {.number = 2, .required = true, .maximum = 9})});
    for (const char* const message :
         {"1; 2", "1; 2; 996/X", "1; 2; 996/X; 2; 997/X", "1; 2; 2; 996/X; 997/X"})
        EXPECT_EQ(Validate(format, message), "") << message;
}

TEST(Validator, ChecksPartsOfAMessageFromTheirFirstPlace) {
    const SampleMessage sample;
    const Case cases[] = {
        {"2(3/VAN)", "", {.first = 2, .last = 8}},   {"5/OSLO/121400; 6[A/1]", "", {.first = 5, .last = 6}},
        {"6[A/1]", "30#5", {.first = 5, .last = 6}}, {"9/E16; 9/E16", "34@8 2/1#9", {.first = 9, .last = 9}},
        {"9/E16", "30#1", {.first = 0, .last = 9}},
    };
    for (const Case& each : cases) {
        EXPECT_EQ(Validate(sample.format, each.message, each.checks), each.findings) << each.message;
    }
}

TEST(Validator, LetsSpecialSetsEndASegmentThatIsCheckedAlone) {
    DefinitionBuilder build;
    const MessageFormat& format = *build.Message(
        "M", {build.Segment("S",
                            {build.Set("A", {.number = 1, .required = true}),
                             build.Segment("T",
                                           {build.Set("B", {.number = 2, .required = true}),
                                            build.Set("C", {.number = 3, .required = true, .maximum = 9})},
                                           {.required = true})},
                            {.required = true, .maximum = 9})});
    // 1 S, 2 A, 3 T, 4 B, 5 C
    const Checks checks{.first = 3, .last = 5};
    for (const char* const segment : {"3(4; 5)", "3(4; 5; 996/X)", "3(4; 996/X; 5; 5; 996/X; 997/X)"})
        EXPECT_EQ(Validate(format, segment, checks), "") << segment;
    EXPECT_EQ(Validate(format, "3(4; 996/X)", checks), "30/2#5");
}

TEST(Validator, ReportsAWrongNumberOfRepetitionsOnceForEachSegment) {
    DefinitionBuilder build;
    SetFormatPosition* const twice = build.Set("A", {.number = 1, .maximum = 2});
    SetFormatPosition* const pair = build.Set("B", {.number = 2, .maximum = -1});
    SegmentStructure* const segment = build.Segment("S", {twice, pair}, {.maximum = 3});
    const MessageFormat& format =
        *build.Message("M", {segment, build.Set("C", {.number = 3, .maximum = -1})});
    pair->minimumRepeatability = 2;
    segment->minimumRepeatability = 2;

    const Case cases[] = {
        {"1(2; 2; 3; 3; 3); 1(2; 2); 5; 5; 5; 5", ""},
        {"1(2; 2; 2; 2); 1(2; 2; 2)", "54@3 1/1#2, 54@18 5/5#2"},
        {"1(2; 3); 1(3)", "53@6 2/1#3, 53@12 3/3#3"},
        {"1(2)", "55@3 1/1#1"},
        {"1(2); 1(2); 1(2); 1(2); 1(2)", "56@3 1/1#1"},
    };
    for (const Case& each : cases) EXPECT_EQ(Validate(format, each.message), each.findings) << each.message;
}

TEST(Validator, KnowsWhereSpecialSetsMayNotStand) {
    DefinitionBuilder build;
    build.DefineSet("NOTE", "Note",
                    {{"Topic", {build.DefineField("WordType", build.fields.Pattern("[A-Z]+", 1, 9))}},
                     {"Text", {build.freeText}}});
    const MessageFormat& format = *build.Message(
        "M", {build.Set("A", {.number = 1}), build.Set("NOTE", {.number = 2}),
              build.Segment("S", {build.Set("B", {.number = 3}), build.Set("NOTE", {.number = 4})})});
    // 1 A, 2 NOTE, 3 S, 4 B, 5 NOTE
    const Case cases[] = {
        {"1; 997/X", "34@4 2/1#997"},
        {"1; 996/X; 997/X", ""},
        {"1; 2/T/X; 996/X", ""},
        {"3(4; 996/X; 997/X; 5/T/X; 996/X)", "34@27 5/1#996"},
    };
    for (const Case& each : cases) EXPECT_EQ(Validate(format, each.message), each.findings) << each.message;
}

TEST(Validator, ChecksFieldsAndTheirValues) {
    const SampleMessage sample;
    constexpr Checks kLenient{.reportEmptyRequiredFields = false};
    const Case cases[] = {
        {"1/TRIP/; 9/E16", "12@8 1/1#1f2"},
        {"1/TRIP/; 9/E16", "", kLenient},
        {"1/TRIP; 9/E16", "12@1 1/1#1f2"},
        {"1/TRIP/?; 9/E16", "12@1 1/1#1f2"},
        {"1/TRIP/?; 9/E16", "", kLenient},
        {"1/TRIP/?/017; 9/E16", "12@10 1/1#1f2"},
        {"1/-/A; 9/E16", "20@3 1/1#1f1"},
        {"1/OTHER/A; 9/E16", ""},
        {"1/TRIP/ A ; 9/E16", "58@8 1/1#1f2, 59@8 1/1#1f2"},
        {"1/TRIP/A/000; 9/E16", "61@10 1/1#1f3"},
        {"1/TRIP/A; 2(3/BOAT; 4(5/OSLO/121499)); 9/E16", "62@15 2/2#3f1, 38@30 3/3#5f2"},
        {"1/TRIP/A; 2(3/VAN; 4(5/OSLO/+12+14+61)); 9/E16", "61 3/3#5f2.3"},
        {"1/TRIP/A; 2(3/VAN; 4(5/OSLO/++14+00)); 9/E16", "12 3/3#5f2.1"},
        {"1/TRIP/A; 2(3/VAN; 4(5/OSLO/-; 6[ A/1][B/X])); 9/E16", "61@42 4/3#6f4"},
    };
    for (const Case& each : cases) {
        EXPECT_EQ(Validate(sample.format, each.message, each.checks), each.findings) << each.message;
    }
}

TEST(Validator, JudgesFieldsOfHostsThatNumberThemTheirOwnWay) {
    const SampleMessage sample;
    const OwnedTree stop(Dunex::Engine::CreateSetNode(5));
    const auto add = [](MtfNode* parent, MtfNode* field, const char* value) {
        parent->AddChild(field)->SetValue(value);
    };
    add(stop.get(), Dunex::Engine::CreateElementalFieldNode(5, 1), "OSLO");
    MtfNode* const arrival = stop->AddChild(Dunex::Engine::CreateCompositeFieldNode(5, 2));
    add(arrival, Dunex::Engine::CreateComponentNode(5, 0, 1), "99");
    add(stop.get(), Dunex::Engine::CreateElementalFieldNode(5, 1), "BERGEN");
    add(stop.get(), Dunex::Engine::CreateElementalFieldNode(5, 3), "X");
    add(stop.get(), Dunex::Engine::CreateElementalFieldNode(5, 0), "X");

    ValidationErrors errors;
    Validator(sample.format, true).Validate(stop.get(), errors, 5, 5);
    EXPECT_EQ(Texts(errors), "61 1/1#5f2.1, 12 1/1#5f2, 12 1/1#5f3, 12 1/1#5f4, 12 1/1#5f5");
    errors.clear();
    Validator(sample.format, true).ValidateField(arrival->next->next, errors);
    EXPECT_EQ(Texts(errors), "12#5f4");
}

/// XML has no place for a field beside its group, and text none for a set inside another.
TEST(Validator, FindsNodesThatHostsHaveHungUpInTheWrongPlace) {
    using namespace Dunex::Engine;
    const SampleMessage sample;
    const auto validate = [&](const OwnedTree& load) {
        ValidationErrors errors;
        Validator(sample.format, true).Validate(load.get(), errors, 6, 6);
        return Texts(errors);
    };
    const OwnedTree withoutRow(CreateSetNode(6));
    withoutRow->AddChild(CreateElementalFieldNode(6, 1))->SetValue("TIMBER");
    withoutRow->AddChild(CreateSetNode(996));
    withoutRow->AddChild(CreateElementalFieldNode(6, 2))->SetValue("900");
    EXPECT_EQ(validate(withoutRow), "12 1/1#6f1, 34 1/1#996, 12 1/1#6f2");

    const OwnedTree besideRow(CreateSetNode(6));
    MtfNode* const row = besideRow->AddChild(CreateFieldGroupNode(6, 1));
    row->AddChild(CreateElementalFieldNode(6, 1))->SetValue("NAILS");
    row->AddChild(CreateComponentNode(6, 2, 1))->SetValue("12");
    besideRow->AddChild(CreateElementalFieldNode(6, 2))->SetValue("12");
    EXPECT_EQ(validate(besideRow), "12 1/1#6f2.1, 12 1/1#6f3");

    const OwnedTree beforeRow(CreateSetNode(6));
    beforeRow->AddChild(CreateElementalFieldNode(6, 1))->SetValue("TIMBER");
    MtfNode* const next = beforeRow->AddChild(CreateFieldGroupNode(6, 1));
    next->AddChild(CreateElementalFieldNode(6, 1))->SetValue("NAILS");
    next->AddChild(CreateElementalFieldNode(6, 2))->SetValue("12");
    EXPECT_EQ(validate(beforeRow), "12 1/1#6f1");
}

TEST(Validator, SaysWhatAValueHasToKeepTo) {
    const SampleMessage sample;
    const WrittenTree tree(sample.format, "1/TRIP/A*/000; 9/E16");
    ValidationErrors errors;
    Validator(sample.format, true).Validate(tree.Root(), errors);
    ASSERT_EQ(errors.size(), 2u);
    EXPECT_EQ(errors[0].node, tree.Root()->GetFirstChild()->next);
    EXPECT_EQ(errors[0].detail->illegalCharacters, "*");
    EXPECT_EQ(errors[0].detail->maximumLength, 10u);
    EXPECT_EQ(errors[1].detail->minimumLength, 3u);
    EXPECT_EQ(errors[1].detail->minimum, "001");
    EXPECT_EQ(errors[1].detail->maximum, "999");
}

TEST(Validator, DoesNotCheckAgainWhatReadingHasAccepted) {
    const SampleMessage sample;
    const WrittenTree tree(sample.format, "1/TRIP/a/bc; 9/E16");
    const auto* const sender = tree.Root()->GetFirstChild()->next;
    NodeLocations locations;
    locations.Add(sender, {}, true);
    locations.Add(sender->next, {}, false);
    EXPECT_EQ(Validate(sample.format, tree, locations), "64 1/1#1f3");
}

TEST(Validator, CountsFilledGroupsAndFindsEmptyOnes) {
    struct GroupCase {
        char occurrence;
        const char* minimum;
        const char* maximum;
        const char* groups;
        const char* findings;
    };
    const GroupCase cases[] = {
        {0, "", "", "[A/1][B/2][C/3][D/4]", "51@17 1/1#6"},  // the numbers of the schema: 1 to 3
        {0, "", "", "[/]", "52@1 1/1#6, 12@1 1/1#6f1, 12@1 1/1#6f2"},
        {0, "", "", "", "52@1 1/1#6, 12@1 1/1#6f1, 12@1 1/1#6f2"},  // a host has taken out the last one
        {'O', "2", "-1", "[A/1][B/2][C/3][D/4]", ""},
        {'O', "2", "-1", "[A/1]", "52@1 1/1#6"},
        {'M', "0", "1", "[A/1][B/2]", "51@7 1/1#6"},
        {'M', "0", "3", "[A][B/2]", "12@2 1/1#6f2"},
        {'M', "0", "1", "[/]", "12@3 1/1#6f1, 12@4 1/1#6f2"},
        {'C', "0", "3", "[A/1][-/-][B/2]", "57@7 1/1#6f3"},
        {'C', "0", "3", "[/][/][B/]",
         "57@2 1/1#6f1, 12@3 1/1#6f1, 12@4 1/1#6f2, 57@5 1/1#6f3, 12@6 1/1#6f3, 12@7 1/1#6f4, 12@11 1/1#6f6"},
        {'C', "0", "3", "[-/-]", ""},
        // What is no number leaves it to the schema.
        {'M', "1", "Unbounded", "[A/1][B/2][C/3][D/4]", "51@17 1/1#6"},
        {'M', "", "1", "[A/1][B/2]", ""},
        {'M', "2", "4294967296", "[A/1]", "52@1 1/1#6"},
    };
    SampleMessage sample;
    SetFormat& load = *sample.standard.Find(kSetById, "LOAD", Report::Yes);
    load.groupMinimum = 1;
    load.groupMaximum = 3;
    for (const GroupCase& each : cases) {
        load.groupOccurrence = each.occurrence;
        load.groupMinimumText = each.minimum;
        load.groupMaximumText = each.maximum;
        EXPECT_EQ(Validate(sample.format, "6" + std::string(each.groups), {.first = 6, .last = 6}),
                  each.findings)
            << each.occurrence << each.groups;
    }
    load.groupOccurrence = 0;
    load.groupMinimum = 0;
    EXPECT_EQ(Validate(sample.format, "6[?/?]", {.first = 6, .last = 6}), "") << "optional in the schema";
}

TEST(Validator, MissesAFieldInFrontOfGroupsOnce) {
    DefinitionBuilder build;
    FieldFormat* const number = build.DefineField("NumberType", build.fields.Number("1", "999"));
    build
        .DefineSet("BEDS", "Beds",
                   {{"Total", {number}},
                    {.name = "Night", .formats = {number}, .inGroup = true},
                    {.name = "Free", .formats = {number}, .inGroup = true}})
        ->groupMaximum = 3;
    const MessageFormat& format = *build.Message("M", {build.Set("BEDS", {.number = 1, .required = true})});
    const Case cases[] = {
        {"1/9[1/2][3/4][5/6]", ""},
        {"1/?[1/2][3/4][5/6]", "12@4 1/1#1f1"},
        {"1/?[1/2][3][5/6]", "12@4 1/1#1f1, 12@9 1/1#1f5"},
        {"1/?[/][3/4]", "12@4 1/1#1f1, 57@4 1/1#1f2, 12@5 1/1#1f2, 12@6 1/1#1f3"},
        {"1/9[?/?][3/4]", ""},  // reading has left the first one
    };
    for (const Case& each : cases) EXPECT_EQ(Validate(format, each.message), each.findings) << each.message;
}

TEST(Validator, ChecksAFieldOnItsOwn) {
    const SampleMessage sample;
    const WrittenTree tree(sample.format, "1//a/; 5/OSLO/+12+14+61; 6[/]; 50/X");
    const auto* const message = tree.Root()->GetFirstChild();
    const auto* const stop = tree.Root()->next->GetFirstChild();
    const auto* const load = tree.Root()->next->next->GetFirstChild()->GetFirstChild();
    const auto* const unknown = tree.Root()->next->next->next->GetFirstChild();
    const auto validate = [&](const Dunex::Engine::MtfNode* field, bool reportEmpty = true) {
        ValidationErrors errors;
        const bool isRight = Validator(sample.format, reportEmpty).ValidateField(field, errors);
        EXPECT_EQ(isRight, errors.empty());
        return Texts(errors);
    };
    EXPECT_EQ(validate(message, false), "");
    EXPECT_EQ(validate(message->next), "65#1f2");
    EXPECT_EQ(validate(message->next->next), "");
    EXPECT_EQ(validate(stop), "");
    EXPECT_EQ(validate(stop->next), "61#5f2.3");
    EXPECT_EQ(validate(stop->next->GetFirstChild()), "");
    EXPECT_EQ(validate(load), "") << "a group that is not there needs no value";
    EXPECT_EQ(validate(unknown), "4#50");
}

TEST(TreeErrors, PlaceRulesAtSetsFieldsAndComponents) {
    const SampleMessage sample;
    const WrittenTree tree(sample.format, "1/TRIP/A; 2(3/VAN; 4(5/OSLO/+12+14+00)); 9/E16");
    const auto* const vehicle = tree.Root()->next->GetFirstChild();
    const auto* const arrival = vehicle->next->GetFirstChild()->GetFirstChild()->next;
    ValidationErrors errors;
    TreeErrors treeErrors(errors, tree.Root());
    for (const Dunex::Engine::MtfNode* node : std::initializer_list<const Dunex::Engine::MtfNode*>{
             tree.Root()->next->next, tree.Root()->next, vehicle, arrival, arrival->GetFirstChild()}) {
        treeErrors.EnterSetOf(node);
        treeErrors.AddRuleError(ErrorCode::BrokenRule, node, "A RULE");
    }
    EXPECT_EQ(Texts(errors), "35 4#9, 35 2/2#2, 35 2/2#3, 35 3/3#5f2, 35 3/3#5f2.1");
    EXPECT_EQ(errors.back().detail->rule, "A RULE");

    errors.clear();
    const WrittenTree nested(sample.format, "1/TRIP/A; 2(4(5/OSLO/121400)); 9/E16");
    TreeErrors(errors, nested.Root()).AddRuleError(ErrorCode::BrokenRule, nested.Root()->next, "");
    EXPECT_EQ(Texts(errors), "35 2/2#2") << "a segment that opens with another one";
}

TEST(TreeErrors, NameTheSetThatAFieldStandsIn) {
    const SampleMessage sample;
    WrittenTree tree(sample.format, "1/TRIP/?");
    auto* const absent = tree.Root()->GetFirstChild()->next;
    absent->SetProd(9);  // it was moved from there
    ValidationErrors errors;
    TreeErrors treeErrors(errors, tree.Root(), &tree.locations);
    treeErrors.EnterSet(tree.Root());
    treeErrors.AddRuleError(ErrorCode::BrokenRule, absent, "");
    EXPECT_EQ(Texts(errors), "35@1 1/1#1f2");
}

}  // namespace
