/*
 * Checks RepairFreeText, which puts each set of a message on a line of its own. Line ends inside
 * ordinary fields become joints, while free text and columns keep theirs. The Repair helper builds
 * the class definition and makes joints visible, and tables of inputs and results cover the sets
 * in kTypes. Further tests cover continuation marks, classes without an end marker, and
 * TextOrigin, which RepairFreeText fills and which then takes places in the repaired text back to
 * the original.
 */
#include "api/dispatch/free_text_repair.h"

#include <algorithm>
#include <cstring>
#include <tuple>
#include <utility>

#include <gtest/gtest.h>

namespace Dunex::Engine {
namespace {

// Sets with L have their lines joined; those with C or F keep them. The flags tell for each field
// whether it is free text: in NOTE the second is. In DIARY the second and third fields repeat, so
// the fifth is free text again and the fourth is not.
const SetTypes kTypes{{"EXER", {'L'}},
                      {"CTC", {'L'}},
                      {"1CARGO", {'C'}},
                      {"RMKS", {'F'}},
                      {"GENTEXT", {'F'}},
                      {"NOTE", {'L', {false, true}}},
                      {"EVENT", {'L', {false, true, false}}},
                      {"DIARY", {'L', {false, false, true}, 2}}};

/// The repaired text, with ~ for a joint.
std::string Repair(std::string_view text, const char* endOfSetMarker = "//", int classType = 1,
                   const char* continuation = "") {
    // Zeroed first, so that members not set below have a defined value.
    CLASS_DEFINITION_T messageClass{};
    messageClass.field_marker = '/';
    std::strcpy(messageClass.end_of_set_marker, endOfSetMarker);
    std::strcpy(messageClass.set_continuation, continuation);
    messageClass.class_type = classType;
    std::string result = RepairFreeText(text, kTypes, messageClass);
    for (char& c : result) {
        // The joint is the control character \x7F, which would be hard to see in a failure
        // message.
        if (c == kJoint) c = '~';
    }
    return result;
}

TEST(FreeTextRepair, PutsEachSetOnItsLineAndKeepsFreeText) {
    // A joint takes in empty lines too: B\n/C\n\n/D becomes B~/C~/D. One slash too many after an
    // end marker is dropped, but two more form an end marker, which gets its own line. The slashes
    // of a web address do not end a free text.
    const struct {
        std::string text, repaired;
    } cases[] = {
        {"", ""},
        {" \r\nEXER/A//\r\nCTC/B//\r\n", "EXER/A//\r\nCTC/B//"},
        // a set over several lines, with empty ones
        {"EXER/A//\nCTC/B\n/C\n\n/D//", "EXER/A//\nCTC/B~/C~/D//"},
        {"EXER/A//\n\n\nCTC/B//", "EXER/A//\nCTC/B//"},
        // the next set on the same line, also after field markers or blanks too many
        {"EXER/A//CTC/B//", "EXER/A//\nCTC/B//"},
        {"EXER/A////CTC/B//", "EXER/A//\n//\nCTC/B//"},
        {"EXER/A///CTC/B//", "EXER/A//\nCTC/B//"},
        {"EXER/A// \nCTC/B//", "EXER/A//\nCTC/B//"},
        {"EXER/A///", "EXER/A//"},
        // a set without its end marker
        {"EXER/A//\nCTC/A\nEXER/B//", "EXER/A//\nCTC/A\nEXER/B//"},
        // free text and columns keep their lines, a subject does not
        {"EXER/A//\nRMKS/B\n\nC//\nCTC/D\nE//", "EXER/A//\nRMKS/B\n\nC//\nCTC/D~E//"},
        {"EXER/A//\n1CARGO\n/NO /B\n/1  /C\n//", "EXER/A//\n1CARGO\n/NO /B\n/1  /C\n//"},
        {"EXER/A//\nGENTEXT/B\nC/D\nE/F\n\nG//\nCTC/H\nI//", "EXER/A//\nGENTEXT/BC/D\nE/F\n\nG//\nCTC/H~I//"},
        {"RMKS/A\nB//GENTEXT/C/D\nE//", "RMKS/A\nB//\nGENTEXT/C/D\nE//"},
        {"NOTE/B\nC\n/D\n\nRMKS/E\nGENTEXT\nHTTP://F//\nNOTE/G//\nCTC/H\nI//",
         "NOTE/B~C~/D\n\nRMKS/E\nGENTEXT\nHTTP://F//\nNOTE/G//\nCTC/H~I//"},
        // free text between other fields, and in fields that repeat
        {"EVENT/A\nB/C\n\nGENTEXT\nD/E\nF//\nCTC/G\nH//", "EVENT/A~B/C\n\nGENTEXT\nD/E~F//\nCTC/G~H//"},
        {"EVENT/A/HTTP://\nCTC/G\nH//", "EVENT/A/HTTP://\nCTC/G~H//"},
        {"DIARY/A\nB/C\nD/E\n\nF/G\nH/I\n\nJ//", "DIARY/A~B/C~D/E\n\nF/G~H/I\n\nJ//"},
        // the word GENTEXT elsewhere, and without a free text
        {"RMKS/GENTEXT//\nRMKS/NIGHT\nTAKE//", "RMKS/GENTEXT//\nRMKS/NIGHT\nTAKE//"},
        {"RMKS/A\nGENTEXT\nB//\nRMKS/NIGHT\nTAKE//", "RMKS/A\nGENTEXT\nB//\nRMKS/NIGHT\nTAKE//"},
        {"GENTEXT/A//\nRMKS/NIGHT\nTAKE//", "GENTEXT/A//\nRMKS/NIGHT\nTAKE//"},
        // web addresses
        {"GENTEXT/A/SEE HTTP://B\nC//\nCTC/D//", "GENTEXT/A/SEE HTTP://B\nC//\nCTC/D//"},
        {"EXER/HTTP://CTC/B//", "EXER/HTTP://\nCTC/B//"},
    };
    for (const auto& c : cases) EXPECT_EQ(Repair(c.text), c.repaired) << c.text;
}

TEST(FreeTextRepair, PutsAJointInPlaceOfTheMarkThatASetGoesOn) {
    // In EXER the line end and the plus together become one joint. In columns and free text both
    // stay, as lines matter there.
    EXPECT_EQ(Repair("EXER/A\n+/B//\n1CARGO\n+/NO\n+/1//\nRMKS/C\n+D//", "//", 1, "+"),
              "EXER/A~/B//\n1CARGO\n+/NO\n+/1//\nRMKS/C\n+D//");
}

TEST(FreeTextRepair, KnowsWhereEachCharacterComesFrom) {
    const auto lineAndColumn = [](std::string_view text, std::size_t place) {
        // Without a line feed before the place, rfind gives npos, and adding 1 wraps it to 0, the
        // start of the text. Lines and columns count from 1.
        const std::size_t start = text.substr(0, place).rfind('\n') + 1;
        return std::pair(
            static_cast<int>(std::count(text.begin(), text.begin() + static_cast<int>(place), '\n')) + 1,
            static_cast<int>(place - start) + 1);
    };
    // Each letter occurs once.
    const std::string text = "\n EXER/ab\nc\n\n/d//  CTC/e////\r\n\r\nRMKS/f\n\ng//\nGENTEXT/h\ni/j\nk//\n";
    CLASS_DEFINITION_T messageClass{};
    messageClass.field_marker = '/';
    std::strcpy(messageClass.end_of_set_marker, "//");
    TextOrigin origin;
    const std::string repaired = RepairFreeText(text, kTypes, messageClass, &origin);
    // Each letter is looked up in the repaired text, taken back by FindPlaces, and compared with
    // where it stands in the original.
    for (char letter = 'a'; letter <= 'k'; ++letter) {
        MSG_ERRORCODE_LIST_T error{};
        std::tie(error.line, error.column) = lineAndColumn(repaired, repaired.find(letter));
        error.end_column = error.column;
        origin.FindPlaces(text, repaired, &error);
        EXPECT_EQ(std::pair(error.line, error.column), lineAndColumn(text, text.find(letter))) << letter;
        // Start and end were equal before, so they must have moved by the same amount.
        EXPECT_EQ(error.end_column, error.column);
    }

    // Takes a place in the repaired text and gives the original one as text, so that a failure
    // shows all three numbers.
    const auto place = [&](int line, int column, int end) {
        MSG_ERRORCODE_LIST_T error{};
        std::tie(error.line, error.column, error.end_column) = std::tuple(line, column, end);
        origin.FindPlaces(text, repaired, &error);
        return testing::PrintToString(std::tuple(error.line, error.column, error.end_column));
    };
    // The checks below rely on these columns. The literal is split because the c would otherwise
    // be read as a further digit of \x7F.
    ASSERT_EQ(repaired.substr(0, 11), "EXER/ab\x7F"
                                      "c\x7F/");
    // The value runs from a in column 6 to c in column 9. The blank before EXER shifts a to column
    // 7, the width of 3 is kept, and the line is that of c, the third.
    EXPECT_EQ(place(1, 6, 9), "(3, 7, 10)") << "a value over two lines belongs to the last one";
    // Column 0 means no particular column, so the line changes from 2 to 5 and the columns stay.
    EXPECT_EQ(place(2, 0, 5), "(5, 0, 5)") << "a whole set";
    EXPECT_EQ(place(0, 0, 0), "(0, 0, 0)");
    EXPECT_EQ(place(99, 1, 1), "(99, 1, 1)");
}

TEST(FreeTextRepair, EndsASetWithoutMarkerAtTheNextSet) {
    constexpr int kOthGold = 32;
    // With an empty end marker, a set goes on until a line begins with the name of a known set. So
    // /B joins EXER, and E stays a line of the free text until CTC.
    EXPECT_EQ(Repair("EXER/A\n/B\nCTC/C\nRMKS/D\nE\nCTC/F\nG\n", "", kOthGold),
              "EXER/A~/B\nCTC/C\nRMKS/D\nE\nCTC/F~G");
    // The subject B is joined to C, and the free text after the next slash keeps its line end.
    EXPECT_EQ(Repair("EXER/A\nGENTEXT/B\nC/D\nE\nCTC/F\n/G\n", "", kOthGold),
              "EXER/A\nGENTEXT/B~C/D\nE\nCTC/F~/G");
    EXPECT_EQ(Repair("EXER/A\n+/B\n1CARGO\n+/NO\n+/1\nCTC/C", "", kOthGold, "+"),
              "EXER/A~/B\n1CARGO\n+/NO\n+/1\nCTC/C");
}

}  // namespace
}  // namespace Dunex::Engine
