/*
 * Describes a class of messages for forms, with the pilot form as its one message. Fields, sets
 * and rows refer to each other by plain ids, and Forms() joins the tables in one file before it
 * hands that file to SetClass(). Some fields say what is legal by a template, and the character
 * classes in Classes() have to supply the letters that these templates use.
 */
#include "examples/catalogue/describe.h"

namespace Legacy::Mission {
namespace {

std::vector<Code> Codes() {
    return {
        {.key = 301, .code = "OUTER BUOY", .item = "Where ships wait for the pilot"},
        {.key = 302, .code = "PIER", .item = "Head of the north pier"},
        {.key = 303, .code = "LOCK", .item = "Lock to the inner harbor"},
        {.key = 304, .code = "CASH", .item = "In the office"},
        {.key = 305, .code = "BILL", .item = "By mail"},
    };
}

/// A template gives the elements of a value with their characters and lengths, then for each element what is
/// legal.
std::vector<Field> Fields() {
    // A template has to agree with the lengths before it. The ladder is one letter with one or two
    // digits, so 2 to 3 long: P7 or S12, but not S13, as the numbers end at 12. The speed takes 3
    // to 4 characters with one decimal place, from 0.5 to 20.0. The template 0073/001 refers to
    // two other fields by id, so their hyphen has to be the same in both places.
    return {
        Elemental("0001/001", "NAME OF THE FORM", 1, 20, kAny, 'S'),
        Elemental("0007/001", "NAME OF A SHIP", 1, 25, kAny, 'S'),
        Elemental("0060/001", "LENGTH IN METERS", 1, 3, kDigits, 'I'),
        Elemental("0061-001", "PLACE AT SEA", 1, 10, kLetters | kBlank, 'S', Keys(301, 301)),
        Elemental("0062-001", "PLACE IN THE HARBOR", 1, 10, kLetters | kBlank, 'S', Keys(302, 303)),
        Elemental("0063/001", "PULL IN TONNES", 1, 3, kDigits, 'I'),
        Elemental("0064/001", "WAY OF PAYING", 4, 4, kLetters, 'S', Keys(304, 305)),
        Elemental("0065/001", "CODE OF A CARD", 4, 8, kDigits, 'S'),
        Templated("0070/001", "LADDER", 2, 3, R"(F(A1,N1-2),V("P","S"),V(1-12):side and number)"),
        Templated("0071/001", "TONNAGE", 1, 5, "F(NK1-5),V(1-999,1K-400K):gross tonnage"),
        Templated("0072/001", "SPEED", 3, 4, "F(N3-4.1),V(0.5-20.0):knots"),
        Templated("0073/001", "WHERE THE PILOT COMES ON BOARD", 4, 10, "F(AB4-10),P(0061-001,0062-001):"),
        Templated("0074/001", "RADIO CHANNEL", 2, 4, "F(N2,[A1-2]),V(ALL),V(ALL):with a letter for the band"),
        Templated("0075/001", "ANSWER", 2, 60, R"(F(A2,T),V("OK","NO"),V(ALL):yes or no, and why)"),
    };
}

std::vector<Set> Sets() {
    // PAY has two alternatives at position 1, letters for CASH or BILL and digits for a card.
    // kPilotConditions calls them #UA1 and #UA2 after their order here, so they must not change
    // places.
    return {
        {.id = "MSGID",
         .name = "FORM",
         .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'}},
         .defaults = {{.position = 1, .operatorCode = '!', .value = "MTF_ID"}}},
        {.id = "SHIP",
         .name = "SHIP",
         .alternatives = {{.fieldId = "0007/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0060/001", .position = 2, .occurrence = 'M'},
                          {.fieldId = "0071/001", .position = 3, .occurrence = 'O'}}},
        {.id = "PILOT",
         .name = "PILOT",
         .alternatives = {{.fieldId = "0073/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0070/001", .position = 2, .occurrence = 'O'},
                          {.fieldId = "0072/001", .position = 3, .occurrence = 'O'},
                          {.fieldId = "0074/001", .position = 4, .occurrence = 'O'}}},
        {.id = "TUG",
         .name = "TUG",
         .alternatives = {{.fieldId = "0007/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0063/001", .position = 2, .occurrence = 'M'}}},
        {.id = "PAY",
         .name = "WHO PAYS HOW",
         .alternatives = {{.fieldId = "0064/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0065/001", .position = 1, .occurrence = 'M'}}},
        {.id = "ANSWER",
         .name = "ANSWER OF THE OFFICE",
         .alternatives = {{.fieldId = "0075/001", .position = 1, .occurrence = 'M'}}},
    };
}

// The numbers behind #US and #UI are rows of the message, and #UI4 is the (START) row of the tugs.
// A length of 121 calls for tugs, 120 does not. Each tug needs a pull of at least 20, and four may
// come. The card number 1234 passes, 0123 fails for its first digit.
constexpr char kPilotConditions[] = R"(when #US2 SHIP.#IF2 LENGTH > 120 : #UI4 TUGS is present;
for all #UI4 TUGS indexed by I : #UI4 TUGS[I].#US5 TUG.#IF2 PULL >= 20;
if #US2 SHIP.#IF2 LENGTH remainder 1K = 0 then #US7 PAY is absent else true;
with value of repetitions of #UI4 TUGS named N : N <= 4;
select #US7 PAY.#SF1 HOW from
    case #UA1 WORD as W : W = "CASH" or W = "BILL"
    case #UA2 CARD as C : size of C >= 4 and not (extract(C, 1, 1) = "0")
    others : true;
)";

std::vector<Message> Messages() {
    return {
        {.id = "PILOT FORM",
         .purpose = "Asks for a pilot, and for tugs.",
         .name = "PILOT FORM",
         .prepare = 'Y',
         .acnConditions = kPilotConditions,
         .rows = {{.id = "MSGID", .occurrence = 'M', .repetition = '-'},
                  {.id = "SHIP", .occurrence = 'M', .repetition = '-'},
                  {.id = "PILOT", .occurrence = 'M', .repetition = '-'},
                  {.id = "(START)", .occurrence = 'O', .repetition = '*', .label = "TUGS"},
                  {.id = "TUG", .occurrence = 'M', .repetition = '-'},
                  {.id = "(END)", .occurrence = 'O', .repetition = '*'},
                  {.id = "PAY", .occurrence = 'O', .repetition = '-'},
                  {.id = "ANSWER", .occurrence = 'O', .repetition = '-'}}},
    };
}

std::vector<Class> Classes() {
    // The next line changes the element at index 1, so it relies on CommonCharacters() having the
    // digits there.
    std::vector<CharacterClass> characters = CommonCharacters();
    characters[1].table['.'] = '.';  // templates describe numbers with decimal places by digits alone
    // K serves the template of the tonnage, where 400K is legal. The quantifier is set through
    // back(), so that line has to follow this one directly.
    characters.push_back(Members(kThousands, 'K', "KM"));
    characters.back().quantifier = 'Y';
    // T serves the template of ANSWER. It has neither / nor :, which mark fields and descriptors
    // in this class.
    characters.push_back(Members(kPrinted, 'T', "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 .,-()?+'"));
    return {
        {.name = "FORMS",
         .fieldMarker = '/',
         .noDataMarker = '-',
         .descriptorMarker = ':',
         .endOfSetMarker = "//",
         .maximumLineLength = 69,
         .setContinuation = "+",
         .freeTextContinuation = "+ ",
         .firstElemental = "0001",
         .lastElemental = "4999",
         .firstComposite = "5000",
         .lastComposite = "9998",
         .acnConditions = "#US1 MSGID is present;\n",
         .decimalPoint = '.',
         .type = "ADFORM",
         .characterClasses = std::move(characters)},
    };
}

}  // namespace

File Forms() {
    File file{
        .codes = Codes(), .fields = Fields(), .sets = Sets(), .messages = Messages(), .classes = Classes()};
    // Ids such as 0007/001 exist in Harbor() too, so only the class tells them apart.
    SetClass(file, "FORMS");
    return file;
}

}  // namespace Legacy::Mission
