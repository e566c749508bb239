#include <algorithm>
#include <numeric>
#include <random>
#include <string>
#include <utility>

#include <boost/algorithm/string/replace.hpp>
#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/sample_standard.h"
#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

/// A letter from a hut: sets of every shape, most of them with free text somewhere.
///
///     1  MSGID     2  BEDS, with a group of fields     3  TRAIL, with free text before another field
///     4  NAMES, whose fields are justified             5  WALKERS, a table
///     6  GENTEXT, on NEWS     7  GENTEXT, on LOST      8  RMKS, free text
struct Letter {
    SampleMessage sample;
    MessageFormat& format = Build();

private:
    MessageFormat& Build() {
        DefinitionBuilder& build = sample.build;
        FieldFormat* const words =
            build.DefineField("WordsType", build.fields.Pattern("[A-Z0-9 :]{1,60}", 1, 60));
        FieldFormat* const number = build.DefineField("NumberType", build.fields.Number("1", "999"));
        build.DefineSet("BEDS", "Beds",
                        {{"Total", {number}},
                         {.name = "Day", .formats = {words}, .inGroup = true},
                         {.name = "Guests", .formats = {number}, .inGroup = true}});
        build.DefineSet("TRAIL", "Trail",
                        {{"Name", {words}}, {"Condition", {build.freeText}}, {"Hours", {number}}});
        build.DefineSet("NAMES", "Names",
                        {{.name = "First", .formats = {words}, .justification = Justification::Left},
                         {.name = "Last", .formats = {words}, .justification = Justification::Right}});
        build
            .DefineSet(
                "WALKERS", "Walkers",
                {{.name = "NAME", .formats = {words}, .inGroup = true},
                 {.name = "AGE", .formats = {number}, .inGroup = true, .justification = Justification::Right},
                 {.name = "NOTE", .formats = {build.freeText}, .required = false, .inGroup = true}})
            ->columnar = true;
        build.DefineSet("GENTEXT", "GeneralText", {{"Subject", {words}}, {"Text", {build.freeText}}});
        return *build.Message("LETTER",
                              {build.Set("MSGID", {.number = 1}), build.Set("BEDS", {.number = 2}),
                               build.Set("TRAIL", {.number = 3}), build.Set("NAMES", {.number = 4}),
                               build.Set("WALKERS", {.number = 5}), build.Set("GENTEXT", {.number = 6}),
                               build.Set("GENTEXT", {.number = 7}), build.Set("RMKS", {.number = 998})},
                              {"[6]F1A/NEWS/", "[7]F1A/LOST/"});
    }
};

/// Each as code@line:column+length, with its text.
std::string ErrorsText(const ValidationErrors& errors) {
    std::string text;
    for (const ValidationError& error : errors) {
        const auto& [line, column, length] = error.location;
        text += text.empty() ? "" : " ";
        text += std::to_string(static_cast<int>(error.code)) + '@' + std::to_string(line) + ':' +
                std::to_string(column);
        if (length > 0) text += '+' + std::to_string(length);
        if (error.detail) text += '=' + error.detail->text + error.detail->descriptor;
    }
    return text;
}

struct Reading {
    std::string text, tree, errors;
};

void ExpectReadings(const MessageFormat& format, std::initializer_list<Reading> readings,
                    bool keepUnrecognised = false) {
    for (const Reading& expected : readings) {
        for (const char* const lineEnd : {"\n", "\r\n", "\r\r\n", "\r"}) {
            const std::string text = boost::replace_all_copy(expected.text, "\n", lineEnd);
            ValidationErrors errors;
            const ParseResult result =
                ParseMessage(text, format, errors, {.acceptUnrecognised = keepUnrecognised});
            EXPECT_EQ(TreeText(result.tree.get()), expected.tree) << expected.text;
            EXPECT_EQ(ErrorsText(errors), expected.errors) << expected.text;
        }
    }
}

TEST(Reading, ASegmentIsOpenFromItsFirstSetToTheNextOneThatStandsElsewhere) {
    const SampleMessage sample;
    ExpectReadings(
        sample.format,
        {{std::string(sample.kText),
          "S1(E1.1=TRIP E1.2=DEPOT 4 E1.3=017) "
          "G2(S3(E3.1=VAN E3.2=SMITH) G4(S5(E5.1=OSLO V5.2=121400) S6(R6.1(E6.1=TIMBER E6.2=900) "
          "R6.1(E6.1=NAILS E6.2=12))) G4(S5(E5.1=BERGEN V5.2=130815))) G2(S3(E3.1=TRUCK E3.2?)) "
          "S9(E9.1=E16) S996(E996.1=CLOSED AT NIGHT) S11(E11.1=BACK ON FRIDAY)",
          ""},
         {"MSGID//\nVEHICLE/VAN//\nAMPN/FULL//\nSTOP/OSLO/121400//\nAMPN//\nNARR//\nVEHICLE/VAN//\nAMPN//"
          "\nROAD/"
          "NR:E16//\n",
          "S1(E1.1? E1.2? E1.3?) G2(S3(E3.1=VAN E3.2?) S996(E996.1=FULL) G4(S5(E5.1=OSLO V5.2=121400) "
          "S996(E996.1?) "
          "S997(E997.1?))) "
          "G2(S3(E3.1=VAN E3.2?) S996(E996.1?)) S9(E9.1=E16)",
          ""},
         // Out of order.
         {"ROAD/NR:E16//\nVEHICLE/VAN//\nSTOP/OSLO/121400//\nFERRY/ISE//\n",
          "S9(E9.1=E16) G2!(S3!(E3.1=VAN E3.2?) G4(S5(E5.1=OSLO V5.2=121400))) S10(E10.1=ISE)", ""}});
}

TEST(Reading, FieldsGoOnOverLinesAndFreeTextKeepsItsLines) {
    const Letter letter;
    ExpectReadings(
        letter.format,
        {{"\n\nMSGID/LETTER\n/HUT\n\n/017\n//\n\nBEDS\n/9/MON/1/TUE/2\n/WED/3/THU/4//\n",
          "S1(E1.1=LETTER E1.2=HUT E1.3=017) "
          "S2(E2.1=9 R2.2(E2.2=MON E2.3=1) R2.2(E2.2=TUE E2.3=2) R2.2(E2.2=WED E2.3=3) "
          "R2.2(E2.2=THU E2.3=4))",
          ""},
         {"TRAIL/NORTH/ICE: ON THE\nBRIDGE\n/3//\nTRAIL/SOUTH/DRY/4//\n",
          "S3(E3.1=NORTH E3.2=ICE: ON THE\nBRIDGE E3.3=3) S3!(E3.1=SOUTH E3.2=DRY E3.3=4)", ""},
         {"GENTEXT/NEWS/DETAILS AS FOLLOWS://\nGENTEXT/LOST/SEE HTTP://RMKS/X\nNOW:/\n/ \n\nRMKS/A:// ",
          "S6(E6.1=NEWS E6.2=DETAILS AS FOLLOWS:) S7(E7.1=LOST E7.2=SEE HTTP://RMKS/X\nNOW:) S8(E8.1=A:)",
          "8@4:0 6@4:2+1 1@5:1"},
         {"GENTEXT/NEWS/A/B // C\nHTTP://\n/D//\nGENTEXT\n/LOST/GLOVE//\nRMKS/\nX///\n",
          "S6(E6.1=NEWS E6.2=A/B // C\nHTTP://\n/D) S7(E7.1=LOST E7.2=GLOVE) S8(E8.1=\nX/)", ""}});
}

TEST(Reading, FreeTextKeepsItsLinesInEachRepetitionOfAGroup) {
    SampleMessage sample;
    DefinitionBuilder& build = sample.build;
    FieldFormat* const number = build.DefineField("NumberType", build.fields.Number("1", "999"));
    build.DefineSet("WISHES", "Wishes",
                    {{"Total", {number}},
                     {.name = "Wish", .formats = {build.freeText}, .inGroup = true},
                     {.name = "Price", .formats = {number}, .inGroup = true}});
    ExpectReadings(*build.Message("LIST", {build.Set("WISHES", {.number = 1})}),
                   {{"WISHES/3/A NEW\nSTOVE/900/WOOD/20/TEA\n\nAND HONEY\n/5//\n",
                     "S1(E1.1=3 R1.2(E1.2=A NEW\nSTOVE E1.3=900) R1.2(E1.2=WOOD E1.3=20) "
                     "R1.2(E1.2=TEA\n\nAND HONEY E1.3=5))",
                     ""}});
    build.DefineSet("NAMES", "Names", {{.name = "Name", .formats = {build.freeText}, .inGroup = true}});
    build.DefineSet(
        "PATHS", "Paths",
        {{"From", {build.freeText}}, {.name = "To", .formats = {build.freeText}, .inGroup = true}});
    // A message that names a set by its type makes it free text, but not one whose fields repeat.
    for (const int place : {1, kFreeTextNumber}) {
        ExpectReadings(
            *build.Message("LISTS",
                           {build.Set("NAMES", {.number = place}), build.Set("PATHS", {.number = place})}),
            {{"NAMES/IDA\nBERG/JON//\nPATHS/A/B/C//\n",
              "S1(R1.1(E1.1=IDA\nBERG) R1.1(E1.1=JON)) S2(E2.1=A R2.2(E2.2=B) R2.2(E2.2=C))", ""}});
    }
}

TEST(Reading, TextKeepsTheLinesThatItsPatternNames) {
    SampleMessage sample;
    DefinitionBuilder& build = sample.build;
    FieldFormat* const name = build.DefineField("NameType", build.fields.Pattern("[A-Z ]{1,20}", 1, 20));
    FieldFormat* const text = build.DefineField("TextType", build.fields.Pattern("[A-Z .\\n]{1,13}", 1, 13));
    FieldFormat* const notes = build.DefineField("NotesType", build.fields.Pattern("[A-Z/\\n]{1,99}", 1, 99));
    build.DefineSet("LEAF", "Leaf", {{"Tree", {name}}, {"Text", {text}}, {"Other", {text}}});
    build.DefineSet("ROOT", "Root", {{"Tree", {name}}, {"Notes", {notes}}});
    ExpectReadings(
        *build.Message("TREE", {build.Set("LEAF", {.number = 1}), build.Set("ROOT", {.number = 2})}),
        {{"LEAF/BIG\nOAK/FELL\nIT/TO\n\nDAY//\n", "S1(E1.1=BIGOAK E1.2=FELL\nIT E1.3=TO\n\nDAY)", "8@2:0"},
         {"LEAF/OAK\n/FELL\n/TODAY\n//\n", "S1(E1.1=OAK E1.2=FELL E1.3=TODAY)", ""},
         // It would be too long with its lines, so they have only cut it.
         {"LEAF/OAK/FELL IT TO\nDAY//\n", "S1(E1.1=OAK E1.2=FELL IT TODAY E1.3?)", ""},
         {"LEAF/OAK/A/B/C//\n", "S1(E1.1=OAK E1.2=A E1.3=B)", "11@1:13+1"},
         {"LEAF/OAK/A/B// C\nROOT/OAK/A//\n", "S1(E1.1=OAK E1.2=A E1.3=B) S2(E2.1=OAK E2.2=A)", "3@1:15+2"},
         // Here markers belong to the text, too.
         {"ROOT/OAK/OLD/DRY\nAND/OR//ILL//\n", "S2(E2.1=OAK E2.2=OLD/DRY\nAND/OR//ILL)", ""}});
}

TEST(Reading, AFieldMayHoldACodeOrElseText) {
    SampleMessage sample;
    DefinitionBuilder& build = sample.build;
    FieldFormat* const colour = build.DefineField("ColourType", build.fields.Values({"RED", "GREEN"}, 3, 5));
    FieldFormat* const name = build.DefineField("NameType", build.fields.Pattern("[A-Z]{3,20}", 3, 20));
    build.DefineSet("LEAF", "Leaf",
                    {{"Colour", {colour, build.freeText}}, {"Last", {colour, build.freeText}}});
    build.DefineSet("TREE", "Tree", {{"Name", {name, build.freeText}}});
    build.DefineSet("ROOT", "Root",
                    {{.name = "Colour", .formats = {colour, build.freeText}, .descriptors = {"COL", "SAY"}}});
    ExpectReadings(*build.Message("TREE", {build.Set("LEAF", {.number = 1}), build.Set("TREE", {.number = 2}),
                                           build.Set("ROOT", {.number = 3})}),
                   {{"LEAF/RED\n/GREEN\n//\n", "S1(E1.1=RED E1.3=GREEN)", ""},
                    {"LEAF/GRE\nEN/ RE \nD//\n", "S1(E1.1=GREEN E1.4= RE \nD)", ""},
                    {"LEAF/NOT\nRED/RED OR\nGREEN: 1/2//\n", "S1(E1.2=NOT\nRED E1.4=RED OR\nGREEN: 1/2)", ""},
                    // Of words in two lines nobody knows that they are one.
                    {"TREE/OAK\n//\n", "S2(E2.1=OAK)", ""},
                    {"TREE/IN\nTOWN//\n", "S2(E2.2=IN\nTOWN)", ""},
                    {"TREE/\n: IN TOWN//\n", "S2(E2.2=\n: IN TOWN)", ""},
                    {"ROOT/COL:GRE\nEN//\n", "S3(E3.1=GREEN)", ""},
                    {"ROOT/SAY:NOT\nCOL:RED//\n", "S3(E3.2=NOT\nCOL:RED)", ""},
                    {"ROOT/S\nAY\n:NOT\nRED//\n", "S3(E3.2=NOT\nRED)", ""}});
}

TEST(Reading, TheDescriptorOfFreeTextIsNoPartOfIt) {
    SampleMessage sample;
    DefinitionBuilder& build = sample.build;
    build.DefineSet("LEAF", "Leaf", {{.name = "Text", .formats = {build.freeText}, .descriptors = {"SAY"}}});
    const MessageFormat& format = *build.Message("LEAF", {build.Set("LEAF", {.number = 1})});
    ExpectReadings(format, {{"LEAF/SAY:FELL\nTODAY//\n", "S1(E1.1=FELL\nTODAY)", ""},
                            {"LEAF/SAY:SAY:NOTE: FELL//\n", "S1(E1.1=SAY:NOTE: FELL)", ""},
                            {"LEAF/\nS\nAY:FELL\nTODAY//\n", "S1(E1.1=FELL\nTODAY)", ""},
                            {"LEAF/NOTE: SAY:FELL//\n", "S1(E1.1=NOTE: SAY:FELL)", ""},
                            {"LEAF/FELL//\n", "S1(E1.1=FELL)", ""}});
}

TEST(Reading, ASetStandsWhereRulesWantItsValueOrTakeAny) {
    Letter letter;
    DefinitionBuilder& build = letter.sample.build;
    build.DefineSet("UNIT", "Unit", {{"Name", {build.freeText}}});
    ExpectReadings(*build.Message("UNITS",
                                  {build.Set("UNIT", {.number = 1}), build.Set("UNIT", {.number = 2})},
                                  {"[1]F1A/FIRST/"}),
                   {{"UNIT/FIRST//\n", "S1(E1.1=FIRST)", ""},
                    {"UNIT/BEAR//\n", "S2(E2.1=BEAR)", ""},
                    {"UNIT/FIRST//\nUNIT/FIRST//\n", "S1(E1.1=FIRST) S2(E2.1=FIRST)", ""},
                    {"UNIT/BEAR//\nUNIT/FIRST//\n", "S1(E1.1=BEAR) S2(E2.1=FIRST)", ""}});
    ExpectReadings(
        *build.Message("SHIPS",
                       {build.Segment("Ship", {build.Set("UNIT", {.number = 1, .required = true}),
                                               build.Set("GENTEXT", {.number = 2})}),
                        build.Set("GENTEXT", {.number = 3})},
                       {"[3]F1A/REMARKS/"}),
        {{"UNIT/A//\nGENTEXT/REMARKS/SMALL//\nUNIT/B//\nGENTEXT/REMARKS/ALL//\n",
          "G1(S2(E2.1=A) S3(E3.1=REMARKS E3.2=SMALL)) G1(S2(E2.1=B)) S5(E5.1=REMARKS E5.2=ALL)", ""}});
}

TEST(Reading, ASetStaysWhenTheOneBeforeItIsMissing) {
    Letter letter;
    DefinitionBuilder& build = letter.sample.build;
    ExpectReadings(*build.Message("CARGOES",
                                  {build.Set("GENTEXT", {.number = 1, .required = true}),
                                   build.Set("GENTEXT", {.number = 2, .required = true}),
                                   build.Set("GENTEXT", {.number = 3}),
                                   build.Set("GENTEXT", {.number = 4, .maximum = -1})},
                                  {"[1]F1A/PLAN/", "[2]F1A/CARGO/", "[4]F1A/COST/"}),
                   {{"GENTEXT/CARGO/COAL//\nGENTEXT/REMARKS/ALL WELL//\n",
                     "S2(E2.1=CARGO E2.2=COAL) S3(E3.1=REMARKS E3.2=ALL WELL)", ""},
                    // Here none is missing.
                    {"GENTEXT/CARGO/COAL//\nGENTEXT/PLAN/EAST//\nGENTEXT/REMARKS/ALL WELL//\n",
                     "S1(E1.1=CARGO E1.2=COAL) S2(E2.1=PLAN E2.2=EAST) S3(E3.1=REMARKS E3.2=ALL WELL)", ""},
                    // This is right: a rule about a set that repeats asks for the first one.
                    {"GENTEXT/PLAN/EAST//\nGENTEXT/CARGO/COAL//\nGENTEXT/COST/5//\nGENTEXT/CARGO/TEA//\n",
                     "S1(E1.1=PLAN E1.2=EAST) S2(E2.1=CARGO E2.2=COAL) S4(E4.1=COST E4.2=5) "
                     "S4(E4.1=CARGO E4.2=TEA)",
                     ""}});
}

TEST(Reading, SetsThatHaveOnlyChangedPlacesLeaveNoneMissing) {
    Letter letter;
    DefinitionBuilder& build = letter.sample.build;
    ExpectReadings(
        *build.Message("SHIPS",
                       {build.Segment("Ship", {build.Set("SHIP", {.number = 1, .required = true}),
                                               build.Set("GENTEXT", {.number = 2, .required = true}),
                                               build.Set("GENTEXT", {.number = 3})}),
                        build.Set("PORT", {.number = 4, .required = true}),
                        build.Set("GENTEXT", {.number = 5})},
                       {"[1S],Z[2]F1A/CARGO/", "[1S],Z[3]F1A/CREW/"}),
        {{"SHIP//\nGENTEXT/CREW/5//\nGENTEXT/CARGO/COAL//\nPORT//\n",
          "G1(S2 S3(E3.1=CREW E3.2=5) S4(E4.1=CARGO E4.2=COAL)) S6", ""}});
    // The other sets stand where nothing is missing between these.
    ExpectReadings(
        *build.Message("PLANS",
                       {build.Set("GENTEXT", {.number = 1, .required = true}),
                        build.Set("PORT", {.number = 2}), build.Set("PORT", {.number = 3, .required = true}),
                        build.Set("GENTEXT", {.number = 4}), build.Set("GENTEXT", {.number = 5})},
                       {"[1]F1A/PLAN/", "[4]F1A/CARGO/"}),
        {{"GENTEXT/CARGO/COAL//\nPORT//\nGENTEXT/PLAN/EAST//\nGENTEXT/REMARKS/ALL WELL//\n",
          "S1(E1.1=CARGO E1.2=COAL) S3 S4(E4.1=PLAN E4.2=EAST) S5(E5.1=REMARKS E5.2=ALL WELL)", ""},
         {"GENTEXT/PLAN/EAST//\nPORT//\nGENTEXT/CARGO/COAL//\nGENTEXT/REMARKS/A//\nGENTEXT/WEATHER/B//\n",
          "S1(E1.1=PLAN E1.2=EAST) S3 S4(E4.1=CARGO E4.2=COAL) S5(E5.1=REMARKS E5.2=A) S5!(E5.1=WEATHER "
          "E5.2=B)",
          ""}});
}

TEST(Reading, SetsWithoutFieldsLeaveTheNextSetAlone) {
    const Letter letter;
    ExpectReadings(letter.format,
                   {{"AMPN//\nGENTEXT//\nGENTEXT/LOST//\nRMKS//\n",
                     "S996(E996.1?) S6(E6.1? E6.2?) S7(E7.1=LOST E7.2?) S8(E8.1?)", ""},
                    {"MSGID\nAMPN\nNARR\n//\nWALKERS\nGENTEXT\nRMKS/A//\n",
                     "S1(E1.1? E1.2? E1.3?) S996(E996.1?) S997(E997.1?) S5(R5.1(E5.1? E5.2? E5.3?)) "
                     "S6(E6.1? E6.2?) S8(E8.1=A)",
                     "12@1:0+4 12@2:0+4 12@5:0+7 12@6:0+4"},
                    {"WALKERS//\nBEDS//\n", "S5(R5.1(E5.1? E5.2? E5.3?)) S2!(E2.1? R2.2(E2.2? E2.3?))", ""}});
}

TEST(Reading, EveryLineOfATableIsARow) {
    const Letter letter;
    const std::string headers = "WALKERS\n/NAME/AGE /NOTE\n";
    ExpectReadings(
        letter.format,
        {{headers + "/IDA  / 41/LIKES TEA  \n/JON  /  -/\n/MIA  /  5/HAS A\nDOG//\nRMKS/A//\n",
          "S5(R5.1(E5.1=IDA E5.2=41 E5.3=LIKES TEA) R5.1(E5.1=JON E5.2=- E5.3?) "
          "R5.1(E5.1=MIA E5.2=5 E5.3=HAS A\nDOG)) S8(E8.1=A)",
          "12@4:0"},
         // Short rows, values behind the last column, rows without a marker, "//" on a line of its own.
         {headers + "/IDA\n/JON/4/A/B/C\n\nMIA/5\n//\nRMKS/A//\n",
          "S5(R5.1(E5.1=IDA E5.2= E5.3?) R5.1(E5.1=JON E5.2=4 E5.3=A) R5.1(E5.1=MIA E5.2=5 E5.3?)) "
          "S8(E8.1=A)",
          "11@4:9+1 8@6:0"},
         // The first row has 69 characters.
         {headers + "/IDA/4/" + std::string(62, 'X') + "\n/IDA/4/" + std::string(63, 'X') + "//\n",
          "S5(R5.1(E5.1=IDA E5.2=4 E5.3=" + std::string(62, 'X') +
              ") R5.1(E5.1=IDA E5.2=4 E5.3=" + std::string(63, 'X') + "))",
          "2@4:0"},
         {headers + "/JÖRG/4/" + std::string(61, 'X') + "//\n",
          "S5(R5.1(E5.1=JÖRG E5.2=4 E5.3=" + std::string(61, 'X') + "))", ""},
         // In two markers there is an empty cell if there is a column for it.
         {headers + "/IDA//A\n//5/B\n/MIA///\nRMKS/A//\n",
          "S5(R5.1(E5.1=IDA E5.2= E5.3=A) R5.1(E5.1= E5.2=5 E5.3=B) R5.1(E5.1=MIA E5.2= E5.3?)) S8(E8.1=A)",
          "12@3:0 12@4:0 3@5:7+1"},
         {headers + "//IDA/4/A\n/JON///5/B\n/MIA/6//C//\nRMKS/A//\n",
          "S5(R5.1(E5.1=IDA E5.2=4 E5.3=A) R5.1(E5.1=JON E5.2=5 E5.3=B) R5.1(E5.1=MIA E5.2=6 E5.3=C)) "
          "S8(E8.1=A)",
          "12@3:0 12@4:0 12@5:0"},
         // Behind the last column they end the table.
         {headers + "/IDA/4/A//SIGNED BY ANN/X//\nRMKS/A//\n", "S5(R5.1(E5.1=IDA E5.2=4 E5.3=A)) S8(E8.1=A)",
          "3@3:11+17"},
         {headers + "/IDA/4//RMKS/A//\n", "S5(R5.1(E5.1=IDA E5.2=4 E5.3?)) S8(E8.1=A)", "3@3:9+4"},
         {headers + "/IDA/4/" + std::string(63, 'X') + "\nY//\n",
          "S5(R5.1(E5.1=IDA E5.2=4 E5.3=" + std::string(63, 'X') + "\nY))", "2@4:0"},
         // Headers that are wrong, too few, too many, on the first line, or all there is.
         {"WALKERS\n/NAME/AGES/NOTE\n/IDA/41//\n", "S5(R5.1(E5.1=IDA E5.2=41 E5.3?))", "23@2:6+4"},
         {"WALKERS\n/NAME\n/IDA/41//\nRMKS/A//\n", "S5(R5.1(E5.1=IDA E5.2=41 E5.3?)) S8(E8.1=A)", "23@2:0"},
         {"WALKERS\n/NAME/AGE/NOTE/X\n/IDA/41//\n", "S5(R5.1(E5.1=IDA E5.2=41 E5.3?))", "23@2:0"},
         {"WALKERS/NAME/AGE/NOTE\n/IDA/41//\n", "S5(R5.1(E5.1=IDA E5.2=41 E5.3?))", ""},
         {"WALKERS\nNAME/AGE/NOTE\n/IDA/4/A\n/JON/5/B//\n",
          "S5(R5.1(E5.1=IDA E5.2=4 E5.3=A) R5.1(E5.1=JON E5.2=5 E5.3=B))", "8@2:0"},
         // No headers: each value fits its column, or else they are those of another language.
         {"WALKERS\n/IDA  / 41/TEA\n/JON  /  5//\nRMKS/A//\n",
          "S5(R5.1(E5.1=IDA E5.2=41 E5.3=TEA) R5.1(E5.1=JON E5.2=5 E5.3?)) S8(E8.1=A)", "23@2:0"},
         {"WALKERS\n/NAVN/ALDER/NOTE\n/IDA/41/TEA//\n", "S5(R5.1(E5.1=IDA E5.2=41 E5.3=TEA))",
          "23@2:1+4 23@2:6+5"},
         {"WALKERS\n/NAVN/ALDER\n/IDA/41//\n", "S5(R5.1(E5.1=IDA E5.2=41 E5.3?))",
          "23@2:1+4 23@2:6+5 23@2:0"},
         // No "//", but the next set.
         {headers + "/IDA/41\nRMKS/A//\n", "S5(R5.1(E5.1=IDA E5.2=41 E5.3?)) S8(E8.1=A)", "5@3:0"},
         {headers + "//\nRMKS/A//\n", "S5(R5.1(E5.1? E5.2? E5.3?)) S8(E8.1=A)", ""}});
}

TEST(Reading, ATableWithoutAGroupHasOneRow) {
    Letter letter;
    DefinitionBuilder& build = letter.sample.build;
    FieldFormat* const number = build.DefineField("AgeType", build.fields.Number("1", "999"));
    build.DefineSet("TREES", "Trees", {{"AGE", {number}}, {"HEIGHT", {number}}})->columnar = true;
    build.DefineSet("NOTES", "Notes", {{"AGE", {number}}, {"NOTE", {build.freeText}}})->columnar = true;
    ExpectReadings(
        *build.Message("PARK", {build.Set("TREES", {.number = 1}), build.Set("NOTES", {.number = 2})}),
        {{"TREES\n/AGE/HEIGHT\n/9/8//\n", "S1(E1.1=9 E1.2=8)", ""},
         {"TREES\n/AGE/HEIGHT\n/9/8\n/7/6\n/5/4//\n", "S1(E1.1=9 E1.2=8 E1.1=7 E1.2=6 E1.1=5 E1.2=4)",
          "51@4:0"},
         {"NOTES\n/AGE/NOTE\n/9/OLD\nOAK\n/7/ELM//\n", "S2(E2.1=9 E2.2=OLD\nOAK E2.1=7 E2.2=ELM)",
          "51@5:0"}});
}

TEST(Reading, BlanksAroundLinesMeanNothing) {
    const Letter letter;
    const std::string head = "MSGID/LETTER//\n", headTree = "S1(E1.1=LETTER E1.2? E1.3?) ";
    ExpectReadings(
        letter.format,
        {// The name may stand in the first column, or not.
         {head + "WALKERS\n  /NAME/AGE /NOTE\n  /IDA/4/A  \n \t/JON/ 5//\nBEDS/9/MON/1\n   /TUE/2//\n",
          headTree + "S5(R5.1(E5.1=IDA E5.2=4 E5.3=A) R5.1(E5.1=JON E5.2=5 E5.3?)) "
                     "S2!(E2.1=9 R2.2(E2.2=MON E2.3=1) R2.2(E2.2=TUE E2.3=2))",
          ""},
         {"  WALKERS\n /NAME/AGE /NOTE\n/IDA/ 41  \n//", "S5(R5.1(E5.1=IDA E5.2=41 E5.3?))", ""},
         {"TRAIL/NORTH\n /ICE  \n  /1//\n", "S3(E3.1=NORTH E3.2=ICE E3.3=1)", ""},
         {"WALKERS\n/NAME/AGE/NOTE\n    /IDA/4/" + std::string(62, 'X') + "    \n//",
          "S5(R5.1(E5.1=IDA E5.2=4 E5.3=" + std::string(62, 'X') + "))", ""},
         // What follows a "//" or a line end is a set behind them, too.
         {"GENTEXT/NEWS/AS FOLLOWS://\n  RMKS/HI.//", "S6(E6.1=NEWS E6.2=AS FOLLOWS:) S8(E8.1=HI.)", ""},
         {"GENTEXT/NEWS/ASK ANN // OPS.// \t RMKS/HI.//", "S6(E6.1=NEWS E6.2=ASK ANN // OPS.) S8(E8.1=HI.)",
          "3@1:34+4"},
         {" MSGID/LETTER\n RMKS/HI.//", headTree + "S8(E8.1=HI.)", "5@1:0"},
         {"  MSGID/LETTER/HUT/017\n  /RMKS/HI.//", "S1(E1.1=LETTER E1.2=HUT E1.3=017) S8(E8.1=HI.)",
          "5@1:0 3@2:4+4"},
         {"RMKS/A//  \nB/C//", "", "6@1:9+2 4@2:0+1=B"},
         // A value goes on with one blank, or with none. Free text keeps them.
         {"MSGID/THE  \n   LET\nTER//\nRMKS/A \n  B//", "S1(E1.1=THE LETTER E1.2? E1.3?) S8(E8.1=A \n  B)",
          "8@2:0 8@3:0"},
         // One that was cut in front of its blank may go on like a set.
         {"MSGID/NO\n BEDS/HUT//", "S1(E1.1=NO BEDS E1.2=HUT E1.3?)", "8@2:0"},
         {"MSGID/NO\n  BEDS/9//", "S1(E1.1=NO E1.2? E1.3?) S2(E2.1=9 R2.2(E2.2? E2.3?))", "5@1:0"},
         // So do no-break spaces.
         {"\u00A0MSGID/LETTER\u00A0\n\u00A0/HUT//\u00A0\n\u00A0\nRMKS/A\u00A0B//\u00A0",
          "S1(E1.1=LETTER E1.2=HUT E1.3?) S8(E8.1=A B)", "6@2:8+1 1@3:1"}});
}

TEST(Reading, DamagedLinesAreReportedWhereTheyStand) {
    const Letter letter;
    const std::string head = "MSGID/LETTER/HUT//", headTree = "S1(E1.1=LETTER E1.2=HUT E1.3?)";
    ExpectReadings(
        letter.format,
        {{head + " \nRMKS/A//\n", headTree + " S8(E8.1=A)", "6@1:19+1"},
         {head + " X\n\n\nTRAIL/A/B/1// //\nRMKS/A//\n", headTree + " S3(E3.1=A E3.2=B E3.3=1) S8(E8.1=A)",
          "3@1:19+2 1@2:1 1@3:1 3@4:14+3"},
         {head + "//\n\nRMKS/A//\n", headTree + " S8(E8.1=A)", "1@2:1"},
         {"MSGID/LETTER//\nTRAIL/A/\n/1//\n", "S1(E1.1=LETTER E1.2? E1.3?) S3(E3.1=A E3.2? E3.3=1)",
          "12@2:0"},
         // A set goes on without a marker.
         {head + "\nTRAIL\nNORTH/ICE//\nRMKS/A//\n", headTree + " S3(E3.1? E3.2? E3.3?) S8(E8.1=A)",
          "12@2:0+5 3@3:1+11"},
         // A marker that nothing follows.
         {"MSGID/LETTER/HUT/017/\n//\nBEDS/9/MON/1/\n//\nRMKS/A//\n",
          "S1(E1.1=LETTER E1.2=HUT E1.3=017) S2(E2.1=9 R2.2(E2.2=MON E2.3=1)) S8(E8.1=A)", "12@1:0 12@3:0"},
         {"BEDS/9/MON/\n//\n", "S2(E2.1=9 R2.2(E2.2=MON E2.3=))", "12@1:0"},
         {"WALKERS\n/NAME/AGE/NOTE/\n/IDA/4/A/\n/\n/JON/5/B//\n",
          "S5(R5.1(E5.1=IDA E5.2=4 E5.3=A) R5.1(E5.1=JON E5.2=5 E5.3=B))", "12@2:0 12@3:0 12@4:0"},
         // The next set begins though there is no "//", or one half of it.
         {"MSGID/LETTER/HUT/017\n\nRMKS/A//\n", "S1(E1.1=LETTER E1.2=HUT E1.3=017) S8(E8.1=A)", "5@1:0"},
         {"MSGID/LETTER/HUT/017/\nRMKS/A//\n", "S1(E1.1=LETTER E1.2=HUT E1.3=017) S8(E8.1=A)", "5@1:0"},
         {"MSGID/LETTER/HUT/017\n/RMKS/A//\n", "S1(E1.1=LETTER E1.2=HUT E1.3=017) S8(E8.1=A)",
          "5@1:0 3@2:2+4"},
         // Too many fields.
         {"MSGID/LETTER/HUT/017/ABC/\n/D//\nRMKS/A//\n", "S1(E1.1=LETTER E1.2=HUT E1.3=017) S8(E8.1=A)",
          "11@1:21+3"},
         {"MSGID/LETTER/HUT/017/ /\nRMKS/A//\n", "S1(E1.1=LETTER E1.2=HUT E1.3=017) S8(E8.1=A)", "11@1:21+1"},
         {"MSGID/LETTER/HUT/017/RMKS/A//\n", "S1(E1.1=LETTER E1.2=HUT E1.3=017)", "11@1:21+4"},
         {"GENTEXT/NEWS/SEE HTTP:/\n/RMKS/A//\nRMKS/B//\n",
          "S6(E6.1=NEWS E6.2=SEE HTTP:/\n/RMKS/A) S8(E8.1=B)", ""},
         // What goes on behind a set in several lines.
         {"TRAIL\nNORTH/ICE\n/3//\nRMKS/A//\n", "S3(E3.1? E3.2? E3.3?) S8(E8.1=A)", "12@1:0+5 3@2:1+9"},
         // These leave no tree.
         {head + "\nHUTS/A//\nTOP SECRET\n/ALPHA/B//\nRMKS/A//\n", "", "4@2:0+4=HUTS 4@3:0+10=TOP SECRET"},
         {head + "\n/017//\nRMKS/A//\n", "", "4@2:0+1=/ 34@2:0+1 3@2:2+5"},
         // Cut off.
         {head + "\nTRAIL/NORTH", headTree + " S3(E3.1=NORTH E3.2? E3.3?)", "5@2:0"},
         {head + "\nTRAIL/", headTree + " S3(E3.1? E3.2? E3.3?)", "5@2:0"},
         {head + "\nTRAIL/A/B/1/", headTree + " S3(E3.1=A E3.2=B E3.3=1)", "5@2:0"},
         {head + "\nTRAIL/A/B/1/X", headTree + " S3(E3.1=A E3.2=B E3.3=1)", "5@2:0"},
         {head + "\nTRAIL", headTree + " S3(E3.1? E3.2? E3.3?)", "5@2:0+5=TRAIL"},
         {head + "\nRMKS/A/", headTree + " S8(E8.1=A/)", "5@2:0"},
         {head + "\nWALKERS\n/NAME/AGE/NOTE\n/IDA", headTree + " S5(R5.1(E5.1=IDA E5.2= E5.3?))", "5@4:0"},
         {"MSG", "", "5@1:0+3=MSG"},
         {"\n", "", ""},
         {"", "", ""}});
}

TEST(Reading, LinesMayBeCutAndJoinedAnywhere) {
    const Letter letter;
    const std::string
        lines = "MSGID/LETTER/HUT REPORT/017//\nBEDS/9/MON/1/TUE/2//\n"
                "TRAIL/NORTH/ICE: ON THE\nBRIDGE/3//\nGENTEXT/NEWS/SEE HTTP://A\n/B 8//C//\nRMKS/X//",
        joined = boost::replace_all_copy(lines, "//\n", "//");
    const auto read = [&](const std::string& text) {
        ValidationErrors errors;
        std::string tree = TreeText(ParseMessage(text, letter.format, errors).tree.get());
        std::erase_if(tree, &Ascii::IsSpace);
        KeepLayoutFindings(errors, LayoutFindings::None);
        return tree + ErrorsText(errors);
    };
    const std::string tree = read(lines);
    ASSERT_EQ(tree, "S1(E1.1=LETTERE1.2=HUTREPORTE1.3=017)"
                    "S2(E2.1=9R2.2(E2.2=MONE2.3=1)R2.2(E2.2=TUEE2.3=2))"
                    "S3(E3.1=NORTHE3.2=ICE:ONTHEBRIDGEE3.3=3)S6(E6.1=NEWSE6.2=SEEHTTP://A/B8//C)S8(E8.1=X)");
    for (const std::string& text : {lines, joined}) {
        for (std::size_t place = 0; place <= text.size(); ++place) {
            if (text.substr(0, place).ends_with("8//")) continue;  // there, a line end does end the text
            for (const char* const lineEnd : {"\n", " \r\n\r\n"}) {
                const std::string cut = std::string(text).insert(place, lineEnd);
                EXPECT_EQ(read(cut), tree) << cut;
            }
        }
    }
}

TEST(Reading, FindingsAboutTheLayoutNameTheLinesThatGoOn) {
    const Letter letter;
    ExpectReadings(
        letter.format,
        {{"\n MSG\nID/LET\nTER/\nHUT/01\n\n7/\n/\nRMKS/A//\n", "S1(E1.1=LETTER E1.2=HUT E1.3=017) S8(E8.1=A)",
          "8@3:0 8@4:0 8@5:0 8@7:0 8@8:0"},
         {"MSG \nID \n/LETTER//", "S1(E1.1=LETTER E1.2? E1.3?)", "8@2:0"},
         {"BEDS/9/MON/1///  AMPN/A//RMKS/A/// NO SET//\n",
          "S2(E2.1=9 R2.2(E2.2=MON E2.3=1)) S996(E996.1=A) S8(E8.1=A/// NO SET)", "3@1:18+4 3@1:26+4"},
         // Blanks around the message and its sets, and at the ends of its lines.
         {" MSGID /LETTER//\n  RMKS /A//\n", "S1(E1.1=LETTER E1.2? E1.3?) S8(E8.1=A)", ""},
         {" \n  BEDS/9  \n/MON /1  \n//\nTRAIL/A/B  \n/1//",
          "S2(E2.1=9 R2.2(E2.2=MON  E2.3=1)) S3(E3.1=A E3.2=B E3.3=1)", ""},
         {"MSGID/  \nLETTER/ \n/017//", "S1(E1.1=LETTER E1.2? E1.3=017)", "8@2:0 12@2:0"},
         // A wrong value stands where it begins, and what follows in its own line.
         {"NAMES/A/ IDA \nBERG //\nMSGID/LET\nTER/HUT/017/ABC//",
          "S4(E4.1=A E4.2=IDA BERG) S1!(E1.1=LETTER E1.2=HUT E1.3=017)", "8@2:0 26@1:8+5 8@4:0 11@4:12+3"}});
}

TEST(Reading, AValueBelongsToTheFormatThatItsDescriptorNames) {
    const SampleMessage sample;
    ExpectReadings(sample.format, {{"ROAD/NAME:KINGSWAY//\n", "S9(E9.2=KINGSWAY)", ""},
                                   {"ROAD/NAME:A:B//\n", "S9(E9.2=A:B)", ""},
                                   {"ROAD/NO:E16//\n", "S9(E9.1=E16)", "13@1:5+6=NO"},
                                   {"ROAD/E16//\n", "S9(E9.1=E16)", "13@1:5+3="},
                                   {"ROAD/OLD ROAD:A:B//\n", "S9(E9.1=OLD ROAD:A:B)", ""},
                                   {"ROAD/-//\n", "S9(E9.1=-)", ""},
                                   {"ROAD/NAME:-//\n", "S9(E9.1=-)", ""}});
}

TEST(Reading, AColonBelongsToTheValueUnlessADescriptorStandsBeforeIt) {
    SampleMessage sample;
    DefinitionBuilder& build = sample.build;
    FieldFormat* const clock =
        build.DefineField("ClockType", build.fields.Pattern("[0-9]{2}:[0-9]{2}", 5, 5));
    FieldFormat* const time = build.DefineField("TimeType", build.fields.Pattern("[0-9]{4}", 4, 4));
    FieldFormat* const price = build.DefineField("PriceType", build.fields.Number("1", "999"));
    FieldFormat* const place = build.DefineField("PlaceType", build.fields.Pattern("[A-Z ]{3,9}", 3, 9));
    build.DefineSet("CLOCK", "Clock", {{"Time", {clock}}});
    build.DefineSet("WEATHER", "Weather", {{"Time", {time}}, {"Place", {place}}});
    build
        .DefineSet(
            "BUS", "Bus",
            {{.name = "TIME", .formats = {clock}, .inGroup = true},
             {.name = "PRICE", .formats = {price}, .inGroup = true, .justification = Justification::Right}})
        ->columnar = true;
    build.DefineSet("MEET", "Meet",
                    {{.name = "Meet", .formats = {price, clock, place}, .descriptors = {"KM", "", ""}}});
    build.DefineSet("BELL", "Bell", {{.name = "Time", .formats = {clock}, .descriptors = {"AT"}}});
    const MessageFormat& format =
        *build.Message("M", {build.Set("CLOCK", {.number = 1}), build.Set("WEATHER", {.number = 2}),
                             build.Set("BUS", {.number = 3}), build.Set("MEET", {.number = 4}),
                             build.Set("BELL", {.number = 5})});
    const std::string heads = "BUS\n/TIME   /PRICE\n";
    ExpectReadings(format,
                   {{"CLOCK/12:30//", "S1(E1.1=12:30)", ""},
                    {"CLOCK/AT:12:30//", "S1(E1.1=12:30)", "13@1:6+8=AT"},
                    {"CLOCK/12:3//", "S1(E1.1=12:3)", ""},  // what is wrong with a value, the tree shows
                    {"WEATHER/07:30/AT:HOME//", "S2(E2.1=07:30 E2.2=HOME)", "13@1:14+7=AT"},
                    {"WEATHER/0730:/ON TOP:HUT//", "S2(E2.1=0730: E2.2=ON TOP:HUT)", ""},
                    {"WEATHER/AT: - /  :HUT//", "S2(E2.1=- E2.2=  :HUT)", "13@1:8+6=AT"},
                    {heads + "/12:30  /    7\n/12:45  /   7://",
                     "S3(R3.1(E3.1=12:30 E3.2=7) R3.1(E3.1=12:45 E3.2=7:))", ""},
                    {heads + "/12:30  /KM:7\n/12:45  / KM:7//",
                     "S3(R3.1(E3.1=12:30 E3.2=7) R3.1(E3.1=12:45 E3.2=7))", "13@3:9+4=KM 13@4:9+5=KM"},
                    {"BUS\n/12:30  /    7//", "S3(R3.1(E3.1=12:30 E3.2=7))", "23@2:0"},
                    // Of several formats.
                    {"MEET/KM:7//", "S4(E4.1=7)", ""},
                    {"MEET/12:30//", "S4(E4.2=12:30)", ""},
                    {"MEET/12:HUT//", "S4(E4.2=12:HUT)", ""},
                    {"MEET/AT:12:30//", "S4(E4.2=12:30)", "13@1:5+8=AT"},
                    {"MEET/12:x//", "S4(E4.2=12:x)", ""},
                    // All have a descriptor.
                    {"BELL/AT:12:30//", "S5(E5.1=12:30)", ""},
                    {"BELL/12:30//", "S5(E5.1=12:30)", "13@1:5+5="},
                    {"BELL/12:x//", "S5(E5.1=12:x)", ""}});
}

TEST(Reading, AFindingAboutAValuePointsIntoTheTreeIfThereIsOne) {
    const SampleMessage sample;
    ValidationErrors errors;
    const ParseResult result =
        ParseMessage("MSGID//\nVEHICLE/VAN//\nSTOP/OSLO/121400//\nROAD/NO:E16//\n", sample.format, errors);
    ASSERT_EQ(ErrorsText(errors), "13@4:5+6=NO");
    EXPECT_EQ(errors[0].node->GetValue(), std::string("E16"));
    EXPECT_EQ(errors[0].automatNumber, 9u);
    EXPECT_EQ(errors[0].setOrdinal, 4u);
    EXPECT_EQ(errors[0].fieldOrdinal, 1u);

    errors.clear();
    EXPECT_FALSE(ParseMessage("ROAD/NO:E16//\nHUTS/X//\n", sample.format, errors).tree);
    EXPECT_EQ(errors[0].node, nullptr);
}

TEST(Reading, BlanksAroundJustifiedValuesAreNoPartOfThem) {
    const Letter letter;
    ExpectReadings(letter.format, {{"NAMES/IDA  /  BERG//\n", "S4(E4.1=IDA E4.2=BERG)", ""},
                                   {"NAMES/ IDA/BERG //\n", "S4(E4.1=IDA E4.2=BERG)", "25@1:6+4 26@1:11+5"},
                                   {"TRAIL/ A / /1//\n", "S3(E3.1= A  E3.2= E3.3=1)", ""}});
}

TEST(Reading, BlanksThatFillAColumnDoNotHideTheFormat) {
    SampleMessage sample;
    DefinitionBuilder& build = sample.build;
    FieldFormat* const number = build.DefineField("NumberType", build.fields.Number("1", "999"));
    FieldFormat* const word = build.DefineField("WordType", build.fields.Pattern("[A-Z]{1,3}", 1, 3));
    build
        .DefineSet("LIST", "List",
                   {{.name = "A", .formats = {number, word}, .inGroup = true},
                    {.name = "B", .formats = {word}, .inGroup = true}})
        ->columnar = true;
    ExpectReadings(
        *build.Message("M", {build.Set("LIST", {.number = 1})}),
        {{"LIST\n/A    /B\n/X    /Y\n/12   /Z//\n", "S1(R1.1(E1.2=X E1.3=Y) R1.1(E1.1=12 E1.3=Z))", ""}});
}

TEST(Reading, ValuesKeepNoCharacterThatATreeCannotHold) {
    const Letter letter;
    using namespace std::string_literals;
    ExpectReadings(letter.format, {{"NAMES/A\0B/C//\n\0\0"s,
                                    "S4(E4.1=A\xEF\xBF\xBD"
                                    "B E4.2=C)",
                                    ""}});
}

TEST(Reading, LinesThatNoSetFitsCanBeKept) {
    const Letter letter;
    ExpectReadings(
        letter.format,
        {{"MSGID/LETTER//\nTOP SECRET: ALPHA\nHUTS/A/B:C\nD//\nX//\nRMKS/A//\n",
          "S1(E1.1=LETTER E1.2? E1.3?) S995(E995.1=SECRET: ALPHA) S995(E995.1=A/B:C\nD) S995(E995.1?) "
          "S8(E8.1=A)",
          "12@2:0+4"},
         {"MSGID/LETTER// X/B/C/// RMKS/A//", "S1(E1.1=LETTER E1.2? E1.3?) S995(E995.1=B/C/) S8(E8.1=A)",
          "3@1:16+1 3@1:25+4"},
         {"MSGID/LETTER//\nTOP SECRET", "S1(E1.1=LETTER E1.2? E1.3?) S995(E995.1=SECRET)",
          "5@2:0+10=TOP SECRET"}},
        true);
    ValidationErrors errors;
    const ParseResult result = ParseMessage("MSGID/A//\n TOP SECRET\nHUTS/A//\n//\n", letter.format, errors,
                                            {.acceptUnrecognised = true});
    EXPECT_EQ(result.tree->next->GetText(), "TOP");
    EXPECT_EQ(result.tree->next->next->GetText(), "HUTS");
    EXPECT_EQ(result.tree->next->next->next->GetText(), "") << "a marker is no word";
}

TEST(Reading, APartOfAMessageBeginsWithOneOfItsOwnSets) {
    const SampleMessage sample;
    const struct {
        std::string_view text;
        int first, last;
        std::string_view tree, errors;
    } cases[] = {
        {"ROAD/NR:E16//\nAMPN/X//\n", 7, 10, "S9(E9.1=E16) S996(E996.1=X)", ""},
        {"ROAD/NR:E16//\n", 4, 8, "", "34@1:0+13=ROAD"},
        {"ROAD/NR:E16//AMPN/X//\n", 4, 8, "", "3@1:14+4 34@1:0+13=ROAD"},
        {"ROAD/NR:E16//\n", 4, 0, "S9(E9.1=E16)", ""},
        {"ROAD/NR:E16//\n", 7, 8, "S9(E9.1=E16)", ""},  // no set has these numbers
    };
    for (const auto& c : cases) {
        ValidationErrors errors;
        const ParseResult result = ParseMessage(c.text, sample.format, errors, {c.first, c.last});
        EXPECT_EQ(TreeText(result.tree.get()), c.tree) << c.first;
        EXPECT_EQ(ErrorsText(errors), c.errors) << c.first;
    }
}

/// The place of each node, as line:column+length.
std::string Places(NodeLocations& locations, const Dunex::Engine::MtfNode* first) {
    std::string text;
    for (const auto* node = first; node; node = node->next) {
        const NodeLocation place = locations.Find(node);
        text += (node == first ? "" : " ") + std::to_string(place.line) + ':' + std::to_string(place.column) +
                '+' + std::to_string(place.length);
        if (node->GetFirstChild()) text += '(' + Places(locations, node->GetFirstChild()) + ')';
    }
    return text;
}

TEST(Reading, NodesKnowTheirPlacesInTheText) {
    const Letter letter;
    const struct {
        const MessageFormat& format;
        std::string_view text, places;
    } cases[] = {
        // Of a field the columns of its first character, from 1, and how many follow it.
        {letter.format, "\nMSGID/LETTER/A//\n", "2:0+16(2:7+5 2:14+0 0:0+0)"},
        // A set of several lines has 1 in place of the column, and the length of its lines.
        {letter.format, "BEDS/9/MON/1\n/TUE/2//\n", "1:1+20(1:6+0 1:8+3(1:8+2 1:12+0) 2:2+3(2:2+2 2:6+0))"},
        // A text of several lines stands in the last of them, with its column in the first.
        {letter.format, "GENTEXT\n/NEWS/A\nB//\n", "2:1+16(2:2+3 3:7+2)"},
        {letter.format, "TRAIL/NORTH/A\nB/3//\n", "1:1+16(1:7+4 2:13+2 2:3+0)"},
        // What a row lacks would stand behind it.
        {letter.format, "WALKERS\n/NAME/AGE/NOTE\n/IDA\n/JON/4//\n",
         "2:1+14(3:2+4(3:2+2 3:5+0 0:0+0) 4:2+4(4:2+2 4:6+0 0:0+0))"},
        {letter.sample.format, "VEHICLE/VAN//\nSTOP/OSLO/121400//\n",
         "1:0+13(1:0+13(1:9+2 0:0+0) 2:0+18(2:0+18(2:6+3 2:11+5)))"},
    };
    for (const auto& c : cases) {
        ValidationErrors errors;
        const ParseResult result = ParseMessage(c.text, c.format, errors);
        EXPECT_EQ(Places(*result.locations, result.tree.get()), c.places) << c.text;
    }
}

using Sets = std::vector<std::string>;

/// The sets of a tree in their order, each with all its values.
void CollectSets(const Dunex::Engine::MtfNode* first, Sets& sets) {
    for (const auto* node = first; node; node = node->next) {
        if (node->GetKind() == Dunex::Engine::MtfNodeKind::Set) sets.emplace_back();
        if (const char* value = node->GetValue()) sets.back().append("/").append(value);
        CollectSets(node->GetFirstChild(), sets);
    }
}

class SampleMessages : public testing::TestWithParam<const char*> {
protected:
    SampleMessages() : text_(SampleStandard::Message(GetParam() + std::string(".txt")) + "\n") {
        for (std::size_t end = 0; end < text_.size();) {
            const std::size_t begin = std::exchange(end, text_.find("//\n", end) + 3);
            lines_.push_back(text_.substr(begin, end - begin));
        }
    }

    /// A message is named by the first field of its first set.
    ParseResult Parse(const std::string& text, bool keepUnrecognised = false) {
        errors_.clear();
        const std::string name = text_.substr(6, text_.find('/', 6) - 6);
        return ParseMessage(text, standard_.Format(name), errors_, {.acceptUnrecognised = keepUnrecognised});
    }
    /// The sets of a text that has a tree.
    Sets ReadSets(const std::string& text) {
        Sets sets;
        CollectSets(Parse(text).tree.get(), sets);
        return sets;
    }
    static std::string Join(const Sets& lines) {
        return std::accumulate(lines.begin(), lines.end(), std::string());
    }

    SampleStandard standard_;
    const std::string text_;
    Sets lines_;  ///< the text, set by set
    ValidationErrors errors_;
};

INSTANTIATE_TEST_SUITE_P(Reading, SampleMessages,
                         testing::Values("hut-report", "hut-report-closed", "bed-request", "supply-order"));

TEST_P(SampleMessages, HaveTheSameTreeAsTheirXml) {
    const ParseResult fromText = Parse(text_);
    EXPECT_EQ(ErrorsText(errors_), "");
    EXPECT_EQ(fromText.form, MessageForm::Text);
    const ParseResult fromXml = Parse(SampleStandard::Message(GetParam() + std::string(".xml")));
    EXPECT_EQ(fromXml.form, MessageForm::Xml);
    EXPECT_EQ(TreeText(fromText.tree.get()), TreeText(fromXml.tree.get()));
}

TEST_P(SampleMessages, KeepTheirOtherSetsWhenSomeAreMissingOrOutOfOrder) {
    const Sets all = ReadSets(text_);
    ASSERT_EQ(all.size(), lines_.size());
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        Sets lines = lines_, sets = all;
        lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(i));
        sets.erase(sets.begin() + static_cast<std::ptrdiff_t>(i));
        EXPECT_EQ(ReadSets(Join(lines)), sets) << "without " << lines_[i];
        for (std::size_t j = 0; j < i; ++j) {
            lines = lines_, sets = all;
            std::swap(lines[i], lines[j]);
            std::swap(sets[i], sets[j]);
            EXPECT_EQ(ReadSets(Join(lines)), sets) << lines_[i] << "for " << lines_[j];
        }
    }
}

TEST_P(SampleMessages, KeepTheirWholeSetsWhenTheyAreCut) {
    const Sets all = ReadSets(text_);
    std::size_t whole = 0, nextEnd = lines_[0].size() - 1;
    for (std::size_t length = 1; length < text_.size(); ++length) {
        if (length == nextEnd && ++whole < lines_.size()) nextEnd += lines_[whole].size();
        const Sets sets = ReadSets(text_.substr(0, length));
        EXPECT_TRUE(!sets.empty() || !errors_.empty()) << length;
        ASSERT_GE(sets.size(), whole) << length;
        EXPECT_TRUE(std::equal(all.begin(), all.begin() + static_cast<std::ptrdiff_t>(whole), sets.begin()))
            << length;
    }
}

TEST_P(SampleMessages, HaveATreeOrAFindingWhateverHappensToThem) {
    const std::string_view pieces[] = {
        "/", "//", "\n",   "//\n", "\r",         "",  "",
        ":", " ",  "\x7F", "AMPN", "MATERIAL\n", "X", std::string_view("\0", 1)};
    std::mt19937 random(11);
    for (int run = 0; run < 1000; ++run) {
        std::string text = text_;
        for (int change = 0; change < 1 + run % 5; ++change) {
            const std::size_t place = random() % text.size();
            text.replace(place, random() % 8, pieces[random() % std::size(pieces)]);
        }
        for (const bool keepUnrecognised : {false, true}) {
            const ParseResult result = Parse(text, keepUnrecognised);
            ASSERT_TRUE(result.tree || !errors_.empty()) << text;
        }
    }
}

}  // namespace
