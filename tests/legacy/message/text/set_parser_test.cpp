#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "examples/catalogue/sample_catalogue.h"
#include "legacy/message/text/set_lines.h"
#include "legacy/message/text/set_parser.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;

const Catalogue& Sample() {
    static const auto& sample = *new OpenedCatalogue(SampleCatalogue());
    return *sample;
}

/// The sets of an ARRIVAL as entry=value for each field, and what is wrong.
std::string Parse(const std::string& text, bool keepUnrecognised = false) {
    const Catalogue& catalogue = Sample();
    const Model::Message& stored = *catalogue.Root().messages.Find("ARRIVAL", "HARBOR");
    const MessageGrammar& grammar = catalogue.Get<MessageGrammar>(stored);
    ParsedMessage parsed;
    ReadSetLines(grammar, text, {keepUnrecognised}, parsed);
    std::vector<Finding> found;
    ParseSets({catalogue, *grammar.MessageClass()}, grammar, false, parsed, found);

    std::string result;
    for (const SetLine& set : parsed.sets) {
        if (!result.empty()) result += ' ';
        result += std::string(set.identifier);
        if (set.error != ErrorCode::None) result += '!' + std::to_string(static_cast<int>(set.error));
        result += '(';
        for (const ParsedField& field : set.fields) {
            if (&field != &set.fields.front()) result += ' ';
            result += std::to_string(field.entry) + '=' + std::string(field.value);
            if (field.components.empty()) continue;
            result += '[';
            for (const std::string_view part : field.components) result += std::string(part) + ',';
            result.back() = ']';
        }
        result += ')';
    }
    for (const Finding& finding : found) {
        result += " " + std::to_string(static_cast<int>(finding.code)) + "@" + std::to_string(finding.line) +
                  ":" + std::to_string(finding.column) + "-" + std::to_string(finding.end_column) + "#" +
                  std::to_string(finding.set_ordinal) + "." + std::to_string(finding.field_number);
    }
    return result;
}

struct Case {
    const char* text;
    const char* parsed;
};

class ParsedText : public testing::TestWithParam<Case> {};

TEST_P(ParsedText, IsCutIntoSetsAndFields) {
    EXPECT_EQ(Parse(GetParam().text), GetParam().parsed) << GetParam().text;
}

INSTANTIATE_TEST_SUITE_P(
    Sets, ParsedText,
    testing::Values(Case{"", ""}, Case{"MSGID/ARRIVAL/MOEWE//", "MSGID(1=ARRIVAL 2=MOEWE)"},
                    Case{"MSGID/ARRIVAL\n/MOEWE//\n\nHOLD/2//\n", "MSGID(1=ARRIVAL 2=MOEWE) HOLD(1=2)"},
                    Case{"MSGID/ARRIVAL/MOEWE//  \r\nHOLD/2//\r\n", "MSGID!6(1=ARRIVAL 2=MOEWE) HOLD(1=2)"},
                    Case{"MSGID/ARRIVAL/MOEWE", "MSGID!5(1=ARRIVAL 2=MOEWE)"},
                    Case{"HOLD/2//X\nHOLD/2//", "HOLD!3() HOLD(1=2)"},
                    Case{"XYZ/2//\n/HOLD//\nHOLD/3//", "XYZ!28() /HOLD!3() HOLD(1=3)"}));

// Mail programs and terminals cut lines anywhere, and join them.
INSTANTIATE_TEST_SUITE_P(
    BrokenLines, ParsedText,
    testing::Values(
        Case{"\n  HOLD/1//\r\r\nHOLD/2//\n \n\r", "HOLD(1=1) HOLD(1=2)"},
        // sets on one line, with blanks and markers too many
        Case{"HOLD/1//HOLD/2///  HOLD/3//// ", "HOLD!3(1=1) HOLD!3(1=2) HOLD!3(1=3)"},
        Case{"HOLD/1// CREW\n/NAME                /BORN/TASK\n/MIA                 /2001/-//",
             "HOLD!3(1=1) CREW(1=MIA                  2=2001 3=-)"},
        Case{"HOLD/1//\n//\nHOLD/2//", "HOLD(1=1) //!3() HOLD(1=2)"},
        // names and ends in two pieces
        Case{"HO\nLD/1/\n/\nRM\nKS/ONE/\n/", "HOLD!8(1=1) RMKS!8(1=ONE)"},
        Case{"HOLD/1/\n/2//", "HOLD(1=1 0= 0=2) 11@1:0-0#1.3"},
        // fields
        Case{"HOLD/\n1//", "HOLD!8(1=1)"},
        Case{"SHIP/SEA CAT \n/OYAB2//", "SHIP(1=SEA CAT 2=OYAB2) 59@1:6-13#1.1"},
        Case{"HOLD\n1//", "HOLD!8(1=1)"},
        Case{"SHIP/SEA CAT/OY\nA\nB2/HELSINGO\nR//", "SHIP!8(1=SEA CAT 2=OYAB2 3=HELSINGOR) 20@3:4-11#1.3"},
        Case{"SHIP/SEA CAT/OYAB2/-/M\n:4.5//", "SHIP!8(1=SEA CAT 2=OYAB2 3=- 4=4.5)"},
        // the end is missing, or half of it, and a set or nothing follows
        Case{"HOLD/1\nHOLD/2//", "HOLD!5(1=1) HOLD(1=2)"},
        Case{"HOLD/1/ \n\nHOLD/2/", "HOLD!5(1=1) HOLD!5(1=2)"},
        // blanks around names and in front of lines
        Case{"HOLD/1//\n HOLD/2//\nHOLD /3//", "HOLD(1=1) HOLD(1=2) HOLD(1=3)"},
        Case{"HOLD/1//\n SHIP/SEA CAT\n  /OYAB2//", "HOLD(1=1) SHIP(1=SEA CAT 2=OYAB2)"},
        Case{"HOLD/1//\n CREW\n /NAME                /BORN/TASK\n /MIA                 /2001/-//",
             "HOLD(1=1) CREW(1=MIA                  2=2001 3=-)"},
        // words behind a set
        Case{"SHIP/SEA CAT/OYAB2// see map", "SHIP!3(1=SEA CAT 2=OYAB2)"},
        Case{"SHIP/SEA CAT\n/OYAB2///\tsee map\nHOLD/1//", "SHIP!3(1=SEA CAT 2=OYAB2) HOLD(1=1)"},
        Case{"SHIP/SEA CAT/OYAB2// see map//HOLD/1//", "SHIP!3(1=SEA CAT 2=OYAB2) HOLD(1=1)"},
        // a marker too many
        Case{"SHIP/SEA CAT\n/OYAB2//M:4.5\n//", "SHIP(1=SEA CAT 2=OYAB2 3= 4=4.5) 15@2:8-7#1.3"},
        // text may have markers
        Case{"RMKS/LATER 8 // NO SET//HOLD/1//", "RMKS!3(1=LATER 8 // NO SET) HOLD(1=1) 18@1:14-14#1.1"},
        Case{"RMKS/A//  \nHOLD/1//", "RMKS!6(1=A) HOLD(1=1)"}));

INSTANTIATE_TEST_SUITE_P(
    BlanksAroundLines, ParsedText,
    testing::Values(Case{"SHIP/SEA CAT\n  /OYAB2//\n HOLD \n\t/1//", "SHIP(1=SEA CAT 2=OYAB2) HOLD(1=1)"},
                    Case{"SHIP/SEA\t\n   CAT/OYAB2//", "SHIP!8(1=SEA CAT 2=OYAB2)"},
                    // the next set, behind text, a set without its end, and in the line of another
                    Case{"MORE/AS FOLLOWS: 3//\n  RMKS/HI//", "MORE(1=AS FOLLOWS: 3) RMKS(1=HI)"},
                    Case{" HOLD/1\n HOLD/2/\n HOLD/3//", "HOLD!5(1=1) HOLD!5(1=2) HOLD(1=3)"},
                    Case{"MORE/HELLO// RMKS/BYE//", "MORE!3(1=HELLO) RMKS(1=BYE)"},
                    Case{"MORE/HELLO//  \nRMKS\n  /BYE//", "MORE!6(1=HELLO) RMKS(1=BYE)"},
                    // a value that was cut in front of its blank may go on like a set
                    Case{"SHIP/SEA\n HOLD/OYAB2//", "SHIP!8(1=SEA HOLD 2=OYAB2)"},
                    Case{"SHIP/SEA\n  HOLD/1//", "SHIP!5(1=SEA) HOLD(1=1) 12@1:0-0#1.2"},
                    // no-break spaces
                    Case{"\u00A0HOLD\u00A0/1//\n\u00A0\n\u00A0RMKS/A\u00A0B//", "HOLD(1=1) RMKS(1=A B)"}));

INSTANTIATE_TEST_SUITE_P(
    Fields, ParsedText,
    testing::Values(Case{"TIME/ARRIVAL/161430Z/JUN//", "TIME(1=ARRIVAL 2=161430Z[16,14,30,Z] 3=JUN)"},
                    Case{"SHIP/SEA CAT/OYAB2/HELSINGØR/M:4.5//", "SHIP(1=SEA CAT 2=OYAB2 3=HELSINGØR 4=4.5)"},
                    Case{"SHIP/SEA CAT/OYAB2/-/FT:12//", "SHIP(1=SEA CAT 2=OYAB2 3=- 5=12)"},
                    Case{"SHIP/SEA CAT/OYAB2/-/CM:1!5//", "SHIP(1=SEA CAT 2=OYAB2 3=- 5=1!5) 13@1:22-23#1.4"},
                    Case{"HOLD/7//", "HOLD(1=7) 19@1:6-6#1.1"}, Case{"HOLD//", "HOLD() 12@1:0-0#1.0"},
                    Case{"HOLD/1/2//", "HOLD(1=1 0=2) 11@1:0-0#1.2"},
                    Case{"TIME/ARRIVAL/169930Z/JUN//", "TIME(1=ARRIVAL 2=169930Z 3=JUN) 21@1:14-20#1.2"},
                    Case{"SHIP/SEA\nCAT/OY\n/\nBERLIN//",
                         "SHIP!8(1=SEACAT 2=OY 3=BERLIN) 15@2:5-6#1.2 20@4:1-6#1.3"},
                    Case{"SHIP/ A /OYAB2//", "SHIP(1= A  2=OYAB2) 58@1:6-8#1.1 59@1:6-8#1.1"}));

INSTANTIATE_TEST_SUITE_P(FreeText, ParsedText,
                         testing::Values(Case{"RMKS/ONE/TWO: 3\n\nFOUR//", "RMKS(1=ONE/TWO: 3\n\nFOUR)"},
                                         Case{"RMKS/ONE\n//\nHOLD/1//", "RMKS(1=ONE) HOLD(1=1)"},
                                         Case{"RMKS/ONE\nTWo//", "RMKS(1=ONE\nTWo) 18@2:3-3#1.1"},
                                         Case{"RMKS//", "RMKS(1=)"}));

TEST(ParsedTextTest, KeepsUnknownSetsWhenAsked) {
    EXPECT_EQ(Parse("XYZ/2/3//\nFOO//", true), "XYZ!60(1=2/3) FOO!60()");
    EXPECT_EQ(Parse("SHIP/SEA CAT/OYAB2// SEE YOU//", true), "SHIP!3(1=SEA CAT 2=OYAB2) SEE YOU!60()");
}

TEST(ParsedTextTest, ReadsTablesRowByRow) {
    const std::string table = "CREW\n/NAME                /BORN/TASK\n/KAREN SØRENSEN      /1975/CAPTAIN\n"
                              "/JON BERG            /1888/MATE\n//";
    EXPECT_EQ(
        Parse(table),
        "CREW(1=KAREN SØRENSEN       2=1975 3=CAPTAIN 1=JON BERG             2=1888 3=MATE) 19@4:23-26#1.5");
    // A marker too many stands in front of an empty cell until the row is full.
    const std::string head = "CREW\n/NAME                /BORN/TASK\n";
    EXPECT_EQ(Parse(head + "/MIA                 //MATE\n/JON                 /1988/MATE//"),
              "CREW(1=MIA                  2= 3=MATE 1=JON                  2=1988 3=MATE) 15@3:23-22#1.2 "
              "24@3:0-0#1.2");
    // As in a tree, the cells count that a row lacks, and none that it has too many.
    EXPECT_EQ(Parse(head + "/MIA                 /2001\n/JON                 /1888/MATE//"),
              "CREW(1=MIA                  2=2001 0= 1=JON                  2=1888 3=MATE) 19@4:23-26#1.5");
    EXPECT_EQ(Parse(head + "/MIA                 /2001/MATE/X\n/JON                 /1888/MATE//"),
              "CREW(1=MIA                  2=2001 3=MATE 1=JON                  2=1888 3=MATE) 11@3:0-0#1.4 "
              "19@4:23-26#1.5");
    // A descriptor takes room of its column.
    EXPECT_EQ(Parse(head + "/A:MIA               /2001/-//"),
              "CREW(1=MIA                2=2001 3=-) 13@3:2-2#1.1");
    EXPECT_EQ(Parse("CREW\n/NAME                //BORN\n/MIA                 /2001/-//"),
              "CREW(1=MIA                  2=2001 3=-) 23@2:0-0#1.0 23@2:0-0#1.0");
    EXPECT_EQ(Parse("CREW /NAME                /BORN/TASK\n/MIA                 /2001/-//"),
              "CREW(1=MIA                  2=2001 3=-) 22@1:2-36#1.0");
    EXPECT_EQ(Parse(head + "/MIA                 /2001/-//SEE YOU\nHOLD/1//"), "CREW!3() HOLD(1=1)");
}

TEST(ParsedTextTest, TakesEachLineOfATableForARow) {
    const std::string mia = "1=MIA                  2=2001 3=-", jon = "1=JON                  2=1988";
    const struct {
        const char *text, *lines, *found;
    } cases[] = {
        {"CREW\n  /NAME                /BORN/TASK \n  /MIA                 /2001/-\n"
         "  /JON                 /1988  \n  //",
         "", ""},
        // without its heads; those of another language are no row
        {"CREW\n/MIA                 /2001/-\n/JON                 /1988//", "", " 23@2:0-0#1.0"},
        {"CREW\n/NAVN                /ALDR/POST\n/MIA                 /2001/-\n/JON                 /1988//",
         "", " 23@2:0-0#1.0 23@2:0-0#1.0 23@2:0-0#1.0"},
        // a marker too many or too few
        {"CREW\n/NAME                /BORN/TASK\n/MIA                 /2001/-/\n/\n/JON                 "
         "/1988//",
         "", " 12@3:0-0#1.0 12@4:0-0#1.0"},
        {"CREW\n/NAME                /BORN/TASK\n/MIA                 /2001/-\nJON                 /1988//",
         "!8", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Parse(c.text), "CREW" + std::string(c.lines) + "(" + mia + " " + jon + ")" + c.found)
            << c.text;
}

TEST(ParsedTextTest, ReadsAnyNumberOfNamesThatStandAlone) {
    std::string text;
    for (int line = 0; line < 200'000; ++line) text += "HOLD\n";
    EXPECT_EQ(Parse(text + "HOLD/1//").substr(0, 11), "HOLD!5(1=HO");
}

}  // namespace
