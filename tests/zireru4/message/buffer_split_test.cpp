#include <string>

#include <boost/algorithm/string/replace.hpp>
#include <gtest/gtest.h>

#include "zireru4/message/processing.h"

using namespace Zireru4;

namespace {

std::string Split(const std::string& text) {
    const std::optional<ExtractedParts> parts =
        ExtractMessage(text, [](std::string_view) { return nullptr; });
    if (!parts) return "none";
    return std::string("[").append(parts->before) + "|" + std::string(parts->content) + "|" +
           std::string(parts->after) + "]";
}

TEST(BufferSplit, AMessageReachesFromTheLineThatOpensItsFirstSetToTheLastSetEnd) {
    const struct {
        std::string text, parts;
    } cases[] = {
        {"MSGID/TRIP//\nROAD/E16//\n", "[|MSGID/TRIP//\nROAD/E16//|]"},
        {"FROM HQ\nTO ALL\nMSGID/TRIP//\nROAD/E16//\nBT\nNNNN\n",
         "[FROM HQ\nTO ALL\n|MSGID/TRIP//\nROAD/E16//|BT\nNNNN]"},
        // The first set runs over several lines, and an address with "//" ends none.
        {"SEE HTTP://HUT.EXAMPLE\nMSGID/TRIP\n/DEPOT 4\n/017//  \nROAD/E16// TODAY\n",
         "[SEE HTTP://HUT.EXAMPLE\n|MSGID/TRIP\n/DEPOT 4\n/017//  \nROAD/E16//|TODAY]"},
        // Sets were joined, and the lines cut anywhere.
        {"BT\nMSGID/TRIP//ROAD/E16//STOP/DEPOT 4/\nGOOD/-//ROAD/E18//\nBT\n",
         "[BT\n|MSGID/TRIP//ROAD/E16//STOP/DEPOT 4/\nGOOD/-//ROAD/E18//|BT]"},
        {"HQ\nMSGID/TRIP/DEP\nOT4/017//\nROAD/E16//", "[HQ\n|MSGID/TRIP/DEP\nOT4/017//\nROAD/E16//|]"},
        // Words stand around it, and only a blank or a line end goes.
        {"AS FOLLOWS: MSGID/TRIP// AND MORE\n", "[AS FOLLOWS: |MSGID/TRIP//|AND MORE]"},
        {"<pre>MSGID/TRIP//</pre>", "[<pre>|MSGID/TRIP//|</pre>]"},
        // Nothing names it.
        {"HUT/1\nDESTINATION/A//\n", "[|HUT/1\nDESTINATION/A//|]"},
        {"Trip/a//", "none"},
        {"/017//\n", "none"},
        // Of joined sets the last may lack its end.
        {"HUT/A//MSGID/TRIP\nBT", "[|HUT/A//MSGID/TRIP\nBT|]"},
        {"A//B\nC", "none"},
        {"MSGID/TRIP", "none"},
        {"UNCLASSIFIED//\nMSGID/TRIP", "none"},
        {" \n", "none"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Split(c.text), c.parts);
        for (const char* const lineEnd : {"\r\n", "\r\r\n"}) {
            const auto with = [&](const std::string& text) {
                return boost::replace_all_copy(text, "\n", lineEnd);
            };
            EXPECT_EQ(Split(with(c.text)), with(c.parts));
        }
    }
}

}  // namespace
