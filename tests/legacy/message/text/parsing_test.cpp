#include <algorithm>

#include <dunex/functions.h>
#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "api/tree/tree_text.h"
#include "legacy/message/describe_findings.h"
#include "legacy/message/sample_messages.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

using Parsing = SampleMessages;

TEST_F(Parsing, ReadsEveryTextOfTheSampleCatalogueWithoutFindings) {
    struct Case {
        const char *file, *id, *className;
    };
    const Case cases[] = {
        {"arrival-short.txt", "ARRIVAL", "HARBOR"},   {"arrival.txt", "ARRIVAL", "HARBOR"},
        {"berth-order.txt", "BERTH ORDER", "HARBOR"}, {"notice.txt", "NOTICE", "HARBOR"},
        {"tide-table.txt", "TIDE TABLE", "HARBOR"},   {"coast-notice.txt", "NOTICE", "COAST"},
        {"weather.txt", "WEATHER", "COAST"},          {"pilot-form.txt", "PILOT FORM", "FORMS"},
    };
    for (const Case& c : cases) {
        const OpenMessage message = Open(c.id, c.className);
        std::vector<Finding> found;
        ValidateOptions all;
        all.rules = true;
        EXPECT_EQ(ValidateText(message, Sample(c.file), all, found), 0) << c.file;
        EXPECT_EQ(Describe(found), "") << c.file;

        OwnedTree tree;
        EXPECT_EQ(ParseText(message, Sample(c.file), {}, found, tree), 0) << c.file;
        EXPECT_EQ(TreeText(tree.get()).find('!'), std::string::npos) << c.file;
    }
}

constexpr char kOrder[] = "MSGID/BERTH ORDER/HARBOR OFFICE/017/JUN//\nSHIP/SEA CAT/OYAB2//\n";

TEST_F(Parsing, MakesATreeOrSaysWhyThereIsNone) {
    struct Case {
        std::string text;
        const char *tree, *found;
        int status;
        ParseOptions options = {};
    };
    const std::string order = kOrder;
    const std::string head = "S2(E2.1=BERTH ORDER E2.2=HARBOR OFFICE E2.3=017 E2.4=JUN) "
                             "S3(E3.1=SEA CAT E3.2=OYAB2 E3.3? E3.4?)";
    const Case cases[] = {
        {"", "", "", 0},
        {"\n\n", "", "", 0},
        {order + "BERTH/N07/PORT//", " S4(V4.1=N07 E4.3=PORT)", "", 0},
        // forced values tell one row from another, also when the first one is not there
        {order + "TIME/DEPARTURE/161430Z/JUN//", " S7(E7.1=DEPARTURE V7.2=161430Z E7.3=JUN)", "", 0},
        // only a validation finds fault with values
        {order + "TIME/MIDNIGHT/161430Z/JUN//", " S6(E6.1!=MIDNIGHT V6.2=161430Z E6.3=JUN)", "", 0},
        {order + "BERTH/N07/PORT//",
         " S4(C4.1(P4.1.1=N P4.1.2=07) E4.3=PORT)",
         "",
         0,
         {.buildComponents = true}},
        {order + "BERTH/N07/PORT//\nSHIP/MIA//", " S4(V4.1=N07 E4.3=PORT) S3!(E3.1=MIA E3.2? E3.3? E3.4?)",
         "34 line 4 SHIP", 20010},
        // a descriptor that the field does not have is text
        {order + "BERTH/N07/AT:PORT//", " S4(V4.1=N07 E4.3!=AT:PORT)", "13 line 3 BERTH.2", 20003},
        {order + "RMKS/\nONE//", " S998(E998.1=ONE)", "", 0},
        {order + "RMKS/\n/ONE//", " S998(E998.1=\n/ONE)", "", 0},
        {order + "PARTY/TONIGHT//", "", "28 line 3 PARTY", 20001},
        {order + "PARTY/TONIGHT//",
         " S995(E995.1=TONIGHT)",
         "60 line 3 UNRECOG",
         20003,
         {.keepUnrecognised = true, .reportWarnings = true}},
        // words between sets and behind one leave the next set alone
        {order + "HELLO\nTHERE\nBERTH/N07/PORT// SEE YOU\nRMKS/A//",
         " S995(E995.1=\nTHERE) S4(V4.1=N07 E4.3=PORT) S995(E995.1?) S998(E998.1=A)",
         "60 line 3 UNRECOG, 60 line 5 UNRECOG",
         20003,
         {.keepUnrecognised = true, .reportWarnings = true}},
        {order + "/LOST\nRMKS/A//",
         " S995(E995.1?) S998(E998.1=A)",
         "60 line 3 UNRECOG",
         20003,
         {.keepUnrecognised = true, .reportWarnings = true}},
        {order + "BERTH/N07/PORT//PARTY/TONIGHT//RMKS/A//",
         " S4(V4.1=N07 E4.3=PORT) S995(E995.1=TONIGHT) S998(E998.1=A)",
         "60 line 3 UNRECOG",
         20003,
         {.keepUnrecognised = true, .reportWarnings = true}},
        {order + "//SIGNED//",
         " S995(E995.1?)",
         "60 line 3 UNRECOG",
         20003,
         {.keepUnrecognised = true, .reportWarnings = true}},
        // without its end a set is there, and the finding names the line that lacks it
        {order + "BERTH/N07/PORT", " S4(V4.1=N07 E4.3=PORT)", "5 line 3 BERTH", 20003},
        {order + "BERTH/N07\n/PORT/\n\nRMKS/A//", " S4(V4.1=N07 E4.3=PORT) S998(E998.1=A)", "5 line 4 BERTH",
         20003},
    };
    const OpenMessage message = Open("BERTH ORDER", "HARBOR");
    for (const Case& c : cases) {
        std::vector<Finding> found;
        OwnedTree tree;
        EXPECT_EQ(ParseText(message, c.text, c.options, found, tree), c.status) << c.text;
        EXPECT_EQ(Describe(found), c.found) << c.text;
        EXPECT_EQ(TreeText(tree.get()), *c.tree ? head + c.tree : "") << c.text;
    }
}

TEST_F(Parsing, CutsRowsWithoutMarkersBetweenTheirCells) {
    Mission::File file = SampleCatalogue();
    std::ranges::find(file.sets, "TIDE", &Mission::Set::id)->columnHeader = " DAY HOUR MINUTE HEIGHT";
    const OpenedCatalogue catalogue(file);
    const OpenMessage message = Open("TIDE TABLE", "HARBOR", catalogue);
    const std::string begin = "MSGID/TIDE TABLE/HARBOR OFFICE/017/JUN//\nTIDE\n DAY HOUR MINUTE HEIGHT\n";
    std::vector<Finding> found;
    OwnedTree tree;
    EXPECT_EQ(ParseText(message, begin + "/16 14  30       1.2//", {}, found, tree), 0);
    EXPECT_EQ(TreeText(tree->next), "S3(R3.1(E3.1=16 E3.2=14 E3.3=30 E3.4=1.2))");
    ValidateText(message, begin + "/16 14  30       1.2 LOW//", {.values = true}, found);
    EXPECT_EQ(Describe(found), "11 line 4 TIDE.5");
}

TEST_F(Parsing, TakesTheBlanksOfACellOffAlsoWhereACompositeFieldHasNoValue) {
    Mission::File file = SampleCatalogue();
    const auto cellsOf = [&](const char* set) -> auto& {
        return std::ranges::find(file.sets, set, &Mission::Set::id)->alternatives;
    };
    Mission::Alternative& minute = cellsOf("TIDE")[2];
    const int position = minute.position;
    minute = cellsOf("WASTE").front();
    minute.position = position;
    minute.justification = 'R';
    minute.occurrence = 'O';
    const OpenedCatalogue catalogue(file);
    std::vector<Finding> found;
    OwnedTree tree;
    ParseText(Open("TIDE TABLE", "HARBOR", catalogue),
              "MSGID/TIDE TABLE/HARBOR OFFICE/017/JUN//\nTIDE\n/DAY/HOUR/MINUTE/HEIGHT\n"
              "/16 /14  /  120T/   1.2\n/16 /20  /     -/   3.1//",
              {.buildComponents = true}, found, tree);
    EXPECT_EQ(TreeText(tree->next), "S3(R3.1(E3.1=16 E3.2=14 C3.3(P3.3.1=120 P3.3.2=T) E3.4=1.2) "
                                    "R3.1(E3.1=16 E3.2=20 C3.3(P3.3.1?=- P3.3.2?) E3.4=3.1))");
}

TEST_F(Parsing, ComparesFixedValuesWithEachRowOfATable) {
    Mission::File file = SampleCatalogue();
    Mission::Message& arrival = *std::ranges::find(file.messages, "ARRIVAL", &Mission::Message::id);
    arrival.defaults.push_back({.setNumber = 13, .fieldNumber = 3, .operatorCode = '!', .value = "MATE"});
    const std::string heads = "/NAME                /BORN";  // none for the last column
    std::ranges::find(file.sets, "CREW", &Mission::Set::id)->columnHeader = heads;
    const OpenedCatalogue catalogue(file);
    const std::string begin = "MSGID/ARRIVAL/SEA CAT//\nSHIP/SEA CAT/OYAB2//\nTIME/ARRIVAL/161430Z/JUN//\n"
                              "CREW\n" +
                              heads + "\n/EVA                 /2002\n/MIA                 /2001/MATE   ";
    for (const auto& [task, expected] : {std::pair("MATE", ""), std::pair("CAPTAIN", "20 line 4 CREW.9")}) {
        std::vector<Finding> found;
        ValidateText(Open("ARRIVAL", "HARBOR", catalogue),
                     begin + "\n/JON BERG            /1988/" + task + "//",
                     {.sequence = true, .values = true}, found);
        EXPECT_EQ(Describe(found), expected);
    }
}

TEST_F(Parsing, WritesUnrecognisedSetsAsTheyWere) {
    const OpenMessage message = Open("BERTH ORDER", "HARBOR");
    for (const char* const set :
         {"PARTY/TONIGHT//", "PARTY//", "PARTY/-//", "1LIST\n/A/B\n/1/2//", "//SIGNED//", "//BY/ANN//"}) {
        std::vector<Finding> found;
        OwnedTree tree;
        const std::string text = std::string(kOrder) + set;
        EXPECT_EQ(ParseText(message, text, {.keepUnrecognised = true}, found, tree), 20003);
        std::string written;
        EXPECT_EQ(FormatText(message.grammar, tree.get(), false, written), 0);
        EXPECT_EQ(written, text);
        found.clear();
        ValidateTree(message, tree.get(), kCheckStructure, 0, 0, 0, found);
        EXPECT_EQ(found.size(), 1u) << set;
    }
}

TEST_F(Parsing, LetsInformationStandBehindSetsOfOneLevel) {
    const OpenMessage message = Open("BERTH ORDER", "HARBOR");
    const struct {
        const char *more, *found;
    } cases[] = {
        {"MORE/A//\nBERTH/N07/PORT//\nMORE/B//\nNARR/C//\nRMKS/D//", ""},
        {"MORE/A//\nMORE/B//", "34 line 0 MORE"},
        {"MORE/A//\nNARR/B//\nMORE/C//", "34 line 0 MORE"},
        {"RMKS/A//\nBERTH/N07/PORT//", "34 line 0 BERTH"},
    };
    for (const auto& c : cases) {
        std::vector<Finding> found;
        OwnedTree tree;
        EXPECT_EQ(ParseText(message, kOrder + std::string(c.more), {}, found, tree), *c.found ? 20010 : 0);
        found.clear();
        EXPECT_EQ(ValidateTree(message, tree.get(), kCheckStructure, 0, 0, 0, found), 0);
        EXPECT_EQ(Describe(found), c.found) << c.more;
    }
}

TEST_F(Parsing, TellsWhatIsMissingWithItsSegment) {
    Mission::File file = SampleCatalogue();
    Mission::Message& order = *std::ranges::find(file.messages, "BERTH ORDER", &Mission::Message::id);
    for (Mission::Row& row : order.rows)
        if (row.repetition == 'I') row.occurrence = 'M';  // a choice that must be made
    const OpenedCatalogue catalogue(file);
    std::string arrival = Sample("arrival.txt");
    const std::size_t begin = arrival.find("CARGO/NORTH"), end = arrival.find("CREW");
    arrival.erase(begin, end - begin);
    const struct {
        const char* id;
        std::string text, found;
    } cases[] = {
        {"BERTH ORDER", kOrder, "30 line 0 BERTH, segment 0, set 0"},
        {"ARRIVAL", "MSGID/ARRIVAL/SEA CAT/017/JUN//\nTIME/ARRIVAL/161430Z/JUN//",
         "30 line 0 SHIP, segment 0, set 0"},
        {"ARRIVAL", arrival, "32 line 0 CARGO, segment 10, set 0"},
    };
    const auto describe = [](const std::vector<Finding>& found) {
        return Describe(found) + ", segment " + std::to_string(found.at(0).segment) + ", set " +
               std::to_string(found.at(0).set_ordinal);
    };
    for (const auto& c : cases) {
        const OpenMessage message = Open(c.id, "HARBOR", catalogue);
        std::vector<Finding> found;
        OwnedTree tree;
        ParseText(message, c.text, {}, found, tree);
        EXPECT_EQ(describe(found), c.found);
        found.clear();
        ValidateTree(message, tree.get(), kCheckStructure | kReportAllErrors, 0, 0, 0, found);
        EXPECT_EQ(describe(found), c.found);
    }
}

int CountSets(const MtfNode* first) {
    int count = 0;
    for (const auto* node = first; node; node = node->next) {
        count += node->GetKind() == MtfNodeKind::Set ? 1 : CountSets(node->GetFirstChild());
    }
    return count;
}

TEST_F(Parsing, KeepsEverySetOfADamagedTextOrSaysThatItCannotBeRead) {
    const OpenMessage message = Open("ARRIVAL", "HARBOR");
    const std::string text = Sample("arrival.txt");
    std::vector<std::string> sets;
    for (std::size_t begin = 0, end; (end = text.find("//\n", begin)) != std::string::npos; begin = end + 3) {
        sets.push_back(text.substr(begin, end + 3 - begin));
    }
    const auto expectAll = [&](const std::string& damaged, int count) {
        std::vector<Finding> found;
        OwnedTree tree;
        const int status = ParseText(message, damaged, {}, found, tree);
        EXPECT_EQ(status == 20001, !tree) << damaged;
        EXPECT_TRUE(status == 0 || !found.empty()) << damaged;
        EXPECT_TRUE(!tree || !count || CountSets(tree.get()) == count) << damaged;
    };
    const int count = static_cast<int>(sets.size());
    for (std::size_t i = 0; i < sets.size(); ++i) {
        for (std::size_t k = i; k < sets.size(); ++k) {
            std::vector<std::string> changed = sets;
            std::swap(changed[i], changed[k]);
            std::string joined;
            for (const std::string& set : changed) joined += set;
            expectAll(joined, count);
            if (i == k) expectAll(joined.erase(joined.find(sets[i]), sets[i].size()), count - 1);
        }
    }
    for (std::size_t length = 1; length < text.size(); ++length) expectAll(text.substr(0, length), 0);
}

TEST_F(Parsing, ChecksWhatItIsAskedFor) {
    const std::string text =
        std::string(kOrder) + "TIME/MIDNIGHT/161430Z/JUN//\nSHIP/MIA/1//\nBERTH/N07/PORT//";
    const OpenMessage message = Open("BERTH ORDER", "HARBOR");
    const auto check = [&](const ValidateOptions& options) {
        std::vector<Finding> found;
        const int status = ValidateText(message, text, options, found);
        return status == 0 ? Describe(found) : std::to_string(status);
    };
    EXPECT_EQ(check({}), "");
    EXPECT_EQ(check({.sequence = true}), "34 line 4 SHIP");
    EXPECT_EQ(check({.values = true}), "20 line 3 TIME.1, 15 line 4 SHIP.2");
    EXPECT_EQ(check({.rules = true}), "20 line 3 TIME.1, 15 line 4 SHIP.2, 34 line 4 SHIP");
    EXPECT_EQ(check({.rules = true, .stopAtFirst = true}), "20 line 3 TIME.1");
    EXPECT_EQ(check({.firstSet = 8, .sequence = true}), "-13");
    EXPECT_EQ(check({.firstSet = 3, .lastSet = 2, .sequence = true}), "-14");
}

TEST_F(Parsing, BreaksNoRulesWhereALineMayBeTheSetThatTheyAskFor) {
    const OpenMessage message = Open("BERTH ORDER", "HARBOR");
    const std::string time = "TIME/ARRIVAL/161430Z/JUN//";
    for (const auto& [more, expected] :
         {std::pair(time, "35 line 0 "), std::pair(time + "/", "3 line 3 TIME, 35 line 0 "),
          std::pair("BERHT/N07/PORT//\n" + time, "60 line 3 UNRECOG")}) {
        std::vector<Finding> found;
        ValidateText(message, kOrder + more, {.keepUnrecognised = true, .rules = true}, found);
        EXPECT_EQ(Describe(found), expected) << more;
    }
}

TEST_F(Parsing, PassesOverRulesThatCannotBeJudged) {
    Mission::File file = SampleCatalogue();
    for (Mission::Message& message : file.messages) {
        if (message.id == "NOTICE") message.rules = "(99)M\n(1)M\n";
    }
    const OpenedCatalogue catalogue(file);
    std::vector<Finding> found;
    EXPECT_EQ(ValidateText(Open("NOTICE", "HARBOR", catalogue), Sample("notice.txt"), {.rules = true}, found),
              0);
    EXPECT_EQ(Describe(found), "35 line 0 ");
}

TEST_F(Parsing, LetsRulesChooseBetweenThePlacesOfASet) {
    Mission::File file = SampleCatalogue();
    Mission::Message& notice = *std::ranges::find(file.messages, "NOTICE", &Mission::Message::id);
    notice.rows = {{.id = "REF", .className = "HARBOR", .occurrence = 'O', .repetition = '-'},
                   {.id = "TOPIC", .className = "HARBOR", .occurrence = 'O', .repetition = '-'},
                   {.id = "REF", .className = "HARBOR", .occurrence = 'O', .repetition = '-'},
                   {.id = "SHIP", .className = "HARBOR", .occurrence = 'O', .repetition = '-'}};
    const struct {
        const char* rules;
        int row;
        const char* found;
    } cases[] = {
        {"", 3, ""},
        {"(3)P\n", 5, ""},
        {"(3)F1 A \"B\"\n(5)F1 A \"A\"\n", 5, ""},
        {"(3)F1 A \"B\"\n(5)F1 A \"C\"\n", 3, "35 line 2 REF.1"},
    };
    for (const auto& c : cases) {
        notice.rules = c.rules;
        const OpenedCatalogue catalogue(file);
        const OpenMessage message = Open("NOTICE", "HARBOR", catalogue);
        // Other sets may stand behind it.
        for (const char* const more : {"", "\nSHIP/SEA CAT/OYAB2//", "\nRMKS/A//"}) {
            const std::string text =
                std::string("MSGID/NOTICE/HARBOR OFFICE/017/JUN//\nREF/A/ARRIVAL//") + more;
            std::vector<Finding> found;
            OwnedTree tree;
            ParseText(message, text, {}, found, tree);
            EXPECT_EQ(tree->next->GetProd(), c.row) << c.rules << more;
            ValidateText(message, text, {.rules = true}, found);
            EXPECT_EQ(Describe(found), c.found) << c.rules << more;
        }
    }
}

TEST_F(Parsing, KeepsABrokenRuleThatIsLeftOutForALaterPlacement) {
    Mission::File file = SampleCatalogue();
    Mission::Message& notice = *std::ranges::find(file.messages, "NOTICE", &Mission::Message::id);
    notice.rows.assign(4, {.id = "REF", .className = "HARBOR", .occurrence = 'O', .repetition = '-'});
    // Five of the six placements use up what judging may cost.
    const std::string half = '"' + std::string(4'900'000, 'A') + '"';
    notice.acnConditions = half + " ++ " + half + " = \"A\";";
    const OpenedCatalogue catalogue(file);
    std::vector<Finding> found;
    ValidateText(Open("NOTICE", "HARBOR", catalogue),
                 "MSGID/NOTICE/HARBOR OFFICE/017/JUN//\nREF/A/ARRIVAL//\nREF/B/ARRIVAL//", {.rules = true},
                 found);
    EXPECT_EQ(Describe(found), "36 line 0 ");
}

TEST_F(Parsing, BreaksTheSameRulesAsItsTree) {
    Mission::File file = SampleCatalogue();
    for (Mission::Message& message : file.messages) {
        // A field with a descriptor, a table with blanks, a segment in a segment
        if (message.id == "ARRIVAL")
            message.rules =
                "(4)F4 ?< R-39\n(4)F4 ?< R-40\n(9)F2 ?< R-60\n(9)F2 > 1980\n(8)M ([7]F2@)\n(6S)P\n";
    }
    const OpenedCatalogue catalogue(file);
    const OpenMessage message = Open("ARRIVAL", "HARBOR", catalogue);
    const auto places = [](const std::vector<Finding>& found) {
        std::string text;
        for (const Finding& finding : found) {
            text += finding.segment ? "s" + std::to_string(finding.segment) + ' '
                                    : std::to_string(finding.set_ordinal) + '.' +
                                          std::to_string(finding.field_number) + ' ';
        }
        return text;
    };
    std::vector<Finding> ofText, ofTree;
    ValidateText(message, Sample("arrival.txt"), {.rules = true}, ofText);
    OwnedTree tree;
    ParseText(message, Sample("arrival.txt"), {}, ofTree, tree);
    ofTree.clear();
    ValidateTree(message, tree.get(), kCheckStructure | kCheckRules | kReportAllErrors, 0, 0, 0, ofTree);
    EXPECT_EQ(places(ofText), "4.4 13.2 13.5 13.8 13.2 s7 s8 s6 s10 ");
    EXPECT_EQ(places(ofTree), places(ofText));
}

TEST_F(Parsing, FindsTheTreeOfARightTextRight) {
    Mission::File file = SampleCatalogue();
    // A group that repeats, and may be passed over, stands in front of a name.
    std::ranges::find(file.sets, "HOLD", &Mission::Set::id)->alternatives = {
        {.fieldId = "0016/001", .className = "HARBOR", .position = 1, .occurrence = 'S', .repeated = '*'},
        {.fieldId = "0007/001", .className = "HARBOR", .position = 2, .occurrence = 'M'}};
    Mission::Message& arrival = *std::ranges::find(file.messages, "ARRIVAL", &Mission::Message::id);
    arrival.rules.clear();
    arrival.acnConditions.clear();
    arrival.defaults.push_back({.setNumber = 4, .fieldNumber = 3, .operatorCode = '!', .value = "HAMBURG"});
    const OpenedCatalogue catalogue(file);
    const OpenMessage message = Open("ARRIVAL", "HARBOR", catalogue);
    const std::string begin = "MSGID/ARRIVAL/SEA CAT//\nSHIP/SEA CAT/OYAB2",
                      time = "//\nTIME/ARRIVAL/161430Z/JUN//";
    const struct {
        const char *port, *more, *found;
    } cases[] = {
        {"", "", ""},
        {"/HAMBURG", "\nHOLD/FRONT//\nCARGO/IDA BERG/TIMBER/3T//", ""},
        {"/HELSINGØR", "", "20 line 0 SHIP.3"},
    };
    for (const auto& c : cases) {
        std::vector<Finding> found;
        OwnedTree tree;
        ParseText(message, begin + c.port + time + c.more, {}, found, tree);
        found.clear();
        ValidateTree(message, tree.get(),
                     kCheckStructure | kCheckValues | kCheckRequiredFields | kReportAllErrors, 0, 0, 0,
                     found);
        EXPECT_EQ(Describe(found), c.found) << c.port << c.more;
    }
}

}  // namespace
