#include <dunex/functions.h>
#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "api/tree/tree_text.h"
#include "examples/catalogue/describe.h"
#include "legacy/message/describe_findings.h"
#include "legacy/message/processing.h"
#include "support/opened_catalogue.h"

// Classes of messages may mark fields, ends of sets and further lines in any way.

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

Mission::File CatalogueWith(const Mission::Class& markers) {
    Mission::File file;
    file.id = "2024010101";
    Mission::Field below = Mission::FreeText("0003/001", "TEXT BELOW ITS TOPIC");
    below.kind = 'B';

    file.fields = {Mission::Elemental("0001/001", "WORD", 1, 5, Mission::kLetters, 'S'),
                   Mission::FreeText("0002/001", "TEXT"), below};
    const std::string marker(1, markers.fieldMarker);
    file.sets = {
        {.id = "PAIR",
         .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0001/001", .position = 2, .occurrence = 'O', .descriptor = "OF"}}},
        {.id = "TABLE",
         .type = 2,
         .columnHeader = marker + "LEFT " + marker + "RIGHT",
         .alternatives = {{.fieldId = "0001/001", .justification = 'L', .position = 1, .occurrence = 'M'},
                          {.fieldId = "0001/001", .justification = 'R', .position = 2, .occurrence = 'O'}}},
        {.id = "MORE",
         .type = 1,
         .alternatives = {{.fieldId = "0002/001", .position = 1, .occurrence = 'M'}}},
        {.id = "NOTE",
         .type = 1,
         .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0003/001", .position = 2, .occurrence = 'M'}}},
    };
    file.messages = {{.id = "TRY",
                      .rows = {{.id = "PAIR", .position = 1, .occurrence = 'M', .repetition = '*'},
                               {.id = "TABLE", .position = 2, .occurrence = 'O', .repetition = '-'},
                               {.id = "NOTE", .position = 3, .occurrence = 'O', .repetition = '-'}}}};
    file.classes = {markers};
    Mission::Class& messageClass = file.classes.front();
    messageClass.name = messageClass.setInformationClass = messageClass.messageInformationClass = "TEST";
    messageClass.setInformation = "MORE";
    messageClass.messageInformation = "RMKS";
    messageClass.maximumLineLength = 20;
    messageClass.characterClasses = Mission::CommonCharacters();
    SetClass(file, "TEST");
    return file;
}

TEST(Markers, AreThoseOfTheClassWhenMessagesAreReadAndWritten) {
    const struct {
        Mission::Class markers;
        std::string text;
    } cases[] = {
        {{.fieldMarker = '/', .noDataMarker = '-', .descriptorMarker = ':', .endOfSetMarker = "//"},
         "PAIR/A/OF:B//\nMORE/SOME TEXT\nIN LINES//\nPAIR/ABCDE\n/OF:ABCDE//\n"
         "TABLE\n/LEFT /RIGHT\n/A    /    B\n/C    /  DEF//\nNOTE/A\nTEXT BELOW//"},
        {{.fieldMarker = '|',
          .noDataMarker = '~',
          .descriptorMarker = '=',
          .endOfSetMarker = "<>",
          .setContinuation = "+"},
         "PAIR|A|OF=B<>\nMORE|SOME TEXT\nIN LINES<>\nPAIR|ABCDE\n+|OF=ABCDE<>\n"
         "TABLE\n+|LEFT |RIGHT\n+|A    |    B\n+|C    |  DEF<>\nNOTE|A\nTEXT BELOW<>"},
        {{.fieldMarker = '/', .noDataMarker = '-', .descriptorMarker = ':', .endOfSetMarker = "///"},
         "PAIR/A/OF:B///\nMORE/SOME TEXT\nIN LINES///\nPAIR/ABCDE\n/OF:ABCDE///\n"
         "TABLE\n/LEFT /RIGHT\n/A    /    B\n/C    /  DEF///\nNOTE/A\nTEXT BELOW///"},
        // without a marker at their ends
        {{.fieldMarker = '/', .noDataMarker = '-', .descriptorMarker = ':', .setContinuation = " "},
         "PAIR/A/OF:B\nMORE/SOME TEXT\nIN LINES\nPAIR/ABCDE/OF:ABCDE\n"
         "TABLE\n /LEFT /RIGHT\n /A    /    B\n /C    /  DEF\nNOTE/A\nTEXT BELOW"},
        // with the same sign for further lines and for fields
        {{.fieldMarker = '|',
          .noDataMarker = '~',
          .descriptorMarker = '=',
          .endOfSetMarker = "<>",
          .setContinuation = "|"},
         "PAIR|A|OF=B<>\nMORE|SOME TEXT\nIN LINES<>\nPAIR|ABCDE\n||OF=ABCDE<>\n"
         "TABLE\n||LEFT |RIGHT\n||A    |    B\n||C    |  DEF<>\nNOTE|A\nTEXT BELOW<>"},
        {{.fieldMarker = '/',
          .noDataMarker = '-',
          .descriptorMarker = ':',
          .endOfSetMarker = "//",
          .setContinuation = "/"},
         "PAIR/A/OF:B//\nMORE/SOME TEXT\nIN LINES//\nPAIR/ABCDE\n//OF:ABCDE//\n"
         "TABLE\n//LEFT /RIGHT\n//A    /    B\n//C    /  DEF//\nNOTE/A\nTEXT BELOW//"},
    };
    for (const auto& c : cases) {
        const OpenedCatalogue catalogue(CatalogueWith(c.markers));
        const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("TRY", "TEST"));
        std::vector<Finding> found;
        OwnedTree tree;
        EXPECT_EQ(ParseText(message, c.text, {.reportWarnings = true}, found, tree), 0);
        EXPECT_TRUE(found.empty()) << static_cast<int>(found.front().code) << " in line "
                                   << found.front().line;
        EXPECT_EQ(TreeText(tree.get()),
                  "S1(E1.1=A E1.2=B) S996(E996.1=SOME TEXT\nIN LINES) S1(E1.1=ABCDE E1.2=ABCDE) "
                  "S2(R2.1(E2.1=A E2.2=B) R2.1(E2.1=C E2.2=DEF)) S3(E3.1=A E3.2=TEXT BELOW)");
        std::string written;
        FormatText(message.grammar, tree.get(), false, written);
        EXPECT_EQ(written, c.text);
    }
}

TEST(Markers, OfAnEndThatFindsNoRoomStandOnAFurtherLineOfTheSet) {
    for (const auto& [width, text] : {std::pair(11, "PAIR|ABCDE\n+<>"),
                                      std::pair(13, "PAIR|A<>\nTABLE\n+|LEFT |RIGHT\n+|A    |    B\n+<>")}) {
        Mission::File file = CatalogueWith(
            {.fieldMarker = '|', .noDataMarker = '~', .endOfSetMarker = "<>", .setContinuation = "+"});
        file.classes.front().maximumLineLength = width;
        const OpenedCatalogue catalogue(std::move(file));
        const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("TRY", "TEST"));
        std::vector<Finding> found;
        OwnedTree tree;
        EXPECT_EQ(ParseText(message, text, {.reportWarnings = true}, found, tree), 0) << text;
        EXPECT_TRUE(found.empty()) << text;
        std::string written;
        FormatText(message.grammar, tree.get(), false, written);
        EXPECT_EQ(written, text);
    }
}

/// The tree of a text of message TRY, or the findings that keep it from being read.
std::string Read(const Catalogue& catalogue, const std::string& text, std::string* written = nullptr,
                 bool keepUnrecognised = false) {
    const OpenMessage message(catalogue, *catalogue.Root().messages.Find("TRY", "TEST"));
    std::vector<Finding> found;
    OwnedTree tree;
    ParseText(message, text, {.keepUnrecognised = keepUnrecognised}, found, tree);
    if (written) FormatText(message.grammar, tree.get(), false, *written);
    return tree ? TreeText(tree.get()) : Describe(found);
}

const Mission::Class kNoEndMarker{
    .fieldMarker = '/', .noDataMarker = '-', .descriptorMarker = ':', .setContinuation = " "};

TEST(Markers, MissingAtTheEndLetASetGoOnToTheNextOneThatTheMessageKnows) {
    const OpenedCatalogue catalogue(CatalogueWith(kNoEndMarker));
    EXPECT_EQ(Read(*catalogue, "PAIR/AB\nC/O\nF:D\nPA\nIR/E \nMORE/A\n\nPAIR\n/F"),
              "S1(E1.1=ABC E1.2=D) S1(E1.1=E E1.2?) S996(E996.1=A) S1(E1.1=F E1.2?)");
    // A line that cannot belong to the set before it is one that nobody knows.
    EXPECT_EQ(Read(*catalogue, "PAIR/A/OF:B\nWHO/KNOWS"), "28 line 2 WHO");
    EXPECT_EQ(Read(*catalogue, "PAIR/A\nWHO/KNOWS", nullptr, true), "S1(E1.1=A E1.2?) S995(E995.1=KNOWS)");
}

TEST(Markers, StandBehindDescriptorsThatALineEndHasCut) {
    const OpenedCatalogue catalogue(CatalogueWith(
        {.fieldMarker = '|', .noDataMarker = '~', .descriptorMarker = '=', .endOfSetMarker = "<>"}));
    EXPECT_EQ(Read(*catalogue, "PAIR|A|O\nF=B<>"), "S1(E1.1=A E1.2=B)");
}

TEST(Markers, LeaveTheLinesOfUnknownSetsAsTheyAre) {
    const OpenedCatalogue catalogue(CatalogueWith(
        {.fieldMarker = '|', .noDataMarker = '~', .endOfSetMarker = "<>", .setContinuation = "+"}));
    for (const std::string text : {"TAB\n+|H1 |H2\n+|A  |B<>", "TAB|\n|A<>", "TAB|A\n+|B<>", "1TAB\n|A<>"}) {
        std::string written;
        Read(*catalogue, "PAIR|A<>\n" + text, &written, true);
        EXPECT_EQ(written, "PAIR|A<>\n" + text);
    }
}

TEST(Markers, OfAnEmptyRowStandInFrontOfItsCells) {
    const OpenedCatalogue catalogue(CatalogueWith(
        {.fieldMarker = '|', .noDataMarker = '~', .endOfSetMarker = "<>", .setContinuation = "+"}));
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("TRY", "TEST"));
    const auto row = [](const char* value) {
        return With(CreateFieldGroupNode(2, 1), {Field(2, 1, value), Field(2, 2, nullptr)});
    };
    std::string written;
    for (const char* const empty : {static_cast<const char*>(nullptr), ""}) {
        const OwnedTree tree(With(CreateSetNode(2), {row("A"), row(empty), row("B")}));
        FormatText(message.grammar, tree.get(), true, written);
        EXPECT_EQ(written, "TABLE\n+|LEFT |RIGHT\n+|A\n+|~    |    ~\n+|B<>");
    }
    EXPECT_EQ(Read(*catalogue, "PAIR|A<>\n" + written).find("S1(E1.1=A E1.2?) S2("), 0u);
}

TEST(Markers, MayBeMissingInFrontOfARowButNotOfARestOfOne) {
    const OpenedCatalogue catalogue(
        CatalogueWith({.fieldMarker = '/', .noDataMarker = '-', .endOfSetMarker = "//"}));
    const std::string begin = "PAIR/A//\nTABLE\n/LEFT /RIGHT\n/C    /  DEF\n";
    EXPECT_EQ(Read(*catalogue, begin + "A    /    B//"),
              "S1(E1.1=A E1.2?) S2(R2.1(E2.1=C E2.2=DEF) R2.1(E2.1=A E2.2=B))");
    for (const char* const cut : {"/A    /    B\nC /   D//", "/A    /ABC\nDE//"})
        EXPECT_EQ(Read(*catalogue, begin + cut).find("S1"), std::string::npos) << cut;

    const OpenedCatalogue marked(CatalogueWith(
        {.fieldMarker = '|', .noDataMarker = '~', .endOfSetMarker = "<>", .setContinuation = "+"}));
    EXPECT_EQ(Read(*marked, "PAIR|A<>\nTABLE\n+|LEFT |RIGHT\n+A    |    B<>"),
              "S1(E1.1=A E1.2?) S2(R2.1(E2.1=A E2.2=B))");
    EXPECT_EQ(Read(*marked, "PAIR|A<>\nTABLE\n|LEFT |RIGHT\n+|A    |    B<>"), "8 line 3 TABLE");

    // A single cell may as well be the rest of the one above.
    Mission::File file = CatalogueWith({.fieldMarker = '/', .noDataMarker = '-', .endOfSetMarker = "//"});
    Mission::Set& table = *std::ranges::find(file.sets, "TABLE", &Mission::Set::id);
    table.columnHeader = "/WORD ";
    table.alternatives.resize(1);
    EXPECT_EQ(Read(*OpenedCatalogue(file), "PAIR/A//\nTABLE\n/WORD\n/AB\nC//"), "8 line 5 TABLE");
}

TEST(Markers, StandInFrontOfFieldsBelowTheNameOfTheirSet) {
    const OpenedCatalogue catalogue(CatalogueWith(
        {.fieldMarker = '|', .noDataMarker = '~', .endOfSetMarker = "<>", .setContinuation = "+"}));
    for (const char* const text : {"PAIR|A\nPAIR\n+|B<>", "PAIR|A<>PAIR\n+|B<>"})
        EXPECT_EQ(Read(*catalogue, text), "S1(E1.1=A E1.2?) S1(E1.1=B E1.2?)") << text;
}

TEST(Markers, OfAnEndCanLackAnyPart) {
    const OpenedCatalogue catalogue(
        CatalogueWith({.fieldMarker = '/', .noDataMarker = '-', .endOfSetMarker = "///"}));
    for (const char* const end : {"", "/", "//", "///"}) {
        EXPECT_EQ(Read(*catalogue, std::string("PAIR/A") + end + "\nPAIR/B///"),
                  "S1(E1.1=A E1.2?) S1(E1.1=B E1.2?)")
            << end;
    }
}

TEST(Markers, EndFieldsInFrontOfFreeTextAsTheyEndOthers) {
    const OpenedCatalogue catalogue(
        CatalogueWith({.fieldMarker = '|', .noDataMarker = '~', .endOfSetMarker = "<>"}));
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("TRY", "TEST"));
    std::vector<Finding> found;
    ValidateText(message, "PAIR|A |~<>\nNOTE|A |TEXT<>", {.layout = LayoutFindings::None, .values = true},
                 found);
    EXPECT_EQ(Describe(found), "18 line 1 PAIR.1, 59 line 1 PAIR.1, 18 line 2 NOTE.1, 59 line 2 NOTE.1, "
                               "10 line 2 NOTE.2");
}

TEST(Markers, OfDescriptorsMayBelongToValues) {
    Mission::File file = CatalogueWith({.fieldMarker = '/', .descriptorMarker = ':', .endOfSetMarker = "//"});
    Mission::Class& messageClass = file.classes.front();
    messageClass.characterClasses.push_back({.bit = 16, .letter = 'T'});
    messageClass.characterClasses.back().table[':'] = ':';
    Mission::Field time = Mission::Elemental("0004/001", "TIME", 5, 5, Mission::kDigits | 16, 'S');
    Mission::Field any = Mission::Elemental("0004/002", "NAME", 1, 9, Mission::kAny | 16, 'S');
    time.className = any.className = "TEST";
    file.fields.insert(file.fields.end(), {time, any});
    const auto field = [](const char* id, int position, char occurrence, const char* descriptor) {
        return Mission::Alternative{.fieldId = id,
                                    .className = "TEST",
                                    .position = position,
                                    .occurrence = occurrence,
                                    .descriptor = descriptor};
    };
    file.sets.front().alternatives = {field("0004/001", 1, 'M', ""), field("0001/001", 1, 'M', "08"),
                                      field("0004/002", 2, 'S', ""), field("0001/001", 3, 'O', "OF")};
    const OpenedCatalogue catalogue(file);
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("TRY", "TEST"));
    for (const auto& [text, expected] : {std::pair("PAIR/08:00//", "S1(E1.1=08:00 E1.3? E1.4?)"),
                                         {"PAIR/08:0\n0//", "S1(E1.1=08:00 E1.3? E1.4?)"},
                                         // A descriptor is one wherever that is right.
                                         {"PAIR/08:ABC//", "S1(E1.2=ABC E1.3? E1.4?)"},
                                         {"PAIR/08:00/OF:C//", "S1(E1.1=08:00 E1.3? E1.4=C)"},
                                         {"PAIR/08:00/BY:C/OF:C//", "S1(E1.1=08:00 E1.3=BY:C E1.4=C)"},
                                         {"PAIR/08:00/OF:LONGER//", "S1(E1.1=08:00 E1.3=OF:LONGER E1.4?)"}}) {
        std::vector<Finding> found;
        ValidateText(message, text, {.layout = LayoutFindings::None, .values = true}, found);
        EXPECT_EQ(Describe(found), "") << text;
        std::string written;
        EXPECT_EQ(Read(*catalogue, text, &written), expected) << text;
        EXPECT_EQ(Read(*catalogue, written), expected) << written;
    }
    std::vector<Finding> found;
    ValidateText(message, "PAIR/8:00//", {.values = true}, found);
    EXPECT_EQ(Describe(found), "13 line 1 PAIR.1");
}

TEST(Markers, OfDescriptorsStandInFreeTextToo) {
    Mission::File file = CatalogueWith(
        {.fieldMarker = '/', .noDataMarker = '-', .descriptorMarker = ':', .endOfSetMarker = "//"});
    for (Mission::Set& set : file.sets) {
        if (set.id == "MORE" || set.id == "NOTE") set.alternatives.back().descriptor = "ON";
    }
    const OpenedCatalogue catalogue(file);
    for (const std::string text :
         {"PAIR/A//\nMORE/ON:SOME TEXT\nIN LINES//", "PAIR/A//\nMORE/ON:\nTEXT AS LONG AS A\nLINE//",
          "PAIR/A//\nMORE/-//", "PAIR/A//\nNOTE/A\nON:BELOW//"}) {
        std::string written;
        const std::string tree = Read(*catalogue, text, &written);
        EXPECT_EQ(tree.find("ON:"), tree.npos) << tree;
        EXPECT_EQ(written, text);
    }
}

TEST(Markers, OfDescriptorsAreColonsInClassesThatNameNone) {
    Mission::File file = CatalogueWith({.fieldMarker = '/', .noDataMarker = '-', .endOfSetMarker = "//"});
    for (Mission::Set& set : file.sets) {
        if (set.id == "MORE") set.alternatives.back().descriptor = "ON";
    }
    const OpenedCatalogue catalogue(file);
    const std::string text = "PAIR/A/OF:B//\nMORE/ON:SOME TEXT//";
    std::string written;
    EXPECT_EQ(Read(*catalogue, text, &written), "S1(E1.1=A E1.2=B) S996(E996.1=SOME TEXT)");
    EXPECT_EQ(written, text);
}

TEST(Markers, ForNoDataHoldThePlaceOfFreeTextInFrontOfOtherFields) {
    Mission::File file = CatalogueWith({.fieldMarker = '/', .noDataMarker = '-', .endOfSetMarker = "//"});
    file.fields.push_back(Mission::FreeText("999/001", "TEXT OF A LINE"));
    file.fields.back().className = "TEST";
    for (const char* const id : {"TABLE", "NOTE"}) {
        Mission::Set& set = *std::ranges::find(file.sets, id, &Mission::Set::id);
        set.alternatives[0].fieldId = "999/001";
        set.alternatives[0].occurrence = 'O';
        set.alternatives[1].fieldId = "0001/001";
        set.alternatives[1].occurrence = 'O';
    }
    const OpenedCatalogue catalogue(file);
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("TRY", "TEST"));
    const std::string text = "PAIR/A//\nTABLE\n/LEFT /RIGHT\n/-    /    B//\nNOTE/-/B//";
    std::vector<Finding> found;
    OwnedTree tree;
    ParseText(message, text, {.reportWarnings = true}, found, tree);
    ASSERT_TRUE(tree) << Describe(found);
    ValidateTree(message, tree.get(), kCheckStructure | kCheckValues, 0, 0, 0, found);
    EXPECT_EQ(Describe(found), "");
    std::string written;
    FormatText(message.grammar, tree.get(), false, written);
    EXPECT_EQ(written, text);
}

TEST(Markers, OfColumnsLeaveOpenOnWhichSideValuesStand) {
    Mission::File file = CatalogueWith({.fieldMarker = '/', .noDataMarker = '-', .endOfSetMarker = "//"});
    for (const char side : {'\0', ' ', 'X'}) {
        for (Mission::Set& set : file.sets) {
            for (Mission::Alternative& field : set.alternatives) field.justification = side;
        }
        const OpenedCatalogue catalogue(file);
        for (const char* const row : {"/A    /B", "/    A/    B", "/  A  /  B"}) {
            EXPECT_EQ(Read(*catalogue, std::string("PAIR/A//\nTABLE\n/LEFT /RIGHT\n") + row + "//"),
                      "S1(E1.1=A E1.2?) S2(R2.1(E2.1=A E2.2=B))")
                << row;
        }
    }
}

TEST(Markers, ForNoDataMayBeMissing) {
    const OpenedCatalogue catalogue(
        CatalogueWith({.fieldMarker = '/', .descriptorMarker = ':', .endOfSetMarker = "//"}));
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("TRY", "TEST"));
    std::vector<Finding> found;
    ValidateText(message, "PAIR/A////\nTABLE\n/LEFT /RIGHT\n/A    /     \n/B    /    C//", {.rules = true},
                 found);
    EXPECT_EQ(Describe(found), "");
    // Then an end of a set with text behind it is an empty field.
    for (const char* const text : {"PAIR//OF:B\n//", "PAIR// OF:B//", "PAIR// OF:B\n//", "PAIR// OF:\nB//"}) {
        ValidateText(message, text, {.layout = LayoutFindings::None, .rules = true}, found);
        EXPECT_EQ(Describe(found), "12 line 1 PAIR.1") << text;
    }
    // Words behind a set have no end of their own.
    ValidateText(message, "PAIR/A// SEE MAP\nPAIR/B//", {.rules = true}, found);
    EXPECT_EQ(Describe(found), "3 line 1 PAIR");
}

}  // namespace
