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

}  // namespace
