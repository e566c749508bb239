#include <gtest/gtest.h>

#include "legacy/message/header_text.h"
#include "legacy/message/processing.h"
#include "own_settings.h"

namespace {

TEST(Transmission, HasTheMessageThatItsHostNamesOrElseTheFirstOne) {
    LoadOwnSettings();
    const std::string sent =
        "..." + HeaderText().Begin().Message(true, 3).Message(false, 2, 2, false, 5).End("onetwo");
    const auto extracted = [&](const char* className, const char* id) {
        const Dunex::Engine::MsgId message{"2024061501", className, id};
        return std::string(Legacy::ExtractMessage(sent, &message, true)->content);
    };
    EXPECT_EQ(extracted("VMF-6017B", "K01.3"), "one");
    EXPECT_EQ(extracted("VMF-6017B", "K01.5"), "tw");
    EXPECT_EQ(extracted("VMF6017C", "K01.5"), "tw");  // a catalogue may have it in another class
    EXPECT_EQ(extracted("VMF-6017B", "K01.7"), "one");
    EXPECT_EQ(Legacy::ExtractMessage(sent, nullptr, true)->content, "one");
}

TEST(Transmission, HasTheMessageThatStandsBehindAReceiptOfTheSameId) {
    LoadOwnSettings();
    const auto receipt = [] { return HeaderText().Begin().Message(true, 0, 2, true); };
    const std::string same = receipt().Message(false, 3).End("one"),
                      other = receipt().Message(false, 3, 2, false, 5).End("one");
    const Dunex::Engine::MsgId message{"2024061501", "VMF-6017B", "K01.3"};
    for (const auto* const named : {&message, static_cast<const Dunex::Engine::MsgId*>(nullptr)}) {
        EXPECT_EQ(Legacy::ExtractMessage(same, named, true)->content, "one");
        EXPECT_EQ(Legacy::ExtractMessage(other, named, true)->content, "");
    }
}

}  // namespace
