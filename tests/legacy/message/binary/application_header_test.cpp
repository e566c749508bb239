#include <gtest/gtest.h>

#include "legacy/message/binary/application_header.h"
#include "legacy/message/header_text.h"

namespace {

using namespace Legacy;

std::vector<std::string> Bodies(const std::string& data) {
    std::vector<HeaderMessage> messages;
    EXPECT_EQ(ReadApplicationHeader(data, messages), HeaderError::None);
    std::vector<std::string> bodies;
    for (const HeaderMessage& message : messages) bodies.emplace_back(message.body);
    return bodies;
}

HeaderError Error(const std::string& data) {
    std::vector<HeaderMessage> messages;
    return ReadApplicationHeader(data, messages);
}

using Texts = std::vector<std::string>;

TEST(ApplicationHeader, SaysWhichMessageFollows) {
    std::vector<HeaderMessage> messages;
    const std::string data = HeaderText().Begin(3).Message(false, {}).End("body");
    ASSERT_EQ(ReadApplicationHeader(data, messages), HeaderError::None);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(messages[0].standardVersion, 7);
    EXPECT_EQ(messages[0].functionalArea, 1);
    EXPECT_EQ(messages[0].messageNumber, 3);
    EXPECT_EQ(messages[0].body, "body");
}

TEST(ApplicationHeader, LeadsToTheBodyOfEachMessage) {
    EXPECT_EQ(Bodies(HeaderText().Begin().Message(false, 3).End("abc and more")), Texts{"abc"});
    EXPECT_EQ(Bodies(HeaderText().Begin().Message(true, 2).Message(false, 3).End("abcde")),
              (Texts{"ab", "cde"}));
    EXPECT_EQ(Bodies(HeaderText().Begin().Message(true, {}, 2, true).Message(false, {}).End("ab")),
              (Texts{"", "ab"}));
    EXPECT_EQ(Bodies(HeaderText().Begin().Message(false, {}).End("")), Texts{""});
}

TEST(ApplicationHeader, IsRefusedWithTheFirstThingThatIsWrong) {
    EXPECT_EQ(Error(""), HeaderError::EndOfData);
    EXPECT_EQ(Error(HeaderText().Begin().Message(false, 4).End("abc")), HeaderError::EndOfData);
    EXPECT_EQ(Error(HeaderText().Begin().Message(false, {}, 1).End("abc")), HeaderError::OtherFormat);
    EXPECT_EQ(Error(HeaderText().Begin().Message(true, {}).Message(false, {}).End("abc")),
              HeaderError::UnknownSize);
    EXPECT_EQ(Error(HeaderText().Begin(0, true).Message(false, {}).End("abc")), HeaderError::Compressed);
    EXPECT_EQ(Error(HeaderText().Begin(17).Message(false, {}).End("abc")), HeaderError::TooManyAddresses);
    HeaderText many = HeaderText().Begin();
    for (int i = 0; i < 17; ++i) many.Message(true, 0);
    EXPECT_EQ(Error(many.End("")), HeaderError::TooManyMessages);
    EXPECT_EQ(Error(std::string(100'000, '\xFF')), HeaderError::TooManyAddresses);
}

}  // namespace
