#include "end_to_end/host_folder.h"

#include <sstream>
#include <tuple>

#include <boost/filesystem/directory.hpp>
#include <gmock/gmock.h>

#include "end_to_end/message_trips.h"
#include "end_to_end/typos.h"
#include "runtime/files.h"

// The messages of the sample standard, as a host sees them.

namespace {

namespace fs = boost::filesystem;
using namespace Dunex::Engine;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

const fs::path kStandard = DUNEX_SOURCE_DIR "/examples/standard";

struct Verdict {
    int status = 0;
    std::vector<std::string> errors;  ///< code, set, field and broken rule
};

Verdict Judge(std::string text) {
    Verdict verdict;
    SchemaReference standard;
    const auto answer =
        IdentifyAndValidateMsg(AsRaw(text), kReportAllErrors, &standard, &verdict.status, false);
    for (const auto* error = answer.get<1>().get(); error; error = error->next) {
        std::ostringstream line;
        line << error->code << ' ' << error->set_name << ' ' << error->field_number;
        if (error->condition) line << ' ' << error->condition;
        verdict.errors.push_back(line.str());
    }
    return verdict;
}

class SampleMessages : public HostFolder {
protected:
    SampleMessages() { ImportSampleStandard(); }
};

TEST_F(SampleMessages, AreKnownRightAndComeBackFromXml) {
    int count = 0;
    for (const fs::directory_entry& entry : fs::directory_iterator(kStandard / "messages")) {
        if (entry.path().extension() != ".txt") continue;
        SCOPED_TRACE(entry.path().filename());
        ++count;
        std::string text = ReadFileContents(entry.path());
        const std::string xml = ReadFileContents(fs::path(entry.path()).replace_extension(".xml"));
        const std::string saved = "\xEF\xBB\xBF" + text;  // by an editor
        const std::string zeros(2, '\0');                 // behind the message in its buffer
        for (std::string each : {text, saved + zeros, xml, xml + zeros}) {
            SchemaReference standard;
            const MessageIdListHandle candidates = IdentifyMsg(AsRaw(each), &standard);
            ASSERT_TRUE(candidates);
            EXPECT_FALSE(candidates->next);
            EXPECT_EQ(candidates->id.mtfId, text.substr(6, text.find('/', 6) - 6));
            const Verdict verdict = Judge(each);
            EXPECT_EQ(verdict.status, 0);
            EXPECT_THAT(verdict.errors, ElementsAre());
        }

        SchemaReference standard;
        const MessageTrips trips(IdentifyMsg(AsRaw(text), &standard)->id);
        const std::string written = trips.Write(trips.Read(text).tree, 'x');
        std::string back = trips.Write(trips.Read(written).tree, 't') + "\n";
        const auto withoutLineEnds = [](std::string lines) {  // a set may go on in a second line
            std::erase(lines, '\n');
            return lines;
        };
        EXPECT_EQ(withoutLineEnds(back), withoutLineEnds(text));
    }
    EXPECT_EQ(count, 4);
}

const std::string kFrost = "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/EAGLE HUT/B 9/-//\n"
                           "WEATHER/0730/-11/SNOW/-//\nCLOSED/SEASON/15JUN//\n";

/// Each as code@line:column.
std::string PlacesOf(const ErrorListHandle& errors) {
    std::ostringstream text;
    for (const auto* error = errors.get(); error; error = error->next)
        text << ' ' << error->code << '@' << error->line << ':' << error->column;
    return text.str();
}

TEST_F(SampleMessages, AreReadByAllCallsWhenTheirLinesWereCutAndJoined) {
    const std::string right = ReadFileContents(kStandard / "messages/bed-request.txt");
    const std::string broken = "\nMSGID/BED REQ\nUEST/RARUVUZO/1.0// \n"
                               "HUT/LARCH HUT/C 12/\nR07//PARTY/IDA BERG/3/16SEP/\n17SEP/\n/\n\0";
    const MsgId message{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "BED REQUEST"};
    const auto identified = [&](const std::string& text) {
        return IdentifyAndValidateMsg(AsRaw(text), kReportAllErrors, nullptr, nullptr, false);
    };
    const auto validated = [&](const std::string& text) {
        RAW_T unused{};
        return PlacesOf(ValidateBuffer(&message, kReportAllErrors, 0, 0, AsRaw(text), false, unused));
    };
    const MessageTrips trips(message);
    const MessageReading reading = trips.Read(broken);
    EXPECT_EQ(trips.Write(reading.tree, 't') + "\n", right);
    EXPECT_EQ(trips.Write(identified(broken).get<2>(), 't') + "\n", right);
    const auto asXml = [&](const std::string& text) {
        const TextHandle xml = ReformatMsg(&message, AsRaw(text), 'x').get<0>();
        return std::string(xml->buffer, xml->length);
    };
    EXPECT_EQ(asXml(broken), asXml(right));

    // Each call tells its share of what is wrong with the lines.
    EXPECT_EQ(validated(broken), " 8@3:0 6@3:20 8@5:0 3@5:6 8@6:0 8@7:0");
    EXPECT_EQ(PlacesOf(identified(broken).get<1>()), " 6@3:20");
    EXPECT_EQ(PlacesOf(reading.errors), "");

    // A wrong value stands where the host has it.
    const std::string wrong = "\nMSGID/BED REQUEST/RARUVUZO/1.0//\nHUT/LARCH\n HUT/C 12/R07//\n"
                              "PARTY/IDA BERG/\n3/16SEP/17OPT//\n";
    EXPECT_EQ(validated(wrong), " 8@4:0 8@6:0 38@6:9");
    EXPECT_EQ(PlacesOf(identified(wrong).get<1>()), " 38@6:9");
}

TEST_F(SampleMessages, SayInEnglishWhichRulesAreBroken) {
    EXPECT_THAT(
        Judge(kFrost).errors,
        ElementsAre("35 WEATHER 4 field 4 in corresponding [A] section 3 (Weather) is required if field 2 in "
                    "corresponding [A] section 3 (Weather) is less than 0.",
                    "35  0 section 13 (Gentext) is required if section 7 (Closed) occurs or field 2 in "
                    "section 8 (Trail) in some occurrence of section group 8 (Trail) equals /CLOSED/."));

    SetErrorString(21602, " when ");
    SetErrorString(21605, " must be there");
    EXPECT_THAT(Judge(kFrost).errors, Each(HasSubstr(") must be there when ")));
}

TEST_F(SampleMessages, HaveTheirErrorsPutIntoSentences) {
    const auto describe = [](std::string text) {
        std::vector<std::string> sentences;
        SchemaReference standard;
        const auto answer = IdentifyAndValidateMsg(AsRaw(text), kReportAllErrors, &standard, nullptr, false);
        const MessageDefinitionHandle definition = GetMsgDef(*answer.get<0>());
        for (MSG_ERRORCODE_LIST_T* error = answer.get<1>().get(); error; error = error->next)
            sentences.push_back(
                GenerateErrorDesc({answer.get<0>()->zoroId}, error, definition.get(), 0, 0, 1, 0, nullptr));
        return sentences;
    };
    const std::string wrong = "MSGID/HUT REPORT/RARUVUZO/1.0//\nWEATHER/0730/-11/HAIL/-//\n";
    EXPECT_THAT(describe(wrong),
                ElementsAre("A required Hut section in the form is not filled in",
                            "The value of field 3 in Weather must match a value in the list",
                            "A required Closed section or sibling alternative is not filled in"));
    EXPECT_THAT(describe(kFrost)[0], HasSubstr("A condition is violated in the Weather section: field 4 in"));
    SetErrorString(29, "%2$s, please!");
    EXPECT_EQ(describe(wrong)[0], "Hut, please!");
}

TEST_F(SampleMessages, GiveAReasonOnlyWhereItIsTrue) {
    const std::string right = ReadFileContents(kStandard / "messages/hut-report.txt");
    for (const auto& [value, typed, error] : {
             std::tuple("/-4/", "/+4/", "38 WEATHER 2"),  // it lies between the bounds,
             {"/7.5//", "/7.50//", "38 TRAIL 3"},         // and so does this one,
             {"/7.5//", "/50.0//", "61 TRAIL 3"},         // but not this one
             {"/7.5//", "/7.505//", "63 TRAIL 3"},        // the length comes first
             {"/R07//", "/07//", "38 HUT 3"},             // a channel or a telephone number?
             {"/R07//", "/r07//", "65 HUT 3"},            // what helps is no question
             {"/KM:2.5//", "/KM:50.0//", "61 DAMAGE 2"},  // the descriptor says what is meant
             {"/SHEPHERDS CROSS//", "/KM 2.5//", "38 DAMAGE 2"},
         }) {
        std::string text = right;
        text.replace(text.find(value), std::string_view(value).size(), typed);
        EXPECT_THAT(Judge(text).errors, ElementsAre(error)) << typed;
    }
}

TEST_F(SampleMessages, GetTheSameVerdictAsTextAndAsXml) {
    const std::string wrong =
        "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/EAGLE HUT/Z 9/-//\nWEATHER/0799/-11/HAIL/-//\n"
        "BEDS/500//\nPARTY/TOM HILL/99/14SEP/-//\n";
    const MessageTrips trips({"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"});
    for (const std::string& text : {kFrost, wrong}) {
        const Verdict asText = Judge(text);
        const Verdict asXml = Judge(trips.Write(trips.Read(text).tree, 'x'));
        EXPECT_FALSE(asText.errors.empty());
        EXPECT_EQ(asText.errors, asXml.errors);
        EXPECT_EQ(asText.status, asXml.status);
    }
}

TEST_F(SampleMessages, ShowATypoInItsLineAndKeepAllOtherSets) {
    constexpr int kUnknownSet = 4;  // leaves no tree, unless the host wants to keep it
    int doubled = 0, forgotten = 0, exchanged = 0, moved = 0;
    for (const char* const name : {"hut-report", "hut-report-closed", "bed-request", "supply-order"}) {
        const std::string text =
            ReadFileContents(kStandard / "messages" / boost::filesystem::path(name).concat(".txt"));
        SchemaReference standard;
        const MsgId message = IdentifyMsg(AsRaw(text), &standard)->id;
        const OperatorView right(text, message);
        const TypedMessage typed(text);
        for (const Typo& typo : typed.MarksAndValues()) {
            const OperatorView view(typo.text, message);
            EXPECT_TRUE(view.NamesLine(typo.line)) << typo.line << " in\n" << typo.text;
            const bool hasSets = view.HasFinding(kUnknownSet)
                                     ? OperatorView(typo.text, message, true).HasSetsOf(right, typo.set)
                                     : view.HasSetsOf(right, typo.set);
            EXPECT_TRUE(hasSets) << typo.line << " in\n" << typo.text;
        }
        doubled += CountFindings(typed.Doubled(), message);
        forgotten += CountFindings(typed.Forgotten(), message);
        exchanged += CountFindings(typed.Exchanged(), message);
        moved +=
            CountFindings(typed.MovedToTheFront(), message) + CountFindings(typed.MovedToTheEnd(), message);
    }
    // One or two for each set that does not fit any more.
    EXPECT_LE(doubled, 33);
    EXPECT_LE(forgotten, 18);
    EXPECT_LE(exchanged, 37);
    EXPECT_LE(moved, 98);
}

}  // namespace
