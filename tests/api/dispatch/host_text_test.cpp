#include "api/dispatch/host_text.h"

#include <gtest/gtest.h>

using Dunex::Engine::MessageIn;
using namespace std::literals;

TEST(HostText, LosesOnlyWhatIsNoPartOfTheMessage) {
    EXPECT_EQ(MessageIn("\xEF\xBB\xBFMSGID/A//"sv), "MSGID/A//");
    EXPECT_EQ(MessageIn("\xEF\xBB\xBF<a></a>\n\0\0"sv), "<a></a>");
    EXPECT_EQ(MessageIn("\r\n <a></a>"sv), "<a></a>");
    const std::string_view binary = "<\xA4Q\x08\0\0\0"sv;  // a number of 60 comes first
    EXPECT_EQ(MessageIn(binary), binary);
}
