/*
 * Checks what Dispatcher::ExtractBuffer does before and after it asks a back-end for the parts of
 * a text. The fake back-ends record each question and answer with the text itself or with prepared
 * parts. The fixture's Extract sends a text through the dispatcher and keeps the three parts for
 * comparison. The tests cover cleaning the text, moving the line feed, refusing input, and finding
 * the message when the caller names none.
 */
#include <string>
#include <vector>

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

#include "api/dispatch/fake_back_end.h"

namespace Dunex::Engine {
namespace {

using Text = std::optional<std::string>;

/// Gives the text back as one message, or the three parts that the test wants. Its catalogue has the messages
/// ABC and DEF.
class ExtractingBackEnd final : public BackEnd {
public:
    int status = 0;
    std::vector<Text> parts;
    std::vector<std::string> asked;  // the text and the message

    Answer<MessageParts> ExtractBuffer(std::string_view text, const MsgId* message, bool) override {
        // The message is dereferenced even when a test passes nullptr to the dispatcher, which has
        // to supply one of its own. Its mtfId is empty if the text names no known message.
        asked.push_back(std::string(text) + " as " + message->mtfId);
        if (parts.empty()) return {status, {{}, std::string(text), {}}};
        return {status, {parts[0], parts[1], parts[2]}};
    }
    Answer<CatalogueList> GetAllZoroList() override {
        const auto catalogue = boost::make_shared<MtfMfmLmcList>();
        catalogue->zoroId = "1";
        return {0, {catalogue}};
    }
    Answer<Owned<MTF_MESSAGE_LIST_T>> GetMtfList(const std::string&) override {
        ListBuilder<MTF_MESSAGE_LIST_T> messages;
        for (const char* id : {"ABC", "DEF"}) CopyText(messages.Append().mtf_id, id);
        return {0, Owned<MTF_MESSAGE_LIST_T>(messages.Take())};
    }
};

class ExtractBuffer : public testing::Test {
protected:
    int Extract(const std::string& text, const MsgId* id, bool binary = false) {
        const Answer<MessageParts> answer = dispatcher.ExtractBuffer(text, id, binary);
        std::tie(before, content, after) =
            std::tie(answer.result.before, answer.result.content, answer.result.after);
        return answer.status;
    }

    std::shared_ptr<ExtractingBackEnd> legacy = std::make_shared<ExtractingBackEnd>();
    std::shared_ptr<ExtractingBackEnd> standards = std::make_shared<ExtractingBackEnd>();
    Dispatcher dispatcher{{legacy, standards}};
    const MsgId message{"1", "", "ABC"};
    Text before, content, after;
};

TEST_F(ExtractBuffer, RemovesSectionLines) {
    // Both "2 OF 3" and "3 O F 3" count as section lines and go together with their line ends,
    // even \r\r\n. A line with something before the words, or without numbers after them, stays.
    Extract("A\nS E C T I O N 2 OF 3\r\r\nB\nS E C T I O N 3 O F 3\nC S E C T I O N 2 OF 3\nS E C T I O N X",
            &message);
    EXPECT_EQ(content, "A\nB\nC S E C T I O N 2 OF 3\nS E C T I O N X");
}

TEST_F(ExtractBuffer, MovesTheLastLineFeedBehindTheMessage) {
    const std::string text = "text";
    // One line feed moves: "B\n\n" becomes "B\n", and the part behind it becomes "\nC", or "\n" if
    // there was none.
    for (const auto& [third, moved] : {std::pair<Text, Text>{"C", "\nC"}, {std::nullopt, "\n"}}) {
        legacy->parts = {"A", "B\n\n", third};
        EXPECT_EQ(Extract(text, &message), 0);
        EXPECT_EQ(std::tie(before, content, after), std::make_tuple(Text("A"), Text("B\n"), moved));
    }
    // Binary content must stay byte for byte, so its line feed does not move and no third part
    // arises.
    legacy->parts = {std::nullopt, "B\n", std::nullopt};
    Extract(text, &message, true);
    EXPECT_EQ(std::tie(content, after), std::make_tuple(Text("B\n"), Text()));
}

TEST_F(ExtractBuffer, NeedsAText) {
    // The length is given because the first zero would otherwise end the string at once.
    const std::string binary("\0\1\0", 3);
    EXPECT_EQ(Extract("", &message, true), 22);
    EXPECT_EQ(Extract(binary, &message), 22);
    EXPECT_EQ(Extract(binary, &message, true), 0);
    EXPECT_EQ(content, binary);
}

TEST_F(ExtractBuffer, LooksForTheMessageThatTheTextNames) {
    // The second field wins over the first if both name a message, as in MSGID/DEF/ABC, while a
    // third field is not considered. Blanks around a name do not count.
    const std::vector<std::pair<std::string, std::string>> cases{
        {"EXER/A//\nMSGID/ ABC /X//", "ABC"},
        {"MSGID/X/DEF\n", "DEF"},
        {"MSGID/ABC\nSHIP/SEA CAT//", "ABC"},
        {"MSGID/DEF/ABC//", "ABC"},
        {"| MSGID/ABC//\nMSGID/DEF//", "DEF"},
        {"As follows: MSGID/ABC//", "ABC"},
        {"MSGID/X/Y/ABC//", ""},
        {"ABC/DEF//MSGID", ""},
        {"/ABC/", ""},
    };
    for (const auto& [text, name] : cases) {
        Extract(text, nullptr);
        EXPECT_EQ(legacy->asked.back(), text + " as " + name);
    }
    EXPECT_TRUE(standards->asked.empty());
    Extract("MSGID/\u00A0ABC//\u00A0", nullptr);
    // The no-break spaces reach the back-end as plain blanks. Of the two blanks before "as", one
    // comes from the text and one from the record.
    EXPECT_EQ(legacy->asked.back(), "MSGID/ ABC//  as ABC");

    // With a status other than 0 from the first back-end, the dispatcher goes on to the second and
    // returns its answer.
    legacy->status = 1;
    standards->parts = {std::nullopt, "B", std::nullopt};
    EXPECT_EQ(Extract("MSGID/ABC//", nullptr), 0);
    EXPECT_EQ(standards->asked, std::vector<std::string>{"MSGID/ABC// as ABC"});
    EXPECT_EQ(content, "B");
}

}  // namespace
}  // namespace Dunex::Engine
