#include "shared/extraction/message_search.h"

#include <set>
#include <string>

#include <boost/algorithm/string/replace.hpp>
#include <gtest/gtest.h>

namespace Shared {
namespace {

/// Puts the message into brackets. The sets EXER, AMPN, POSN, CNCL, CREW and RMKS are known.
std::string Mark(std::string text, const SetMarkers& markers = {}) {
    static const std::set<std::string_view> names{"EXER", "AMPN", "POSN", "CNCL", "CREW", "RMKS"};
    const std::string_view message =
        FindMessage(text, markers, [](std::string_view name) { return names.contains(name); });
    if (message.empty()) return "no message";
    const auto begin = static_cast<std::size_t>(message.data() - text.data());
    return text.insert(begin + message.size(), "]").insert(begin, "[");
}

std::string WithoutBrackets(std::string text) {
    std::erase_if(text, [](char c) { return c == '[' || c == ']'; });
    return text;
}

TEST(MessageSearch, EndsWithTheLastLineThatBeginsASet) {
    for (const std::string mail : {
             "Dear all,\n[MSGID/A//\nRMKS/B//]\nRegards",
             "[MSGID/A//\nRMKS/B//]\n\nhttps://example.org/ops\n24/12/2026\nN/A\nOps/Int "
             "Cell\nUNCLASSIFIED//",
             "[MSGID/A//\nRMKS/B//]\n//SIGNED//\nand/or call me//\nOPS / INT CELL//",
             // Known ones need no fields, and a mistyped one is not lost.
             "[MSGID/A//\nCNCL//]\nUNCLASSIFIED//",
             "[MSGID/A//\n\nPOSN /NORTH//]\n",
             "[MSGID/A//\nRM/KS/B//]\nN/A",
             "[MSGID/A//\n\nRMSK/THANK YOU\nAND GOOD NIGHT.//]\nUNCLASSIFIED//",
             "[MSGID/A//\nCRWE\n/NAME/AGE\n/ANN /32//]",
             "[MSGID/A//]\nOPS/INT CELL\n\nUNCLASSIFIED//",
             "[MSGID/A//]\nANN SMITH\nOPS/INT CELL\nUNCLASSIFIED//",
             // What ends it is a line.
             "[MSGID/A//\nRMKS/SEE HTTPS://HARBOR.EXAMPLE\nFOR MORE, AND ASK ANN // OPS\n\nTODAY.//  ]\n// "
             "Ann //",
             "[MSGID/A//POSN/NORTH//RM\nKS/B//]\nUNCLASSIFIED//",
             "[MSGID/A//\nRMKS/B/\n/]\nRegards",
             "[MSGID/A//\nRMKS/SEE HTTPS://\nHARBOR.EXAMPLE//]\nRegards",
             "[MSGID/A//\nRMKS/ASK ANN\n\nAS FOLLOWS://]\nRegards",
             "[MSGID/A//\nRMKS/B//].\nRegards",
             "[MSGID/A//\nRMKS/WE USE HTTP://]",
             "Dear all,\n\n[MSGID/A//\n\nPOSN/NORTH//\n\nRMSK/THANK YOU\n\nAND GOOD NIGHT.//]\n\nRegards",
             // Words follow it in its line, or it follows words.
             "[MSGID/A//\nRMKS/B//] Regards, Ann\nTel. 555 0142",
             "[MSGID/A//\nRMKS/SECRET//NOFORN // AND\nSO ON//]<br>\nTel. 555 0142",
             "As follows: \"[MSGID/A//\nRMKS/B//]\"\nTel. 555 0142",
             // Only known sets may stand behind other lines.
             "[MSGID/A//\nPAGE 2\nRMKS/B//]\nRegards\nPHONE/555 0142//",
             "[MSGID/A//]\nUNCLASSIFIED//\nOPS/INT CELL\nUNCLASSIFIED//",
             "[MSGID/A//]\nN/A\nUNCLASSIFIED//",
             // Others are mistyped.
             "[MSGID/A//\nR/MKS/THANK YOU.//]\nRegards",
             "[MSGID/A//\nRmks/Thank you.//]\nRegards",
             "[MSGID/A//\nRMÖKS/THANK YOU.//]\nRegards",
             // Another marker was typed. Below an empty line it is a heading or a signature.
             "[MSGID/A//\nRMKS: ALL IS WELL//]\n\nRegards",
             "[MSGID/A//\nRMKS THE BOW THRUSTER IS BROKEN.\nPLEASE SEND A TUG.//\nRMSK/THANK "
             "YOU.//]\nRegards",
             "[MSGID/A//\nCREW/SIX//]\n\nCREW OFFICE\n//SIGNED//",
             "Dear all,\n\n[MSGID/A//\nCREW/SIX//]\n\nCREW LEADERS: SEE BELOW//\n\nRegards",
             "[MSGID/A//\nCREW/SIX//]\nCREW CHIEF ANN SMITH\n\nUNCLASSIFIED//",
             "[MSGID/A//<br>\nRMKS: ALL IS WELL//]<br>\n",
             // Its end is missing.
             "[MSGID/A//\nRMKS/THANK YOU\nAND GOOD NIGHT.]\n\nRegards",
         }) {
        const std::string expected = boost::replace_all_copy(mail, "  ]", "]  ");
        EXPECT_EQ(Mark(WithoutBrackets(mail)), expected);
        const std::string sent = boost::replace_all_copy(expected, "\n", "\r\r\n");
        EXPECT_EQ(Mark(WithoutBrackets(sent)), sent);
    }
}

TEST(MessageSearch, BeginsWithTheSetsBeforeTheOneThatNamesTheMessage) {
    for (const std::string mail : {
             "TO VALLEY DEPOT//OPS//\n[MSGID/A//]",
             "UNCLAS //N04400//\n// forwarded by Ann //\nhttps://example.com//\n[MSGID/A//]",
             "| MSGID/B//\n> MSGID/C//\nSEE MSGID/D//\n[MSGID/A//]",
             "UNCLASSIFIED//\n[EXER/WINTER//\nAMPN/IT BEGINS AT\nNOON//\n\nMSGID/A//]",
             "Dear all,\nOPS/INT CELL\n\n[EXRE/WINTER//\nPOSN /NORTH//\nMSGID/A//]",
             "[\xEF\xBB\xBFMSGID/A//]\nRegards",
             "FM HARBOR OFFICE\n[\xEF\xBB\xBFMSGID/A//]",
             "> MSGID/B//\nKIEL/GERMANY\nAs follows: [MSGID/A//]",
             "UNCLASSIFIED//\n[XERE/WINTER//\nMSGID /A//]",
             "Dear all,\n[EXER/WINTER\nGAMES\n\nMSGID/A//]",
             "EXER/SUMMER//\nDear all,\n[MSGID/A//]",
             "UNCLASSIFIED//\nOPS/INT CELL\n[EXER/WINTER//\nMSGID/A//]",
             "UNCLASSIFIED//\nOPS/INT CELL\n\nAND OTHERS//\n[MSGID/A//]",
             "UNCLASSIFIED//\n[EXER/WINTER//AMPN/IT BEG\nINS AT NOON//MSGID/A//]",
             // Another marker was typed.
             "UNCLASSIFIED//\n[EXER WINTER//\nAMPN: IT BEGINS AT NOON//\nMSGID/A//]",
             "[EXER/WINTER//\nAMPN: IT BEGINS AT\nNOON//\n\nMSGID/A//]",
             "CREW LEADERS: SEE BELOW//\nCREW OFFICE//\n\n[MSGID/A//]",
             "CREW OFFICE\n[MSGID/A//]",
             // Something stands behind the end of a set.
             "[EXER/WINTER//=20\nMSGID/A//]=20",
             "[EXER WINTER//<br>\nMSGID/A//]<br>",
             "[EXER/WINTER// AS PLANNED\nMSGID/A//]",
             "UNCLASSIFIED//<br>[MSGID/A\n/B//]<br>",
         }) {
        EXPECT_EQ(Mark(WithoutBrackets(mail)), mail);
    }
    EXPECT_EQ(FindNamingSet("MSGID FOLLOWS\nRMKS/A//"), "");
}

TEST(MessageSearch, KnowsTheMarkersOfTheMessage) {
    EXPECT_EQ(Mark("RMKS/A//\nMSGID|A<>\nCNCL<>\nRMKS/A//", {'|', "<>"}),
              "RMKS/A//\n[MSGID|A<>\nCNCL<>]\nRMKS/A//");
    // Without one at its end, a set has lines that go on with it.
    EXPECT_EQ(Mark("Dear all,\nMSGID/A\nCREW\n+/NAME/AGE\n+/ANN /32\nRegards", {'/', "", "+"}),
              "Dear all,\n[MSGID/A\nCREW\n+/NAME/AGE\n+/ANN /32]\nRegards");
    EXPECT_EQ(Mark("MSGID/A\nRMKS/B\nRegards\nKIEL/GERMANY", {'/', ""}),
              "[MSGID/A\nRMKS/B]\nRegards\nKIEL/GERMANY");
    EXPECT_EQ(Mark("MSGID/A\nCNCL\n//SIGNED//", {'/', ""}), "[MSGID/A\nCNCL]\n//SIGNED//");
    EXPECT_EQ(Mark("CREW LIST\nMSGID/A\nRMKS: ALL IS WELL\nCREW OFFICE", {'/', ""}),
              "CREW LIST\n[MSGID/A\nRMKS: ALL IS WELL]\nCREW OFFICE");
}

}  // namespace
}  // namespace Shared
