#include <gmock/gmock.h>

#include "api/tree/growing_tree.h"
#include "api/tree/tree_text.h"
#include "runtime/log.h"
#include "shared/message_xml/reader.h"
#include "shared/message_xml/writer.h"

namespace Shared {
namespace {

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNodeKind;
using Level = GrowingTree::Level;

TEST(XmlNames, AreMadeOutOfTexts) {
    const struct {
        const char *text, *name;
    } cases[] = {
        {"MESSAGE IDENTIFIER", "message_identifier"},
        {"1ST LINE", "_1st_line"},
        {"DTG/TIME", "dtg_time"},
        {"NO. 5 (OR 6)", "no._5_or_6"},
        {"--A -/_ B--", "_a_b"},
        {"\xC3\x85LAND", "_land"},
        {"...", "..."},
        {"---", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(MakeXmlName(c.text), c.name) << c.text;
}

std::string ReadTree(const MessageView& message, std::string_view document,
                     const XmlReadOptions& options = {}) try {
    return TreeText(ReadXmlMessage(message, ReadXmlDocument(document), options).get());
} catch (const ReadingFailed& failure) {
    return "status " + std::to_string(failure.status);
}

/// A set of a port, two that repeat together, a note, and one that repeats alone.
struct Tides {
    SetDefinition set{
        .sfi = "TIDES",
        .name = "TIDES",
        .positionCount = 6,
        .alternatives = {{.name = "PORT", .occurrence = 'M', .position = 1},
                         {.name = "HOUR", .occurrence = 'M', .position = 2, .group = 2},
                         {.name = "HEIGHT", .position = 3, .group = 2},
                         {.name = "NOTE", .kind = 'F', .position = 4},
                         {.name = "PLACE",
                          .kind = 'C',
                          .position = 5,
                          .group = 5,
                          .components = {{.name = "TOWN"}, {.name = "PIER"}}},
                         {.name = "DEPTH", .kind = 'T', .position = 6, .components = {{}, {}}}}};
    DefinitionIndex index;
    XmlNames names;

    Tides()
        : index{.sets =
                    {{}, {}, {}, {}, {.sfi = "TIDES", .name = "TIDES", .position = 1, .definition = &set}}},
          names(index) {
        index.classDefinition.no_data_marker = '-';
    }

    std::string Write(const Dunex::Engine::MtfNode* tree, const XmlWriteOptions& options = {}) const {
        const auto split = [](const FieldAlternative&, std::string_view value) {
            return std::vector{value.substr(0, 1), value.substr(1)};
        };
        std::string xml;
        EXPECT_EQ(WriteXmlBody({&index, &names, split}, tree, nullptr, options, xml), 0);
        return xml;
    }

    std::string Read(const std::string& body, const XmlReadOptions& options = {}) const {
        return ReadTree({&index, &names, {}}, "<m xmlns:xsi='x'>" + body + "</m>", options);
    }
};

TEST(XmlDocuments, TellGroupsByTheirFields) {
    const std::string xml =
        "<tides><port>A</port><group_of_fields><hour>1</hour></group_of_fields>"
        "<group_of_fields><hour>2</hour><height>3</height></group_of_fields>"
        "<group_of_fields><place><town>B</town><pier>4</pier></place></group_of_fields></tides>";
    EXPECT_EQ(Tides().Read(xml),
              "S1(E1.1=A R1.2(E1.2=1 E1.3?) R1.2(E1.2=2 E1.3=3) E1.4? R1.5(V1.5=B4) E1.6?)");
    EXPECT_EQ(Tides().Read("<tides><port>A</port></tides>"),
              "S1(E1.1=A R1.2?(E1.2? E1.3?) E1.4? R1.5?(V1.5?) E1.6?)");
    EXPECT_EQ(
        Tides().Read("<tides><group_of_fields><hour>1</hour></group_of_fields><group_of_fields/></tides>"),
        "S1(E1.1? R1.2(E1.2=1 E1.3?) R1.2(E1.2? E1.3?) E1.4? R1.5?(V1.5?) E1.6?)");
}

TEST(XmlDocuments, MayHaveSetsWithoutFieldsInOthers) {
    SetDefinition more{.sfi = "AMPN",
                       .name = "AMPLIFICATION",
                       .positionCount = 1,
                       .alternatives = {{.name = "TEXT", .position = 1}}};
    Tides message;
    message.index.sets[1] = {.sfi = "AMPN", .name = "AMPLIFICATION", .setNumber = 996, .definition = &more};
    const XmlNames names(message.index);
    EXPECT_THAT(
        ReadTree({&message.index, &names, {}}, "<m><tides><port>A</port><amplification/></tides></m>"),
        testing::EndsWith(" S996(E996.1?)"));
    Log_Suspend();
    EXPECT_EQ(ReadTree({&message.index, &names, {}},
                       "<m><tides><amplification><group_of_fields/></amplification></tides></m>"),
              "status -20019");
    Log_Resume();
}

TEST(XmlNames, OfSegmentsComeFromTheSetsThatOpenThem) {
    DefinitionIndex index{.sets = {{}, {}, {}, {}}};
    const auto add = [&](const char* name, bool isInitial, int lastRow = 0) {
        const bool isBound = *name == '(';
        index.sets.push_back({.sfi = name,
                              .name = name,
                              .segmentStart = lastRow > 0,
                              .segmentEnd = isBound && lastRow == 0,
                              .initial = isInitial,
                              .position = index.RowCount() + 1,
                              .lastRow = lastRow});
    };
    add("(START)", false, 4);
    add("A", false);
    add("B", true);
    add("(END)", false);
    add("(START)", false, 7);
    add("B", false);
    add("(END)", false);
    add("C", true);
    const XmlNames names(index);
    EXPECT_EQ(names.Of(*index.FindSet(1)).text, "b_1_segment");
    EXPECT_EQ(names.Of(*index.FindSet(5)).text, "b_2_segment");
    EXPECT_EQ(names.RowsOf("b_2"), std::vector{6});
}

TEST(XmlDocuments, KeepThePlacesOfGroupsWithoutData) {
    GrowingTree tree;
    Level sets;
    Level tides{tree.Append(sets, MtfNodeKind::Set, 1)};
    for (const char* const value : {"A1", "-", "", "B2", "-"}) {
        Level group{tree.Append(tides, MtfNodeKind::FieldGroup, 1, 5)};
        tree.AppendValue(group, MtfNodeKind::CompositeValue, 1, 5, value);
    }
    const Tides message;
    const std::string xml = message.Write(tree.First());
    EXPECT_THAT(message.Read(xml),
                testing::HasSubstr("R1.5(V1.5=A1) R1.5(V1.5=-) R1.5(V1.5) R1.5(V1.5=B2) E"));
}

TEST(XmlDocuments, SayWhichElementOfANameTheyMean) {
    SetDefinition order{.sfi = "ORDER",
                        .name = "ORDER",
                        .alternatives = {{.name = "ORDER", .position = 1},
                                         {.name = "ORDER", .position = 2},
                                         {.name = "ORDER 1", .position = 3},
                                         {.name = "MORE", .position = 4},
                                         {.name = "GROUP OF FIELDS", .position = 5}}};
    SetDefinition more{.sfi = "MORE", .name = "MORE", .alternatives = {{.name = "MORE", .position = 1}}};
    DefinitionIndex index{
        .sets = {{}, {.sfi = "MORE", .name = "MORE", .setNumber = 996, .definition = &more}, {}, {}}};
    for (const char* const name : {"ORDER", "ORDER", "ORDER 1"})
        index.sets.push_back(
            {.sfi = "ORDER", .name = name, .position = index.RowCount() + 1, .definition = &order});
    index.classDefinition.no_data_marker = '-';
    const XmlNames names(index);
    const OwnedTree tree = Own(With(Dunex::Engine::CreateSetNode(3), {Field(3, 1, "-"), Field(3, 3, "A"),
                                                                      Field(3, 4, "B"), Field(3, 5, "C")}));
    tree->AddSibling(With(Dunex::Engine::CreateSetNode(996), {Field(996, 1, "D")}));

    std::string xml;
    ASSERT_EQ(WriteXmlBody({&index, &names, {}}, tree.get(), nullptr, {}, xml), 0);
    EXPECT_EQ(xml, "<order_1 zoltno=\"3\"><more><more xml:space=\"preserve\">D</more></more>"
                   "<order_1 zoltno=\"1\" xsi:nil=\"true\"/><order_1 zoltno=\"3\">A</order_1><more>B</more>"
                   "<group_of_fields>C</group_of_fields></order_1>");
    EXPECT_EQ(ReadTree({&index, &names, {}}, "<m xmlns:xsi='x'>" + xml + "</m>"),
              "S3(E3.1=- E3.2? E3.3=A E3.4=B E3.5=C) S996(E996.1=D)");
}

TEST(XmlDocuments, MayHaveACompositeValueInOnePiece) {
    EXPECT_EQ(
        Tides().Read("<tides><port>A</port><group_of_fields><place> B4 </place></group_of_fields></tides>"),
        "S1(E1.1=A R1.2?(E1.2? E1.3?) E1.4? R1.5(V1.5= B4 ) E1.6?)");
    EXPECT_EQ(
        Tides().Read("<tides><port>A</port><group_of_fields><place>\n</place></group_of_fields></tides>"),
        "S1(E1.1=A R1.2?(E1.2? E1.3?) E1.4? R1.5(V1.5) E1.6?)");
}

TEST(XmlDocuments, HaveTheValueOfAFieldWhateverKindOfNodeAHostHasMade) {
    using namespace Dunex::Engine;
    const Tides message;
    const auto trip = [&](MtfNode* field) {
        const OwnedTree tree = Own(With(CreateSetNode(1), {field}));
        return message.Read(message.Write(tree.get()));
    };
    const auto components = {WithValue(CreateComponentNode(1, 1, 1), "A"),
                             WithValue(CreateComponentNode(1, 1, 2), "1")};
    EXPECT_THAT(trip(WithValue(CreateCompositeValueNode(1, 1), "A1")), testing::StartsWith("S1(E1.1=A1 "));
    EXPECT_THAT(trip(With(CreateCompositeFieldNode(1, 1), components)), testing::StartsWith("S1(E1.1=A1 "));
    EXPECT_THAT(trip(With(CreateFieldGroupNode(1, 5), {Field(1, 5, "A1")})), testing::HasSubstr("V1.5=A1"));
}

TEST(XmlDocuments, HaveTheComponentsOfADraftInOrderWhereverAHostHasAppendedThem) {
    using namespace Dunex::Engine;
    const auto components = {CreateComponentNode(1, 5, 1), WithValue(CreateComponentNode(1, 5, 2), "4"),
                             WithValue(CreateComponentNode(1, 5, 1), "B")};
    const OwnedTree tree = Own(With(CreateSetNode(1), {With(CreateCompositeFieldNode(1, 5), components)}));
    EXPECT_EQ(Tides().Write(tree.get(), {.allFields = true, .isDraft = true}),
              "<tides><place><town>B</town><pier>4</pier></place></tides>");
}

TEST(XmlDocuments, KeepFieldsOfADraftInFrontOfTheRowsThatTheyRepeatIn) {
    using namespace Dunex::Engine;
    const OwnedTree tree =
        Own(With(CreateSetNode(1),
                 {Field(1, 2, "1"), Field(1, 3, "2"), With(CreateFieldGroupNode(1, 2), {Field(1, 2, "3")})}));
    EXPECT_THAT(Tides().Read(Tides().Write(tree.get(), {.isDraft = true}), {.isDraft = true}),
                testing::HasSubstr(" E1.2=1 E1.3=2 R1.2(E1.2=3 "));
}

TEST(XmlDocuments, MayHaveNotesWithinTexts) {
    EXPECT_THAT(Tides().Read("<?a b?><tides><port>A<?a b?><!--c-->B</port></tides>"),
                testing::StartsWith("S1(E1.1=AB "));
}

TEST(XmlDocuments, AreRefusedWhenSomethingWouldBeLost) {
    Log_Suspend();
    const struct {
        const char* body;
        int status;
    } cases[] = {
        {"<tides><harbor/><port>A</tides>", 27},
        {"words<tides/>", 27},
        {"<tides/><harbor/>", -20019},
        {"<tides><harbor/></tides>", -20019},
        {"<tides><note/><port/></tides>", -20019},
        {"<tides><port><harbor/></port></tides>", -20019},
        {"<tides><group_of_fields><port>A</port></group_of_fields></tides>", -20019},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Tides().Read(c.body), "status " + std::to_string(c.status)) << c.body;
    const Tides tides;
    for (const std::string type : {"[<!ENTITY a 'A'>]", "SYSTEM 'a'"}) {
        const std::string document = "<!DOCTYPE m " + type + "><m><tides><port>&a;</port></tides></m>";
        EXPECT_EQ(ReadTree({&tides.index, &tides.names, {}}, document), "status 27") << type;
    }
    Log_Resume();
}

TEST(XmlDocuments, SayWhatKindOfValueTheyHave) {
    const Tides tides;
    const OwnedTree tree =
        Own(With(Dunex::Engine::CreateSetNode(1), {Field(1, 1, "-"), Field(1, 4, " B\r\n<&>]]>\" ")}));
    EXPECT_EQ(tides.Write(tree.get()),
              "<tides><port xsi:nil=\"true\"/><note xml:space=\"preserve\"> B&#13;\n&lt;&amp;>]]&gt;\" "
              "</note></tides>");
    Dunex::Engine::MtfNode* const parts = Dunex::Engine::CreateCompositeFieldNode(1, 6);
    for (const int part : {1, 2})
        parts->AddChild(WithValue(Dunex::Engine::CreateComponentNode(1, 6, part), "7"));
    const OwnedTree withTemplate = Own(With(Dunex::Engine::CreateSetNode(1), {parts}));
    EXPECT_EQ(tides.Write(withTemplate.get()), "<tides><depth>77</depth></tides>");
    const OwnedTree empty = Own(With(Dunex::Engine::CreateSetNode(1), {Field(1, 4, nullptr)}));
    EXPECT_EQ(tides.Write(empty.get(), {.allFields = true}), "<tides><note xml:space=\"preserve\"/></tides>");
    // A composite field that stays empty says nothing, unless it is required.
    Dunex::Engine::MtfNode* const place = Dunex::Engine::CreateCompositeFieldNode(1, 5);
    place->AddChild(Dunex::Engine::CreateComponentNode(1, 5, 1));
    const OwnedTree withoutPlace = Own(With(Dunex::Engine::CreateSetNode(1), {place}));
    EXPECT_EQ(tides.Write(withoutPlace.get()), "<tides></tides>");
    Tides required;
    required.set.alternatives[4].occurrence = 'M';
    EXPECT_EQ(required.Write(withoutPlace.get()), "<tides><place xsi:nil=\"true\"/></tides>");
}

TEST(XmlDocuments, SayThatThereAreNoDataWhateverTheFieldIsCalled) {
    Tides tides;
    tides.set.positions = {{.position = 4, .label = "NOTE--TEXT"}};
    const XmlNames names(tides.index);
    const MessageView message{&tides.index, &names, {}};
    const OwnedTree tree = Own(With(Dunex::Engine::CreateSetNode(1), {Field(1, 4, "-")}));
    std::string xml;
    ASSERT_EQ(WriteXmlBody(message, tree.get(), nullptr, {}, xml), 0);
    EXPECT_THAT(ReadTree(message, "<m xmlns:xsi='x'>" + xml + "</m>"), testing::HasSubstr(" E1.4=- "));
}

TEST(XmlDocuments, OfAnotherEditionMayLoseWhatTheMessageNoLongerHas) {
    Log_Suspend();
    const struct {
        const char *body, *tree;  // how it begins
    } cases[] = {
        {"<harbor><port>A</port></harbor><tides><port>B</port><pier/></tides>", "S1(E1.1=B R"},
        {"<tides><port><town>A</town><pier> B</pier></port></tides>", "S1(E1.1=A B R"},
        {"<tides><port><town xsi:nil='true'/></port></tides>", "S1(E1.1=- R"},
        {"<tides><group_of_fields><day>1</day><hour>2</hour><day/></group_of_fields></tides>",
         "S1(E1.1? R1.2(E1.2=2 E1.3?) "},
        {"<tides><group_of_fields><port>A</port><day/></group_of_fields></tides>", "S1(E1.1=A R"},
        {"<tides><group_of_fields><place><ship><town>A</town>B</ship></place></group_of_fields></tides>",
         "S1(E1.1? R1.2?(E1.2? E1.3?) E1.4? R1.5(V1.5=AB) "},
    };
    for (const auto& c : cases) {
        EXPECT_THAT(Tides().Read(c.body, {.isDraft = true, .leaveOutUnknown = true}),
                    testing::StartsWith(c.tree))
            << c.body;
    }
    Log_Resume();
}

TEST(XmlDocuments, OfAnotherEditionKeepComponentsThatHadOtherNamesOrPlaces) {
    Log_Suspend();
    SetDefinition set{.sfi = "TIME", .name = "TIME", .positionCount = 1};
    set.alternatives = {{.name = "TIME", .kind = 'C', .position = 1}};
    for (const char* const name : {"DAY", "HOUR", "MINUTE", "ZONE"})
        set.alternatives.front().components.push_back({.name = name});
    const DefinitionIndex index{
        .sets = {{}, {}, {}, {}, {.sfi = "TIME", .name = "TIME", .position = 1, .definition = &set}}};
    const XmlNames names(index);
    const auto split = [](const FieldAlternative&, std::string_view value) {
        std::vector<std::string_view> parts;
        for (std::size_t i = 0; i < value.size(); ++i) parts.push_back(value.substr(i, 1));
        return parts;
    };
    const struct {
        std::vector<const char*> former;  // their values are 1, 2 ...
        const char* value;                // by component; what it has not is "-"
    } cases[] = {
        {{"day", "hour", "minute", "zone"}, "1234"},
        {{"date", "hour", "minute", "zone"}, "1234"},
        {{"day", "hours", "minute", "zone"}, "1234"},
        {{"day", "hours", "minutes", "zone"}, "1234"},
        {{"day", "hour", "minute", "area"}, "1234"},
        {{"date", "hours", "minutes", "area"}, "1234"},
        {{"hour", "day", "minute", "zone"}, "2134"},
        // one more or less than now
        {{"year", "day", "hours", "minute", "zone"}, "2345"},
        {{"day", "hour", "second", "zone", "minute"}, "1254"},
        {{"day", "hours", "minute"}, "123-"},
        {{"hour", "minute", "zone"}, "-123"},
        // cut elsewhere
        {{"day", "time"}, "12--"},
        // nobody knows which one it was
        {{"day", "time", "zone"}, "1--3"},
        {{"day", "hour", "from", "to", "zone"}, "12-5"},
        {{"day", "hour", "zone", "second"}, "12-3"},
    };
    for (const auto& c : cases) {
        std::string draft;
        for (int value = 0; const char* const name : c.former)
            draft.append("<").append(name) += ">" + std::to_string(++value) + "</" + name + ">";
        const OwnedTree tree = ReadXmlMessage(
            {&index, &names, split}, ReadXmlDocument("<m><time><time>" + draft + "</time></time></m>"),
            {.buildComponents = true, .isDraft = true, .leaveOutUnknown = true});
        std::string value;
        for (auto* part = tree->GetFirstChild()->GetFirstChild(); part; part = part->next)
            value += part->GetValue() ? part->GetValue() : "-";
        EXPECT_EQ(value, c.value) << draft;
    }
    // Nobody can cut the values of some catalogues anew.
    const auto readWhole = [&](const std::string& value) {
        return ReadTree({&index, &names, {}}, "<m><time><time>" + value + "</time></time></m>",
                        {.isDraft = true, .leaveOutUnknown = true});
    };
    EXPECT_EQ(readWhole("<date>C</date><minute> </minute><zone>12</zone>"), "S1(V1.1=C 12)");
    EXPECT_EQ(readWhole("<day>1</day><time>2</time><zone>3</zone>"), "S1(V1.1=13)");
    Log_Resume();
}

}  // namespace
}  // namespace Shared
