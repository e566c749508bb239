#include "end_to_end/host_folder.h"

#include <algorithm>
#include <sstream>

#include <boost/filesystem/directory.hpp>
#include <gmock/gmock.h>

#include "end_to_end/message_trips.h"
#include "end_to_end/typos.h"
#include "examples/catalogue/describe.h"
#include "examples/catalogue/sample_catalogue.h"
#include "runtime/files.h"
#include "support/mission_writer.h"

// Messages of the sample catalogue, as a host sees them.

namespace {

namespace fs = boost::filesystem;
using namespace Dunex::Engine;
using testing::ElementsAre;
using testing::IsEmpty;

const fs::path kMessages = DUNEX_SOURCE_DIR "/examples/catalogue/messages";
const MsgId kArrival{"2024061501", "HARBOR", "ARRIVAL"};
const MsgId kReport{"2024061501", "VMF-6017B", "K01.3"};

std::string Sample(const char* name) {
    std::string text = ReadFileContents(kMessages / name);
    while (text.ends_with('\n')) text.pop_back();
    return text;
}

std::string Replace(std::string text, const std::string& from, const std::string& to) {
    const std::size_t place = text.find(from);
    EXPECT_NE(place, text.npos) << from;
    return text.replace(place, from.size(), to);
}

/// Code, line, columns, set and field of each error.
std::vector<std::string> Errors(const ErrorListHandle& errors) {
    std::vector<std::string> result;
    for (const auto* error = errors.get(); error; error = error->next) {
        std::ostringstream text;
        text << error->code << " at " << error->line << ':' << error->column << '-' << error->end_column
             << ' ' << error->set_name << ' ' << error->field_number;
        result.push_back(text.str());
    }
    return result;
}

std::vector<std::string> Judge(const MsgId& id, const std::string& text) {
    RAW_T unused{};
    return Errors(ValidateBuffer(&id, kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors, 0, 0,
                                 AsRaw(text), false, unused));
}

std::vector<std::string> JudgeTree(const MsgId& id, const TreeHandle& tree) {
    return Errors(ValidateMsg(
        &id, kCheckStructure | kCheckValues | kCheckRules | kCheckRequiredFields | kReportAllErrors, 0, 0, 0,
        tree.get(), false, nullptr));
}

class LegacyMessages : public HostFolder {
protected:
    LegacyMessages() {
        ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", true);
    }
};

TEST_F(LegacyMessages, AreRightAsTextAndAsTree) {
    for (const fs::directory_entry& entry : fs::directory_iterator(kMessages)) {
        if (entry.path().extension() != ".txt") continue;
        SCOPED_TRACE(entry.path().filename());
        const std::string text = Sample(entry.path().filename().c_str());
        SchemaReference standard;
        int status = -1;
        const auto answer =
            IdentifyAndValidateMsg(AsRaw(text), 7 | kReportAllErrors, &standard, &status, false);
        ASSERT_TRUE(answer.get<0>());
        EXPECT_EQ(status, 0);
        EXPECT_THAT(Errors(answer.get<1>()), IsEmpty());
        RAW_T unused{};
        EXPECT_FALSE(ValidateBuffer(nullptr, 7 | kReportAllErrors, 0, 0, AsRaw(text), false, unused));

        const MessageTrips trips(*answer.get<0>());
        const MessageReading read = trips.Read(text);
        ASSERT_TRUE(read.tree);
        EXPECT_THAT(JudgeTree(*answer.get<0>(), read.tree), IsEmpty());
        const std::string written = trips.Write(read.tree, 't', true);
        EXPECT_EQ(written, text);
        EXPECT_EQ(trips.Write(trips.Read(trips.Write(read.tree, 'x')).tree, 't', true), written);
        const TreeHandle detailed = trips.Read(text, kBuildComponents).tree;
        EXPECT_EQ(trips.Write(trips.Read(trips.Write(detailed, 'x')).tree, 't', true), written);
        EXPECT_EQ(trips.FindFault(text), "");
    }
}

TEST_F(LegacyMessages, AreNamedAndJudgedAsXml) {
    const auto identify = [](const std::string& text) {
        SchemaReference standard;
        int status = 0;
        const MsgIdHandle id = IdentifyAndValidateMsg(AsRaw(text), 7, &standard, &status, false).get<0>();
        return id ? *id : MsgId{};
    };
    for (const char* const name : {"arrival", "weather", "notice", "coast-notice", "pilot-form"}) {
        const std::string xml = Sample((std::string(name) + ".xml").c_str());
        const MsgId id = identify(xml);
        EXPECT_EQ(id.className, identify(Sample((std::string(name) + ".txt").c_str())).className) << name;
        EXPECT_THAT(Judge(id, xml), IsEmpty()) << name;
    }
    EXPECT_THAT(Judge(kArrival, Replace(Sample("arrival.xml"), "DIESEL", "PETROL")),
                ElementsAre("62 at 0:0-0 FUEL 1"));
}

TEST_F(LegacyMessages, AsXmlHaveOneErrorWhereTheyCannotBeRead) {
    const std::string xml = "\n" + Replace(Sample("arrival.xml"), "<ship>", "\n<ship>");
    const struct {
        std::string document, error;
        bool isParsed;
    } cases[] = {
        {Replace(xml, "<ship>", "<boat/><ship>"), "34 at 3:0-0 boat 0", false},
        {Replace(xml, "<call_sign>", "<call/><call_sign>"), "34 at 3:0-0 call 0", false},
        {Replace(xml, "<kind_of_cargo>", "<kind/><kind_of_cargo>"), "34 at 3:0-0 kind 0", false},
        {Replace(xml, "<ship>", "A<ship>"), "34 at 2:0-0 A 0", true},
        {Replace(xml, "</ship>", "</boat>"), "48 at 3:0-0  0", true},
        {xml.substr(0, xml.find("<call_sign>")), "48 at 3:0-0  0", true},
    };
    for (const auto& [document, error, isParsed] : cases) {
        EXPECT_THAT(Judge(kArrival, document), ElementsAre(error));
        const auto parse = [&] { return ParseMsg(&kArrival, 0, 0, 0, AsRaw(document), false, nullptr); };
        if (isParsed) {
            EXPECT_THAT(Errors(parse().get<0>()), ElementsAre(error));
        } else {
            EXPECT_THROW(parse(), Exception);
        }
    }
}

TEST_F(LegacyMessages, AsXmlMayHaveASetOutsideOfItsSegment) {
    const std::string hold = "<hold><number_of_a_hold>1</number_of_a_hold></hold><hold_segment>";
    const std::string xml = Replace(Sample("arrival.xml"), "<hold_segment>", hold);
    const MessageTrips trips(kArrival);
    const TreeHandle tree = trips.Read(xml).tree;
    EXPECT_THAT(JudgeTree(kArrival, tree), ElementsAre("34 at 0:0-0 HOLD 0"));
    EXPECT_EQ(trips.Write(tree, 'x'), xml);
}

TEST_F(LegacyMessages, HaveNoOtherFormWhenTheirXmlCannotBeRead) {
    const std::string cut = Sample("arrival.xml").substr(0, 1000);
    for (const char form : {'t', 'x'}) EXPECT_FALSE(ReformatMsg(&kArrival, AsRaw(cut), form).get<0>());
}

TEST_F(LegacyMessages, CanBeDamagedInEveryWay) {
    for (const char* const name : {"arrival.txt", "pilot-form.txt", "weather.txt", "tide-table.txt"}) {
        const std::string text = Sample(name);
        SchemaReference standard;
        const MessageTrips trips(IdentifyMsg(AsRaw(text), &standard)->id, true);
        std::vector<std::string> damaged;
        for (std::size_t end = 0; end < text.size(); ++end) damaged.push_back(text.substr(0, end));
        std::vector<std::size_t> lines = {0};
        for (std::size_t end = 0; (end = text.find('\n', end)) != text.npos;) lines.push_back(++end);
        for (std::size_t i = 0; i + 2 < lines.size(); ++i) {
            const std::string line = text.substr(lines[i], lines[i + 1] - lines[i]);
            damaged.push_back(text.substr(0, lines[i]) + text.substr(lines[i + 1]));
            damaged.push_back(text.substr(0, lines[i + 2]) + line + text.substr(lines[i + 2]));
        }
        for (const std::string& each : damaged) ASSERT_EQ(trips.FindFault(each), "") << each;
    }
}

TEST_F(LegacyMessages, InBinaryFormComeBackBitByBit) {
    const std::string sent = ReadFileContents(kMessages / "buoy-report.bin");
    SchemaReference standard;
    EXPECT_EQ(IdentifyMsg(AsRaw(sent), &standard)->id.mtfId, kReport.mtfId);
    RAW_T unused{};
    EXPECT_FALSE(ValidateBuffer(nullptr, 7 | kReportAllErrors, 0, 0, AsRaw(sent), false, unused));

    std::string message;
    std::string otherHeader = sent.substr(0, 11);
    otherHeader[3] = '\xE3';  // K01.7, which nobody knows
    for (const std::string& data : {std::string("\xFF\0\0\1\0\0\0\0", 8), otherHeader}) {  // like headers
        const std::string around = data + sent;
        std::string before, after;
        ExtractBuffer(around.data(), nullptr, &before, &message, &after, static_cast<unsigned>(around.size()),
                      true);
        EXPECT_EQ(before, data + sent.substr(0, 11));
        EXPECT_EQ(before + message + after, around);
    }
    const auto longVersion = [](const MsgId* id, const std::string& text) {
        const TextHandle answer = BuildLongVers(id, AsRaw(text));
        return std::string(answer->buffer, answer->length);
    };
    EXPECT_EQ(longVersion(nullptr, sent), longVersion(&kReport, message));

    const MessageTrips trips(kReport);
    const MessageReading read = trips.Read(message);
    ASSERT_TRUE(read.tree);
    EXPECT_EQ(read.form, 'b');
    EXPECT_THAT(Judge(kReport, message), IsEmpty());
    EXPECT_EQ(trips.Write(read.tree, 'd'), message);
    EXPECT_EQ(trips.Write(trips.Read(trips.Write(read.tree, 'x')).tree, 'b'), message);
}

TEST_F(LegacyMessages, InBinaryFormAreWrongWhenTheirBitsCannotSayAValue) {
    const MessageTrips trips(kReport);
    const std::string right = Sample("buoy-report.xml");
    const struct {
        const char *value, *wrong, *error;
    } cases[] = {
        {"54.3012", "-33.5", "19 at 0:0-0 POSITION 1"},
        {"14.5", "-20.0", "19 at 0:0-0 READING 2"},
        {"0.9", "59.0", "19 at 0:0-0 WAVES 2"},
        {"RED", "RØD", "18 at 0:0-0 BUOY 3"},
    };
    for (const auto& c : cases) {
        const std::string xml = Replace(right, c.value, c.wrong);
        EXPECT_THAT(Judge(kReport, xml), ElementsAre(c.error));
        const TreeHandle tree = trips.Read(xml).tree;
        EXPECT_THAT(JudgeTree(kReport, tree), ElementsAre(c.error));
        EXPECT_THROW(trips.Write(tree, 'b'), Exception) << c.wrong;
    }
}

TEST_F(LegacyMessages, InBinaryFormKeepAValueThatTheReceiverDoesNotKnow) {
    const MessageTrips trips(kReport);
    const std::string xml = Replace(Sample("buoy-report.xml"), ">87<", ">105<");
    const std::string sent = trips.Write(trips.Read(xml).tree, 'b');
    EXPECT_EQ(trips.Write(trips.Read(sent).tree, 'x'), xml);
    EXPECT_THAT(Judge(kReport, sent), ElementsAre("61 at 0:0-0 STATE 1"));
}

TEST_F(LegacyMessages, InBinaryFormMayLookLikeTexts) {
    const MessageTrips trips(kReport);
    const std::string sample = Sample("buoy-report.xml"), end = "</position>";
    const std::string shortest =
        Replace(sample.substr(0, sample.find(end)) + end + "</mtf:buoy_report>", "8.1005", "0.0124");
    // One begins with "<" and ends with ">" and zeros, the other begins like a text of an editor.
    const std::string xml = Replace(shortest, "<name_of_a_buoy>NORTH 3</name_of_a_buoy>", "");
    for (const std::string& each :
         {Replace(xml, ">17<", ">60<"), Replace(Replace(shortest, ">17<", ">3055<"), "NORTH 3", "}K")}) {
        const std::string bits = trips.Write(trips.Read(each).tree, 'b');
        EXPECT_TRUE(bits.starts_with('<') || bits.starts_with("\xEF\xBB\xBF"));
        EXPECT_EQ(trips.Write(trips.Read(bits).tree, 'x'), each);
    }
    EXPECT_THAT(Judge(kReport, "\xEF\xBB\xBF" + sample), IsEmpty());
}

/// The sample with one more binary message: a number of one byte.
struct ShortMessages : HostFolder {
    ShortMessages() {
        using namespace Legacy::Mission;
        Legacy::Mission::File file = SampleCatalogue();
        file.fields.push_back(Elemental("0089/001", "NUMBER", 1, 3, kDigits, 'I'));
        file.encodings.push_back(
            {.fieldId = "0089/001", .type = 'U', .bitSize = 8, .pIncrement = 1, .qIncrement = 1});
        file.sets.push_back({.id = "PING"});
        file.sets.back().alternatives = {{.fieldId = "0089/001", .position = 1, .occurrence = 'M'}};
        file.messages.push_back({.id = "PING"});
        file.messages.back().rows = {{.id = "PING", .position = 1, .occurrence = 'M'}};
        SetClass(file, kReport.className);
        WriteMissionFile(file, folder_ / "mission");
        ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);
    }
};

TEST_F(ShortMessages, InBinaryFormMayLookBlank) {
    const MsgId ping{kReport.zoroId, kReport.className, "PING"};
    for (const char* const byte : {"\t", "\n", "\r", " "}) EXPECT_THAT(Judge(ping, byte), IsEmpty());
    EXPECT_THROW(Judge(ping, ""), Exception);
    EXPECT_THROW(Judge(kArrival, " \n"), Exception);
}

/// The sample, in which an older version of the standard has the binary message, too, and each part of a
/// position repeats.
struct TwoVersions : HostFolder {
    TwoVersions() {
        Legacy::Mission::File file = SampleCatalogue();
        const auto addOlder = [](auto& records, auto version) {
            const auto known = std::ranges::find(records, "VMF-6017B", version);
            auto older = *known;
            older.*version = "VMF_R5";
            records.insert(records.begin(), std::move(older));
        };
        addOlder(file.classes, &Legacy::Mission::Class::name);
        addOlder(file.messages, &Legacy::Mission::Message::className);
        const auto position = std::ranges::find(file.sets, "POSITION", &Legacy::Mission::Set::id);
        for (Legacy::Mission::Alternative& field : position->alternatives) field.repeated = '*';
        WriteMissionFile(file, folder_ / "mission");
        ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);
    }
};

TEST_F(TwoVersions, AreToldApartByTheHeader) {
    const std::string sent = ReadFileContents(kMessages / "buoy-report.bin");
    SchemaReference standard;
    const MessageIdListHandle found = IdentifyMsg(AsRaw(sent), &standard);
    EXPECT_EQ(found->id.className, kReport.className);
    EXPECT_FALSE(found->next);
}

TEST_F(TwoVersions, MayRepeatEachOfSeveralFieldsInARow) {
    const std::string group = "<group_of_fields><latitude>54.3012</latitude></group_of_fields>";
    const std::string other = "<group_of_fields><longitude>8.1005</longitude></group_of_fields>";
    std::string xml = Replace(Sample("buoy-report.xml"), "<latitude>54.3012</latitude>", group + group);
    xml = Replace(xml, "<longitude>8.1005</longitude>", other + other + other);
    const MessageTrips trips(kReport);
    const TreeHandle tree = trips.Read(trips.Write(trips.Read(xml).tree, 'b')).tree;
    EXPECT_EQ(trips.Write(tree, 'x'), xml);
    EXPECT_THAT(JudgeTree(kReport, tree), IsEmpty());
}

TEST_F(LegacyMessages, HaveEachErrorAtItsPlace) {
    const std::string arrival = Sample("arrival.txt");
    const struct {
        const char *right, *wrong;
        std::vector<std::string> errors;
    } cases[] = {
        {"OYAB2", "OY", {"15 at 4:14-15 SHIP 2"}},
        {"HELSINGØR", "BERLIN", {"20 at 4:20-25 SHIP 3"}},
        {"M:4.5", "M:4", {"15 at 4:33-33 SHIP 4"}},
        {"161430Z", "161460Z", {"21 at 5:14-20 TIME 2"}},
        {"HOLD/2//", "HOLD/7//", {"19 at 10:6-6 HOLD 1"}},
        {"FISH/800KG", "FISH", {"12 at 7:0-0 CARGO 5"}},
        {"HAL1234561", "HAL1234562", {"50 at 12:5-14 BOX 1"}},
        {"1988", "1888", {"19 at 16:23-26 CREW 5"}},
        {"FUEL/DIESEL", "FUEL/WOOD", {"20 at 18:6-9 FUEL 1"}},
        {"SHIP/SEA CAT/OYAB2/HELSINGØR/M:4.5//\n", "", {"30 at 0:0-0 SHIP 0"}},
        {"HOLD/1//", "HOLT/1//", {"60 at 6:0-0 UNRECOG 0", "30 at 0:0-0 HOLD 0"}},
    };
    EXPECT_THAT(Judge(kArrival, arrival), IsEmpty());
    for (const auto& c : cases)
        EXPECT_EQ(Judge(kArrival, Replace(arrival, c.right, c.wrong)), c.errors) << c.wrong;
    // in a column on the right, behind which blanks may stand
    EXPECT_THAT(
        Judge({"2024061501", "HARBOR", "TIDE TABLE"}, Replace(Sample("tide-table.txt"), "3.1", "3.1  ")),
        IsEmpty());
    EXPECT_THAT(
        Judge({"2024061501", "HARBOR", "TIDE TABLE"}, Replace(Sample("tide-table.txt"), "3.1", "9.9")),
        ElementsAre("19 at 4:21-23 TIDE 4"));
}

TEST_F(LegacyMessages, GetTheNamesAndReasonsOfTheirTextsAsForms) {
    const std::string arrival = Sample("arrival.txt");
    const TreeHandle box = MessageTrips(kArrival).Read(Replace(arrival, "HAL1234561", "HAL1234562")).tree;
    EXPECT_THAT(JudgeTree(kArrival, box), ElementsAre("50 at 0:0-0 BOX 1"));

    const TreeHandle late = MessageTrips(kArrival).Read(arrival).tree;
    MtfNode* before = late.get();
    while (before->next->GetKind() != MtfNodeKind::Segment) before = before->next;
    MtfNode* const hold = std::exchange(before->next, before->next->next);
    while (before->next->GetKind() == MtfNodeKind::Segment) before = before->next;
    hold->next = std::exchange(before->next->next, hold);  // behind the crew
    EXPECT_THAT(JudgeTree(kArrival, late), ElementsAre("34 at 0:0-0 HOLD 0"));

    // Between the bounds, but with too many digits
    const MsgId weather{"2024061501", "COAST", "WEATHER"};
    const std::string waves = Replace(Sample("weather.txt"), "WAVES/1.5//", "WAVES/1.50//");
    EXPECT_THAT(Judge(weather, waves), ElementsAre("20 at 5:7-10 WAVES 1"));
    EXPECT_THAT(JudgeTree(weather, MessageTrips(weather).Read(waves).tree),
                ElementsAre("20 at 0:0-0 WAVES 1"));
}

TEST_F(LegacyMessages, AreReadByAllCallsWhenTheirLinesWereCutAndJoined) {
    const MsgId order{"2024061501", "HARBOR", "BERTH ORDER"};
    const std::string right = Sample("berth-order.txt");
    const std::string broken = "\n  MSGID/BERTH\n ORDER/HARBOR OFFICE/017/JUN// \r\r\n\n"
                               "SHIP/SEA CAT/\nOYAB2/HELSINGØR/FT\n:15//BERTH/N07/PORT/\n/\n"
                               "TI\nME/ARRIVAL/161430Z/JUN///\n" +
                               std::string(2, '\0');
    const auto identified = [](const std::string& text) {
        SchemaReference standard;
        int status = -1;
        const auto answer =
            IdentifyAndValidateMsg(AsRaw(text), 7 | kReportAllErrors, &standard, &status, false);
        return Errors(answer.get<1>());
    };
    const MessageTrips trips(order);
    const MessageReading reading = trips.Read(broken);
    EXPECT_EQ(trips.Write(reading.tree, 't', true), right);
    const TextHandle reformatted = ReformatMsg(&order, AsRaw(broken), 't').get<0>();
    EXPECT_EQ(std::string(reformatted->buffer, reformatted->length), right);

    // Each call tells its share of what is wrong with the lines.
    EXPECT_THAT(Judge(order, broken), ElementsAre("6 at 3:0-0 MSGID 0", "3 at 7:0-0 SHIP 0",
                                                  "8 at 8:0-0 BERTH 0", "3 at 10:0-0 TIME 0"));
    EXPECT_THAT(identified(broken), ElementsAre("6 at 3:0-0 MSGID 0"));
    EXPECT_THAT(Errors(reading.errors), IsEmpty());

    // A wrong value stands where the host has it.
    const std::string wrong = Replace(broken, "N07", "N\n99");
    EXPECT_THAT(Judge(order, wrong), testing::Contains("21 at 7:12-12 BERTH 1"));
    EXPECT_THAT(identified(wrong), testing::Contains("21 at 7:12-12 BERTH 1"));
}

TEST_F(LegacyMessages, AreFoundWhereverTheirFirstSetWasCut) {
    const MsgId order{"2024061501", "HARBOR", "BERTH ORDER"};
    const std::string right = Sample("berth-order.txt");
    const auto identified = [](const std::string& text) {
        const MessageIdListHandle found = IdentifyMsg(AsRaw(text), nullptr);
        return found ? found->id.mtfId : "";
    };
    const struct {
        const char *whole, *cut;
        bool isSame = true;  // else the value has lost its blank
    } cases[] = {
        {"BERTH ORDER", "BERTH \nORDER"},
        {"BERTH ORDER", "BERTH\nORDER", false},
        {"BERTH ORDER", "  \nBERTH ORDER"},
        {"JUN//\n", "JUN/  \n/  \n"},
        {"JUN//\n", "JUN/\n/"},
        {"JUN//\n", "JUN  \n// "},
        {"MSGID/", "  \n  MSGID\n/"},
    };
    for (const auto& c : cases) {
        const std::string text = Replace(right, c.whole, c.cut);
        EXPECT_EQ(identified(text), order.mtfId) << text;
        const MessageTrips trips(order);
        EXPECT_EQ(trips.Write(trips.Read(text).tree, 't', true) == right, c.isSame) << text;
        std::string before, message, after;
        ExtractBuffer(text.data(), &order, &before, &message, &after, static_cast<unsigned>(text.size()),
                      false);
        EXPECT_TRUE(message.ends_with("JUN//")) << message;
    }
    EXPECT_EQ(identified("MSGID/PILOT FORM\nSHIP/SEA CAT/142/12K//"), "PILOT FORM") << "without an end";
    // Where each line could begin the set anew, none is read again and again.
    std::string lines;
    for (int i = 0; i < 50'000; ++i) lines += "MSGID\n";
    EXPECT_EQ(identified(lines + "//"), "");
}

/// The sample, in which the messages of the harbor have markers of their own.
struct OwnMarkers : HostFolder {
    OwnMarkers() {
        Legacy::Mission::File file = SampleCatalogue();
        auto& harbor = *std::ranges::find(file.classes, "HARBOR", &Legacy::Mission::Class::name);
        harbor.fieldMarker = '|';
        harbor.endOfSetMarker = "<>";
        WriteMissionFile(file, folder_ / "mission");
        ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);
    }
};

TEST_F(OwnMarkers, TellMessagesOfOneNameApart) {
    // The set MORE belongs to the harbor.
    const std::string text =
        "MSGID/NOTICE/WEATHER STATION/JUN/4//\nAREA/AREA 3//\nMORE/BUOYS 1/2 AND 3/4//\nRMKS/NONE//";
    SchemaReference standard;
    int status = -1;
    const auto answer = IdentifyAndValidateMsg(AsRaw(text), 7, &standard, &status, false);
    ASSERT_TRUE(answer.get<0>());
    EXPECT_EQ(answer.get<0>()->className, "COAST");
    EXPECT_THAT(Errors(answer.get<1>()), IsEmpty());
}

TEST_F(LegacyMessages, OfOneNameAreThoseThatATextFitsBest) {
    const std::string right = Sample("notice.txt");
    const auto identified = [&](const std::string& text) {
        SchemaReference standard;
        const auto answer =
            IdentifyAndValidateMsg(AsRaw(text), 7 | kReportAllErrors, &standard, nullptr, false);
        return answer.get<0>()->className + ", " + testing::PrintToString(Errors(answer.get<1>()));
    };
    EXPECT_EQ(identified(Replace(right, "TOPIC/LOST", "TOPCI/LOST")), R"(HARBOR, { "28 at 4:0-0 TOPCI 0" })");
    EXPECT_EQ(identified(Replace(right, "PIER.//", "PIER.")), R"(HARBOR, { "5 at 5:0-0 RMKS 0" })");
}

TEST_F(LegacyMessages, ShowATypoInItsLineAndKeepAllOtherSets) {
    constexpr int kTooManyFields = 11;  // leaves no tree
    int doubled = 0, forgotten = 0, exchanged = 0;
    for (const fs::directory_entry& entry : fs::directory_iterator(kMessages)) {
        if (entry.path().extension() != ".txt") continue;
        const std::string text = ReadFileContents(entry.path());
        SchemaReference standard;
        const MsgId message = *IdentifyAndValidateMsg(AsRaw(text), 7, &standard, nullptr, false).get<0>();
        const OperatorView right(text, message, true);
        const TypedMessage typed(text);
        for (const Typo& typo : typed.MarksAndValues()) {
            const OperatorView view(typo.text, message, true);
            EXPECT_TRUE(view.NamesLine(typo.line)) << typo.line << " in\n" << typo.text;
            EXPECT_TRUE(view.HasFinding(kTooManyFields) || view.HasSetsOf(right, typo.set))
                << typo.line << " in\n"
                << typo.text;
        }
        doubled += CountFindings(typed.Doubled(), message);
        forgotten += CountFindings(typed.Forgotten(), message);
        exchanged += CountFindings(typed.Exchanged(), message);
    }
    // One for each set that does not fit any more.
    EXPECT_LE(doubled, 31);
    EXPECT_LE(forgotten, 21);
    EXPECT_LE(exchanged, 24);
}

TEST_F(LegacyMessages, AreCutOutOfAMail) {
    const std::string text = Sample("arrival.txt");
    const std::string mail = "Subject: SHIP AND CARGO\n\nDear harbor,\n" + text + "\n\nRegards\n";
    std::string before, message, after;
    ExtractBuffer(mail.data(), &kArrival, &before, &message, &after, static_cast<unsigned>(mail.size()),
                  false);
    EXPECT_EQ(message, text);
    EXPECT_EQ(before + message + after + "\n", mail);

    const std::string lines = "Dear harbor,\r\nMSGID/ARRIVAL/SEA CAT//\r\nHOLD/1//\r\nRegards";
    ExtractBuffer(lines.data(), &kArrival, &before, &message, &after, static_cast<unsigned>(lines.size()),
                  false);
    EXPECT_EQ(message, "MSGID/ARRIVAL/SEA CAT//\r\nHOLD/1//");
    EXPECT_EQ(after, "\r\nRegards");

    // Sets in front of the words before a message that is named are none of its own.
    const std::string answer = "RMKS/AS AGREED//\n\nDear harbor,\n" + text;
    ExtractBuffer(answer.data(), &kArrival, &before, &message, &after, static_cast<unsigned>(answer.size()),
                  false);
    EXPECT_EQ(message, text);

    // A table whose name has blanks behind it, and a set behind the end of another.
    const std::string table = "MSGID/TIDE TABLE/X//  \r\r\nTIDE  \r\r\n\r\r\n/DAY\r\r\n/01// MORE/A//";
    ExtractBuffer(table.data(), nullptr, &before, &message, &after, static_cast<unsigned>(table.size()),
                  false);
    EXPECT_EQ(message, table);
}

TEST_F(LegacyMessages, AreCutOutAsXmlWhereOtherDocumentsStandBeforeThem) {
    ImportSampleStandard();
    const std::string page = "UNCLAS//N04400//\n<?xml version=\"1.0\"?>\n"
                             "<html xmlns=\"http://www.w3.org/1999/xhtml\"><p>Hello</p></html>\n";
    for (const std::string file : {"catalogue/messages/arrival.xml", "standard/messages/hut-report.xml"}) {
        std::string document = ReadFileContents(DUNEX_SOURCE_DIR "/examples/" + file);
        document.resize(document.rfind('>') + 1);
        const std::string mail = page + document + "\nRegards";
        std::string before, message, after;
        const MsgId id = IdentifyMsg(AsRaw(document), nullptr)->id;
        for (const MsgId* const named : {&id, static_cast<const MsgId*>(nullptr)}) {
            ExtractBuffer(mail.data(), named, &before, &message, &after, static_cast<unsigned>(mail.size()),
                          false);
            EXPECT_EQ(before, page);
            EXPECT_EQ(message, document);
        }
        ExtractBuffer(page.data(), &kArrival, &before, &message, &after, static_cast<unsigned>(page.size()),
                      false);
        EXPECT_EQ(message, document) << "a page is no message";
    }
}

TEST_F(HostFolder, ReadsMessagesWhoseSetsEndWithTheirLines) {
    Legacy::Mission::File file = SampleCatalogue();
    std::ranges::find(file.classes, "HARBOR", &Legacy::Mission::Class::name)->endOfSetMarker.clear();
    WriteMissionFile(file, folder_ / "mission");
    ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);

    const std::string mail = "Dear harbor,\nMSGID/ARRIVAL/SEA CAT\nHOLD/1\n/COAL\nRegards";
    std::string before, message, after;
    ExtractBuffer(mail.data(), &kArrival, &before, &message, &after, static_cast<unsigned>(mail.size()),
                  false);
    EXPECT_EQ(message, "MSGID/ARRIVAL/SEA CAT\nHOLD/1\n/COAL");
    EXPECT_EQ(after, "\nRegards");

    const std::string unknown = "MSGID/OTHER/HQ\nSHIP/ALPHA/ARRIVAL";
    EXPECT_FALSE(IdentifyMsg(AsRaw(unknown), nullptr)) << "the name of a ship is none of a message";

    const MsgId order{"2024061501", "HARBOR", "BERTH ORDER"};
    const std::string right = "MSGID/BERTH ORDER/HARBOR OFFICE/017/JUN\nSHIP/SEA CAT/OYAB2\nBERTH/N07/PORT\n"
                              "TIME/ARRIVAL/161430Z/JUN";
    for (const auto& [whole, cut] :
         {std::pair("OFFICE", "OF\nFICE"), std::pair("/JUN\nSHIP", "\n/JUN\nSHIP")}) {
        const std::string text = Replace(right, whole, cut);
        const TextHandle written = ReformatMsg(&order, AsRaw(text), 't').get<0>();
        ASSERT_TRUE(written);
        EXPECT_EQ(std::string(written->buffer, written->length), right);
    }
}

TEST_F(HostFolder, CutsOutMessagesWithTheMarkersOfTheirClass) {
    Legacy::Mission::File file = SampleCatalogue();
    // RMKS belongs to both classes.
    std::ranges::find(file.classes, "COAST", &Legacy::Mission::Class::name)->endOfSetMarker.clear();
    std::ranges::find(file.classes, "HARBOR", &Legacy::Mission::Class::name)->setContinuation = "+";
    WriteMissionFile(file, folder_ / "mission");
    ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);

    for (const std::string text :
         {"MSGID/TIDE TABLE/X//\nRMKS/HIGH\nWATER TODAY//", "MSGID/TIDE TABLE/X//\nTIDE\n+/DAY\n+/01//"}) {
        const std::string mail = "Dear harbor,\n" + text + "\n\nAREA\nRegards";  // a set without end in COAST
        std::string before, message, after;
        ExtractBuffer(mail.data(), nullptr, &before, &message, &after, static_cast<unsigned>(mail.size()),
                      false);
        EXPECT_EQ(message, text);
    }
}

TEST_F(HostFolder, KnowsMessagesByTheirXmlWhateverTheyAreCalled) {
    Legacy::Mission::File file = SampleCatalogue();
    std::ranges::find(file.messages, "ARRIVAL", &Legacy::Mission::Message::id)->name = "\xC3\x85\xC3\x84";
    WriteMissionFile(file, folder_ / "mission");
    ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);

    const MessageTrips trips(kArrival);
    const std::string xml = trips.Write(trips.Read(Sample("arrival.txt")).tree, 'x');
    SchemaReference standard;
    const auto found = IdentifyMsg(AsRaw(Replace(xml, "mtfid=\"ARRIVAL\"", "")), &standard);
    ASSERT_TRUE(found) << xml.substr(0, 100);
    EXPECT_EQ(found->id.mtfId, "ARRIVAL");
}

TEST_F(LegacyMessages, NeverLookRightWhenNobodyKnowsThem) {
    RAW_T unused{};
    const std::string text = Sample("arrival.txt");
    const TreeHandle tree = MessageTrips(kArrival).Read(text).tree;
    for (const MsgId& unknown :
         {MsgId{"1234567890", "HARBOR", "ARRIVAL"}, MsgId{"2024061501", "HARBOR", "DEPARTURE"}}) {
        EXPECT_THROW(ValidateBuffer(&unknown, 7, 0, 0, AsRaw(text), false, unused), Exception);
        EXPECT_THROW(ValidateMsg(&unknown, 7, 0, 0, 0, tree.get(), false, nullptr), Exception);
        EXPECT_THROW(FormatMsg(&unknown, tree.get(), 0, true, 't', nullptr), Exception);
        EXPECT_THROW(MsgGhost(unknown, tree.get()), Exception);
    }
    EXPECT_THROW(ValidateBuffer(&kArrival, 7, 0, 0, AsRaw(" \n"), false, unused), Exception);
    constexpr int kNoSegment = 3;
    EXPECT_THROW(ValidateMsg(&kArrival, 7, kNoSegment, 0, 0, tree.get(), false, nullptr), Exception);
}

TEST_F(LegacyMessages, LeaveTheTreeOfAHostAlone) {
    const TreeHandle tree = MessageTrips(kArrival).Read(Sample("arrival-short.txt")).tree;
    const auto bytes = [&] {
        CS_BUFFER_T buffer{};
        EXPECT_EQ(__E_parse_node_t(&buffer, tree.get()), 0);
        const std::string result(reinterpret_cast<char*>(buffer.data), buffer.position);
        std::free(buffer.data);
        return result;
    };
    const std::string before = bytes();
    for (const char form : {'t', 'x', 'p'}) {
        for (int options = 0; options < 16; ++options)
            FormatMsg(&kArrival, tree.get(), options, true, form, nullptr);
    }
    for (int options = 0; options < 64; ++options)
        ValidateMsg(&kArrival, options, 0, 0, 0, tree.get(), false, nullptr);
    MsgGhost(kArrival, tree.get());
    EXPECT_EQ(bytes(), before);
}

TEST_F(LegacyMessages, AreWrittenWithoutWhatANewEditionHasTakenAway) {
    const MsgId id{"2024061501", "HARBOR", "BERTH ORDER"};
    const MessageTrips trips(id);
    const std::string text = Sample("berth-order.txt");
    const TreeHandle draft = trips.Read(text).tree;
    Legacy::Mission::File file = SampleCatalogue();
    auto& rows = std::ranges::find(file.messages, id.mtfId, &Legacy::Mission::Message::id)->rows;
    std::erase_if(rows, [](const auto& row) { return row.id == "TIME"; });
    WriteMissionFile(file, folder_ / "mission");
    ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);

    const TreeHandle rest = trips.Read(text.substr(0, text.find("TIME"))).tree;
    for (const int options : {0, static_cast<int>(kWriteGhosts)}) {
        const auto write = [&](const TreeHandle& tree) {
            const TextHandle xml = FormatMsg(&id, tree.get(), options, true, 'x', nullptr).get<0>();
            return std::string(xml->buffer, xml->length);
        };
        EXPECT_EQ(write(draft), write(rest));
    }
}

TEST_F(LegacyMessages, SayWhatSingleValuesAreWorth) {
    const FieldId time{"2024061501", "HARBOR", "", "5001/001"};
    const FieldId weight{"2024061501", "HARBOR", "", "5004/001"};
    const auto parts = [&](const char* value, const FieldId& field) {
        std::vector<std::string> texts;
        const SplitFieldHandle split = SplitField(&field, value);
        for (const auto* part = split->parts; part; part = part->next) texts.push_back(part->text);
        return texts;
    };
    EXPECT_THAT(parts("161430Z", time), ElementsAre("16", "14", "30", "Z"));
    EXPECT_THAT(parts("169930Z", time), ElementsAre("16", "99", "30", "Z"));
    EXPECT_THAT(parts("161430ZX", time), ElementsAre("16", "14", "30", "Z", "X"));
    EXPECT_THAT(parts("12345", weight), ElementsAre("123", "45"));  // no part is longer than its component
    EXPECT_THAT(parts("K11", weight), ElementsAre("K", "11"));

    const FieldId hour{"2024061501", "HARBOR", "", "0013/001"};
    EXPECT_FALSE(ValidateElmField(&kArrival, &hour, 5, 2, "14", 'M'));
    EXPECT_THAT(Errors(ValidateElmField(&kArrival, &hour, 5, 2, "99", 'M')),
                ElementsAre("61 at 0:0-0 TIME 0"));
    const ErrorListHandle tooShort = ValidateElmField(&kArrival, &hour, 5, 2, "9", 'M');
    ASSERT_TRUE(tooShort);
    EXPECT_EQ(tooShort->code, 64);
    EXPECT_STREQ(tooShort->upper_bound, "23");
    EXPECT_THAT(Errors(ValidateElmField(&kArrival, &hour, 5, 2, "", 'M')), ElementsAre("12 at 0:0-0 TIME 0"));

    const TreeHandle ship = MessageTrips(kArrival).Read(Sample("arrival-short.txt")).tree;
    MtfNode* const callSign = ship->next->next->GetFirstChild()->next;
    callSign->SetValue("");
    EXPECT_THAT(Errors(ValidateField(&kArrival, callSign, true)), ElementsAre("12 at 0:0-0 SHIP 2"));

    // A component counts with the rest of its value.
    TreeHandle event;
    event.slot() = CreateSetNode(5);
    MtfNode* const composite = event->AddChild(CreateCompositeFieldNode(5, 2));
    const char* const components[] = {"16", "14", "30", "Z"};
    for (int i = 0; i < 4; ++i)
        composite->AddChild(CreateComponentNode(5, 2, i + 1))->SetValue(components[i]);
    MtfNode* const eventHour = composite->GetFirstChild()->next;
    EXPECT_FALSE(ValidateField(&kArrival, eventHour, true));
    eventHour->SetValue("99");
    EXPECT_THAT(Errors(ValidateField(&kArrival, eventHour, true)), ElementsAre("21 at 0:0-0 TIME 1"));

    TreeHandle unknown;
    unknown.slot() = CreateSetNodeWithText(995, true, "LOST");
    unknown->AddChild(CreateElementalFieldNode(995, 1))->SetValue("any text");
    EXPECT_FALSE(ValidateField(&kArrival, unknown->GetFirstChild(), true));
}

}  // namespace
