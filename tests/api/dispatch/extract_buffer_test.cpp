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
class ExtractingBackEnd final : public EmptyDelegate {
public:
    int status = 0;
    std::vector<Text> parts;
    std::vector<std::string> asked;  // the text and the message

    int ExtractBuffer(std::string_view text, const MsgId* message, Text& before, Text& content, Text& after,
                      bool) override {
        asked.push_back(std::string(text) + " as " + message->mtfId);
        content = std::string(text);
        if (!parts.empty()) std::tie(before, content, after) = std::tie(parts[0], parts[1], parts[2]);
        return status;
    }
    int GetAllZoroList(CatalogueList& catalogues) override {
        catalogues.push_back(boost::make_shared<MtfMfmLmcList>());
        catalogues.back()->zoroId = "1";
        return 0;
    }
    int GetMtfList(const std::string&, MTF_MESSAGE_LIST_T*& messages) override {
        for (const char* id : {"DEF", "ABC"}) {
            MTF_MESSAGE_LIST_T* const message = NewZeroed<MTF_MESSAGE_LIST_T>();
            CopyText(message->mtf_id, id);
            message->next = std::exchange(messages, message);
        }
        return 0;
    }
};

class ExtractBuffer : public testing::Test {
protected:
    int Extract(const std::string& text, const MsgId* id, bool binary = false) {
        return delegator.ExtractBuffer(text.data(), text.size(), id, before, content, after, binary);
    }

    std::shared_ptr<ExtractingBackEnd> legacy = std::make_shared<ExtractingBackEnd>();
    std::shared_ptr<ExtractingBackEnd> standards = std::make_shared<ExtractingBackEnd>();
    Delegator delegator{{legacy, standards}};
    const MsgId message{"1", "", "ABC"};
    Text before, content, after;
};

TEST_F(ExtractBuffer, RemovesSectionLines) {
    Extract("A\nS E C T I O N 2 OF 3\r\r\nB\nS E C T I O N 3 O F 3\nC S E C T I O N 2 OF 3\nS E C T I O N X",
            &message);
    EXPECT_EQ(content, "A\nB\nC S E C T I O N 2 OF 3\nS E C T I O N X");
}

TEST_F(ExtractBuffer, MovesTheLastLineFeedBehindTheMessage) {
    const std::string text = "text";
    for (const auto& [third, moved] : {std::pair<Text, Text>{"C", "\nC"}, {std::nullopt, "\n"}}) {
        legacy->parts = {"A", "B\n\n", third};
        EXPECT_EQ(Extract(text, &message), 0);
        EXPECT_EQ(std::tie(before, content, after), std::make_tuple(Text("A"), Text("B\n"), moved));
    }
    legacy->parts = {std::nullopt, "B\n", std::nullopt};
    Extract(text, &message, true);
    EXPECT_EQ(std::tie(content, after), std::make_tuple(Text("B\n"), Text()));
}

TEST_F(ExtractBuffer, NeedsAText) {
    const std::string binary("\0\1\0", 3);
    EXPECT_EQ(delegator.ExtractBuffer(nullptr, 0, &message, before, content, after, false), 22);
    EXPECT_EQ(Extract("", &message, true), 22);
    EXPECT_EQ(Extract(binary, &message), 22);
    EXPECT_EQ(Extract(binary, &message, true), 0);
    EXPECT_EQ(content, binary);
}

TEST_F(ExtractBuffer, LooksForTheMessageThatTheTextNames) {
    const std::vector<std::pair<std::string, std::string>> cases{
        {"EXER/A//\nMSGID/ ABC /X//", "ABC"},
        {"MSGID/X/DEF\n", "DEF"},
        {"MSGID/DEF/ABC//", "ABC"},
        {"MSGID/X/Y/ABC//", ""},
        {"ABC/DEF//MSGID", ""},
        {"/ABC/", ""},
    };
    for (const auto& [text, name] : cases) {
        Extract(text, nullptr);
        EXPECT_EQ(legacy->asked.back(), text + " as " + name);
    }
    EXPECT_TRUE(standards->asked.empty());

    legacy->status = 1;
    standards->parts = {std::nullopt, "B", std::nullopt};
    EXPECT_EQ(Extract("MSGID/ABC//", nullptr), 0);
    EXPECT_EQ(standards->asked, std::vector<std::string>{"MSGID/ABC// as ABC"});
    EXPECT_EQ(content, "B");
}

}  // namespace
}  // namespace Dunex::Engine
