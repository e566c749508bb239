/*
 * Runs whole message texts through a back end that holds the sample standard and compares the
 * status, the chosen message, the error codes and whether a tree comes back. The first test adds a
 * second standard and lets the back end choose between the two. The fixture after it names the
 * message itself, or passes null so that the text must identify itself. Errors arrive as linked
 * lists, which are flattened into one string for the comparison.
 */
#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "api/plain/status.h"
#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

// Each code is followed by a blank, so two errors read "38 62 " and a null list reads "". The
// order of the errors counts in the comparison.
std::string CodesOf(const BackEnd::Errors& errors) {
    std::string codes;
    for (const auto* error = errors.get(); error; error = error->next)
        codes += std::to_string(error->code) + " ";
    return codes;
}

const std::string kHead = "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/EAGLE HUT/B 9/-//\n";
const std::string kNews = "GENTEXT/NEWS/COME IN SPRING//\n";

TEST(Messages, AreThoseOfTheStandardThatFitsBest) {
    AcceptedStandard standard;
    StandardCopy inns;  // the same messages, with another word for the sun and for a closed house
    // Each of the four files gets the other namespace, since the ids of the two standards differ
    // only in it, as the expected zoroId below shows.
    for (const char* const file : {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"}) {
        inns.Replace(file, "urn:huts:", "urn:inns:");
    }
    // The word occurs both in quotes and as the text of an element, so both forms are replaced,
    // here and for the set identifier below.
    inns.Replace("fields.xsd", "\"CLEAR\"", "\"SUNNY\"");
    inns.Replace("fields.xsd", ">CLEAR<", ">SUNNY<");
    inns.Replace("sets.xsd", "fixed=\"CLOSED\"", "fixed=\"SHUT\"");
    inns.Replace("sets.xsd", "Identifier>CLOSED<", "Identifier>SHUT<");
    ASSERT_EQ(ImportFile(standard.BackEnd(), inns.File(), true), 0);

    const std::string open = "BEDS/5//\nPARTY/TOM/1/14SEP/-//";  // the same in both
    // RAIN is legal in both standards, so CLOSED decides for huts, and the blanks after its end
    // mark cost only the warning 6. The time 0799 is wrong in both, but SUNNY is a second error in
    // huts, so inns wins with one. HAIL is wrong in both, and huts wins the tie.
    const struct {
        std::string weather, closure;
        int status;
        const char *chosen, *codes;
    } cases[] = {
        {"0730/-1/CLEAR/0.1", "CLOSED/SEASON/-//", 0, "huts", ""},  // no tree in the other standard
        {"0730/-1/SUNNY/0.1", "SHUT/SEASON/-//", 0, "inns", ""},
        {"0730/-1/RAIN/0.1", "CLOSED/SEASON/-//  ", Status::kOnlyWarnings, "huts", "6 "},
        {"0799/-1/SUNNY/0.1", open, Status::kInvalid, "inns", "38 "},       // two errors against one
        {"0730/-1/HAIL/0.1", open, Status::kInvalid, "huts", "62 "},        // one against one
        {"0730/-1/HAIL/0.1", "ASLEEP/5//", Status::kNoTree, "inns", "4 "},  // no tree in either
    };
    for (const auto& each : cases) {
        const std::string text = kHead + "WEATHER/" + each.weather + "//\n" + each.closure + "\n" + kNews;
        const MessageAnswer answer = standard.BackEnd().IdentifyAndValidateMsg(text, kReportAllErrors, false);
        EXPECT_EQ(answer.status, each.status) << text;
        EXPECT_EQ(answer.id->zoroId, "urn:" + std::string(each.chosen) + ":mtf:RARUVUZO:1.0") << text;
        EXPECT_EQ(CodesOf(answer.errors), each.codes) << text;
        // A tree is expected for invalid messages too; only a text that fits neither standard goes
        // without one.
        EXPECT_EQ(bool(answer.tree), each.status != Status::kNoTree) << text;
    }
}

class KnownMessage : public testing::Test {
protected:
    Zireru4BackEnd& BackEnd() { return standard_.BackEnd(); }

    MessageAnswer Parse(const MsgId& id, const std::string& text) {
        return BackEnd().ParseMsg(&id, text, 0, 0, 0, false);
    }

    Answer<BackEnd::Errors> ValidateBuffer(const MsgId* id, const std::string& text, int options) {
        return BackEnd().ValidateBuffer(id, text, options, 0, 0, false);
    }

    AcceptedStandard standard_;
    const MsgId report_ = AcceptedStandard::Message("HUT REPORT");
    // The standard has no such message, though the id is built in the same way as the known one.
    const MsgId unknown_ = AcceptedStandard::Message("LOVE LETTER");
};

TEST_F(KnownMessage, IsReadWithTheErrorsOfItsText) {
    // The text stops inside the set WALKERS; the case that uses it adds the header, the rows and
    // the end mark.
    const std::string party = "WEATHER/0730/-1/CLEAR/0.1//\nPARTY/IDA BERG/2/14SEP/-//\nWALKERS\n";
    const struct {
        std::string text;
        int status;
        const char* codes;
    } cases[] = {
        {party + "/WHO/AGE/MEAL\n/IDA/41/ANY\n/JON/40/ANY//\n", 0, ""},  // a wrong header is no error here
        {"WEATHER/0730/-1/HAIL/0.1//\n", 0, ""},                         // nor is a wrong value
        {"WEATHER/0730/-1/HAIL/0.1//  \n\nAMPN/A//", 0, ""},             // nor are blanks
        {"WEATHER/0730/-1/HAIL/0.1//  X\n", Status::kNotRead, "3 "},
    };
    for (const auto& each : cases) {
        const MessageAnswer answer = Parse(report_, kHead + each.text);
        EXPECT_EQ(answer.status, each.status) << each.text;
        EXPECT_EQ(CodesOf(answer.errors), each.codes) << each.text;
        // Even a text with error 3 leaves a tree, so kNotRead alone does not mean that there is
        // none.
        EXPECT_TRUE(answer.tree) << each.text;
        EXPECT_EQ(answer.form, 't');
    }

    // An unknown message gives the same status as a text with error 3, but no tree, no errors and
    // form 0.
    const MessageAnswer unknown = Parse(unknown_, kHead);
    EXPECT_EQ(unknown.status, Status::kNotRead);
    EXPECT_FALSE(unknown.tree || unknown.errors);
    EXPECT_EQ(unknown.form, 0);
}

TEST_F(KnownMessage, IsCheckedAsTextAndAsTree) {
    // The weather has two errors, 38 for the time and 62 for HAIL. Without kReportAllErrors only
    // the first is listed.
    const std::string text = kHead + "WEATHER/0799/-1/HAIL/0.1//\nCLOSED/-/-//\n" + kNews;
    const struct {
        int flags;
        const char* codes;
    } cases[] = {
        {0, "38 "},
        {kReportAllErrors, "38 62 "},
        {kReportAllErrors | kCheckRequiredFields, "38 62 "},
    };
    // With a known message the status stays 0 although errors are found; they are in the list
    // alone. A text knows its line, a tree does not and gives 0.
    for (const auto& each : cases) {
        const auto asText = ValidateBuffer(&report_, text, each.flags);
        EXPECT_EQ(asText.status, 0);
        EXPECT_EQ(CodesOf(asText.result), each.codes);
        EXPECT_EQ(asText.result->line, 3);

        // The answer of Parse is a temporary that lives until this statement ends, so the tree is
        // there for the whole call.
        const auto asTree = BackEnd().ValidateMsg(&report_, Parse(report_, text).tree.get(), each.flags, 0, 0,
                                                  0, false, false);
        EXPECT_EQ(asTree.status, 0);
        EXPECT_EQ(CodesOf(asTree.result), each.codes);
        EXPECT_EQ(asTree.result->line, 0);
    }
}

TEST_F(KnownMessage, HasAStatusOfItsOwnForEachQuestionThatFails) {
    // An empty text is kNothingRead when the message is given, but kNotIdentified when the text
    // has to name it.
    const struct {
        const MsgId* id;
        std::string text;
        int status;
        const char* codes;
    } cases[] = {
        {&unknown_, kHead, Status::kNoDefinition, ""}, {&report_, "", Status::kNothingRead, ""},
        {&report_, "HUT/EAGLE HUT", 0, "5 "},          {nullptr, "", Status::kNotIdentified, ""},
        {nullptr, kHead, Status::kInvalid, "30 "},  // the weather is missing
    };
    for (const auto& each : cases) {
        const auto answer = ValidateBuffer(each.id, each.text, 0);
        EXPECT_EQ(answer.status, each.status) << each.text;
        EXPECT_EQ(CodesOf(answer.result), each.codes) << each.text;
    }

    EXPECT_EQ(BackEnd().ValidateMsg(&unknown_, nullptr, 0, 0, 0, 0, false, false).status,
              Status::kNoDefinition);
    EXPECT_EQ(BackEnd().IdentifyMsg("").status, Status::kNotIdentified);
    const MessageAnswer nothing = BackEnd().IdentifyAndValidateMsg("", 0, false);
    EXPECT_EQ(nothing.status, Status::kNotIdentified);
    // The id is there even when nothing is identified, with its three names empty.
    ASSERT_TRUE(nothing.id);
    EXPECT_EQ(nothing.id->zoroId + nothing.id->className + nothing.id->mtfId, "");
    EXPECT_FALSE(nothing.tree || nothing.errors);
}

}  // namespace
}  // namespace Dunex::Engine
