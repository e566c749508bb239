/*
 * Describes the messages that ships and a harbor office exchange, such as arrivals, berth orders
 * and tide tables. The tables build on each other by plain keys: fields refer to codes by number,
 * formats and sets to fields by id, and the rows of messages and of the class to sets by id. A key
 * that changes has to change wherever it is used. Rules, conditions and defaults count sets and
 * fields, so they also depend on the order of the rows. Harbor() joins the tables in one file and
 * then calls SetClass() on the whole.
 */
#include "examples/catalogue/describe.h"

namespace Legacy::Mission {
namespace {

std::vector<Code> Codes() {
    // A code is either a value as it is written, such as HAMBURG, or a range in brackets. The
    // limits of a range show the digits: [01 THROUGH 31] goes with a day of exactly two digits, [1
    // THROUGH 9999] with an amount of one to four. Words in parentheses say more about the range:
    // OMIT I, O takes out two letters, and with 1 DECIMAL PLACE a draft of 4.5 lies within 0.5 to
    // 9.9. LITERAL, at keys 3 and 6, stands for names that cannot be listed.
    return {
        {.key = 1, .code = "HARBOR OFFICE", .item = "Office at the ferry pier"},
        {.key = 2, .code = "PILOT STATION", .item = "Pilots on duty"},
        {.key = 3, .code = "LITERAL", .item = "Any other name"},
        {.key = 4, .code = "[001 THROUGH 999]", .item = "Counted from 1 in each year"},
        {.key = 5, .code = "[A THROUGH Z] (OMIT I, O)", .item = "A letter that is no digit"},
        {.key = 6, .code = "LITERAL", .item = "As it is spoken on the radio"},

        {.key = 11, .code = "HAMBURG", .item = "Hamburg"},
        {.key = 12,
         .code = "HELSINGØR",
         .item = "Helsingør",
         .explanation = "Ferries leave every 20 minutes."},
        {.key = 13, .code = "KØGE", .item = "Køge"},
        {.key = 14, .code = "TÖNNING", .item = "Tönning"},

        {.key = 21, .code = "[0.5 THROUGH 9.9] (1 DECIMAL PLACE)", .item = "Meters"},
        {.key = 22, .code = "[2 THROUGH 32]", .item = "Feet"},
        {.key = 23, .code = "ARRIVAL", .item = "The ship makes fast"},
        {.key = 24, .code = "DEPARTURE", .item = "The ship casts off"},
        {.key = 25, .code = "[01 THROUGH 31]", .item = "Day of the month"},
        {.key = 26, .code = "[00 THROUGH 23]", .item = "Hour"},
        {.key = 27, .code = "[00 THROUGH 59]", .item = "Minute"},
        {.key = 28, .code = "Z", .item = "Universal time", .explanation = "The harbor knows no other."},

        {.key = 31, .code = "BOXES", .item = "Containers"},
        {.key = 32, .code = "FISH", .item = "Fish on ice"},
        {.key = 33, .code = "TIMBER", .item = "Timber"},
        {.key = 34, .code = "FURNITURE AND HOUSEHOLD GOODS", .item = "Removal of a household"},
        {.key = 35, .code = "[1 THROUGH 9999]", .item = "Amount"},
        {.key = 36, .code = "KG", .item = "Kilograms"},
        {.key = 37, .code = "T", .item = "Tonnes"},
        {.key = 38, .code = "[1 THROUGH 6]", .item = "Counted from the bow"},

        {.key = 41, .code = "N", .item = "North quay"},
        {.key = 42, .code = "S", .item = "South quay"},
        {.key = 43, .code = "[01 THROUGH 24]", .item = "Counted from the sea"},
        {.key = 44, .code = "ANCHORAGE", .item = "Outside, until a berth is free"},
        {.key = 45, .code = "[1 THROUGH 9]", .item = "Mooring buoy"},
        {.key = 46, .code = "PORT", .item = "Left side to the quay"},
        {.key = 47, .code = "STARBOARD", .item = "Right side to the quay"},

        {.key = 51, .code = "CAPTAIN", .item = "Captain"},
        {.key = 52, .code = "MATE", .item = "Mate"},
        {.key = 53, .code = "COOK", .item = "Cook"},
        {.key = 54, .code = "[1930 THROUGH 2010]", .item = "Year"},
        {.key = 55, .code = "[1 THROUGH 500000]", .item = "Liters"},
        {.key = 56, .code = "DIESEL", .item = "Diesel"},
        {.key = 57, .code = "GAS", .item = "Liquid gas"},
        {.key = 58, .code = "[-2.0 THROUGH 5.0] (1 DECIMAL PLACE)", .item = "Meters above mean water"},

        {.key = 101, .code = "JAN", .item = "January"},
        {.key = 102, .code = "FEB", .item = "February"},
        {.key = 103, .code = "MAR", .item = "March"},
        {.key = 104, .code = "APR", .item = "April"},
        {.key = 105, .code = "MAY", .item = "May"},
        {.key = 106, .code = "JUN", .item = "June"},
        {.key = 107, .code = "JUL", .item = "July"},
        {.key = 108, .code = "AUG", .item = "August"},
        {.key = 109, .code = "SEP", .item = "September"},
        {.key = 110, .code = "OCT", .item = "October"},
        {.key = 111, .code = "NOV", .item = "November"},
        {.key = 112, .code = "DEC", .item = "December"},
    };
}

// The two numbers of a field are its shortest and longest length, and they have to fit its codes.
// KIND OF CARGO goes from 4 for FISH to 29 for FURNITURE AND HOUSEHOLD GOODS, and has kBlank for
// the blanks in the latter. PORT goes from 4 for KØGE to 9 for HELSINGØR, counted in characters
// and not in bytes, since Ø takes two bytes in UTF-8. HEIGHT OF THE WATER needs 3 for 5.0 and 4
// for -2.0. A longer code among those of a field calls for a longer field.
std::vector<Field> Fields() {
    // The length of a composite follows from the components that Formats() lists under its number.
    // TIME has two digits each for day, hour and minute and one letter for the zone, 7 in all.
    // BERTH has 1 and 2, CONTAINER 3, 6 and 1. WEIGHT has one to four digits and a unit of one or
    // two letters, so it goes from 2, as in 5T, to 6, as in 9999KG. When the length of a component
    // changes, the sum here has to be worked out again.
    std::vector<Field> fields = {
        Elemental("0001/001", "MESSAGE NAME", 1, 20, kAny, 'S'),
        Elemental("0001/002", "NAME OF AN EARLIER MESSAGE", 1, 20, kAny, 'S'),
        Elemental("0002/001", "SENDER", 1, 30, kAny, 'S', Keys(1, 3)),
        Elemental("0003/001", "SERIAL NUMBER", 3, 3, kDigits, 'I', Keys(4, 4)),
        Elemental("0004/001", "MONTH", 3, 3, kLetters, 'S', Keys(101, 112)),
        Elemental("0005/001", "SUBJECT", 1, 40, kAny, 'S'),
        Elemental("0006/001", "LETTER OF A REFERENCE", 1, 1, kLetters, 'S', Keys(5, 5)),
        Elemental("0007/001", "NAME OF A SHIP", 1, 25, kAny, 'S'),
        Elemental("0008/001", "CALL SIGN", 4, 6, kLetters | kDigits, 'S', Keys(6, 6)),
        Elemental("0009/001", "PORT", 4, 9, kLetters, 'S', Keys(11, 14)),
        Elemental("0010/001", "DRAFT IN METERS", 3, 3, kDigits | kSpecial, 'F', Keys(21, 21)),
        Elemental("0010/002", "DRAFT IN FEET", 1, 2, kDigits, 'I', Keys(22, 22)),
        Elemental("0011/001", "EVENT", 7, 9, kLetters, 'S', Keys(23, 24)),
        Elemental("0012/001", "DAY", 2, 2, kDigits, 'I', Keys(25, 25)),
        Elemental("0013/001", "HOUR", 2, 2, kDigits, 'I', Keys(26, 26)),
        Elemental("0014/001", "MINUTE", 2, 2, kDigits, 'I', Keys(27, 27)),
        Elemental("0015/001", "TIME ZONE", 1, 1, kLetters, 'S', Keys(28, 28)),
        Elemental("0016/001", "NUMBER OF A HOLD", 1, 1, kDigits, 'I', Keys(38, 38)),
        Elemental("0017/001", "KIND OF CARGO", 4, 29, kLetters | kBlank, 'S', Keys(31, 34)),
        Elemental("0018/001", "AMOUNT", 1, 4, kDigits, 'I', Keys(35, 35)),
        Elemental("0019/001", "UNIT", 1, 2, kLetters, 'S', Keys(36, 37)),
        Elemental("0020/001", "OWNER OF A CONTAINER", 3, 3, kLetters, 'S'),
        Elemental("0021/001", "NUMBER BY ITS OWNER", 6, 6, kDigits, 'I'),
        Elemental("0022/001", "CHECK DIGIT", 1, 1, kDigits, 'I'),
        Elemental("0023/001", "QUAY", 1, 1, kLetters, 'S', Keys(41, 42)),
        Elemental("0024/001", "NUMBER OF A BERTH", 2, 2, kDigits, 'I', Keys(43, 43)),
        Elemental("0025/001", "PLACE WITHOUT A QUAY", 1, 9, kLetters | kDigits, 'S', Keys(44, 45)),
        Elemental("0026/001", "SIDE", 4, 9, kLetters, 'S', Keys(46, 47)),
        Elemental("0027/001", "NAME OF A PERSON", 1, 20, kAny, 'S'),
        Elemental("0028/001", "YEAR OF BIRTH", 4, 4, kDigits, 'I', Keys(54, 54)),
        Elemental("0029/001", "TASK ON BOARD", 4, 7, kLetters, 'S', Keys(51, 53)),
        Elemental("0030/001", "LITERS", 1, 6, kDigits, 'I', Keys(55, 55)),
        Elemental("0031/001", "KIND OF FUEL", 3, 6, kLetters, 'S', Keys(56, 57)),
        Elemental("0032/001", "HEIGHT OF THE WATER", 3, 4, kDigits | kSpecial, 'F', Keys(58, 58)),
        FreeText("0099/001", "FREE TEXT"),
        Composite("5001/001", "TIME", 7, 7),
        Composite("5002/001", "BERTH", 3, 3),
        Composite("5003/001", "CONTAINER", 10, 10),
        Composite("5004/001", "WEIGHT", 2, 6),
    };
    // The texts for the call sign are filled in afterwards, since the calls above pass none of
    // them. The loop takes each field by reference, so the assignments reach the list itself and
    // not a copy. It finds the field by its exact name: if CALL SIGN is renamed above but not
    // here, nothing is filled in and no error shows. One field bears that name, 0008/001, and a
    // second one would get the same texts.
    for (Field& field : fields) {
        if (field.name != "CALL SIGN") continue;
        field.help = "What the ship answers to. {{four to six characters}} See the plate on the bridge.";
        field.explanation = "Ships under 12 m may use the sign of their home port.";
        field.mfsLabel = "CALL_SIGN";
    }
    return fields;
}

// The number of a format is the part of a field id before the slash, so 0010 covers the draft in
// meters, 0010/001, as well as the draft in feet, 0010/002. Many elemental fields have no format,
// but each of the composites has one, because its parts are named nowhere else. The parts stand in
// the order in which they are written, with nothing between them: 150830Z is day 15, hour 08,
// minute 30 and zone Z.
std::vector<FieldFormat> Formats() {
    // In 5003 the mark 'O' is on the digits that enter the sum and 'R' on the digit that holds the
    // result, while the letters of the owner have no mark and stay out of it. For the number
    // 123456 the sum is 21, so the check digit is 1, and a container of the owner ABC is written
    // ABC1234561.
    return {
        {.number = "0007",
         .definition = "The name as it is painted on the ship.",
         .remarks = "Abbreviations in front of it, such as MV, are left out.",
         .relatedDocuments = "Harbor rules, section 2"},
        {.number = "0010", .definition = "How deep the ship lies in the water."},
        {.number = "5001",
         .definition = "Day, hour and minute.",
         .components = {{.fieldId = "0012/001", .label = "DAY"},
                        {.fieldId = "0013/001", .label = "HOUR"},
                        {.fieldId = "0014/001", .label = "MINUTE"},
                        {.fieldId = "0015/001", .label = "ZONE"}}},
        {.number = "5002",
         .definition = "A place at a quay.",
         .components = {{.fieldId = "0023/001", .label = "QUAY"},
                        {.fieldId = "0024/001", .label = "NUMBER"}}},
        {.number = "5003",
         .definition = "The check digit is the last one of the sum of the six digits before it.",
         .components = {{.fieldId = "0020/001", .label = "OWNER"},
                        {.fieldId = "0021/001", .label = "NUMBER", .checksum = 'O'},
                        {.fieldId = "0022/001", .label = "CHECK_DIGIT", .checksum = 'R'}}},
        {.number = "5004",
         .definition = "An amount with its unit.",
         .components = {{.fieldId = "0018/001", .label = "AMOUNT"},
                        {.fieldId = "0019/001", .label = "UNIT"}}},
    };
}

// Alternatives with the same position are different ways to fill one field. In SHIP, position 4
// takes meters or feet, told apart by their descriptors: M:4.5 or FT:15. In BERTH, position 1 has
// no descriptors, so the contents have to differ: N07 is a berth at a quay, while ANCHORAGE or a
// single digit is a place without one. Conditions count alternatives through the whole set, which
// is why kArrivalConditions calls the feet #UA5 although they are at position 4. A new alternative
// before them shifts that number.
std::vector<Set> Sets() {
    // CREW and TIDE are tables: both have type 2, a column header, and a justification for each
    // alternative. The header sets the width of the columns. NAME is padded to 20 and TASK to 7,
    // the longest that their fields allow, while the two digits of an hour get four places because
    // the title HOUR is wider. If such a field grows, the header has to be padded again. The
    // default of BERTH, PORT, has to be one of the codes for the side, and it is the one with key
    // 46.
    return {
        {.id = "DRILL",
         .name = "THIS IS ONLY A DRILL",
         .alternatives = {{.fieldId = "0005/001", .position = 1, .occurrence = 'M'}}},
        {.id = "MSGID",
         .name = "MESSAGE IDENTIFIER",
         .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0002/001", .position = 2, .occurrence = 'M'},
                          {.fieldId = "0003/001", .position = 3, .occurrence = 'O'},
                          {.fieldId = "0004/001", .position = 4, .occurrence = 'O'}},
         .defaults = {{.position = 1, .operatorCode = '!', .value = "MTF_ID"}}},
        {.id = "REF",
         .name = "EARLIER MESSAGE",
         .alternatives = {{.fieldId = "0006/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0001/002", .position = 2, .occurrence = 'M'},
                          {.fieldId = "0003/001", .position = 3, .occurrence = 'O'}}},
        {.id = "SHIP",
         .help = "One ship, as it introduces itself.",
         .name = "SHIP",
         .plainConditions = "A ship that comes from the sea names its last port.",
         .remarks = "Barges count as ships.",
         .example = "SHIP/SEA CAT/OYAB2/HELSINGØR/M:4.5//",
         .note = "The draft is that of the loaded ship.",
         .alternatives = {{.fieldId = "0007/001",
                           .position = 1,
                           .occurrence = 'M',
                           .label = "NAME",
                           .help = "Without the name of the company.",
                           .mfsLabel = "SHIP_NAME",
                           .functions = {{.mode = 'R', .name = "AskForShip"}}},
                          {.fieldId = "0008/001", .position = 2, .occurrence = 'M', .label = "CALL_SIGN"},
                          {.fieldId = "0009/001", .position = 3, .occurrence = 'O', .label = "LAST_PORT"},
                          {.fieldId = "0010/001", .position = 4, .occurrence = 'O', .descriptor = "M"},
                          {.fieldId = "0010/002", .position = 4, .occurrence = 'O', .descriptor = "FT"}},
         .positions =
             {{.position = 3, .name = "LAST PORT", .label = "LAST_PORT"},
              {.position = 4, .help = "In meters or in feet.", .name = "DRAFT", .mfsLabel = "DRAFT"}}},
        {.id = "TIME",
         .name = "TIME OF AN EVENT",
         .alternatives = {{.fieldId = "0011/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "5001/001", .position = 2, .occurrence = 'M'},
                          {.fieldId = "0004/001", .position = 3, .occurrence = 'M'}}},
        {.id = "HOLD",
         .name = "HOLD",
         .alternatives = {{.fieldId = "0016/001", .position = 1, .occurrence = 'M'}}},
        {.id = "CARGO",
         .name = "CARGO OF ONE OWNER",
         .alternatives = {{.fieldId = "0027/001", .position = 1, .occurrence = 'M', .label = "OWNER"},
                          {.fieldId = "0017/001", .position = 2, .occurrence = 'M', .repeated = '*'},
                          {.fieldId = "5004/001", .position = 3, .occurrence = 'M', .repeated = '*'}}},
        {.id = "BOX",
         .name = "CONTAINERS",
         .alternatives = {{.fieldId = "5003/001", .position = 1, .occurrence = 'M', .repeated = '*'}}},
        {.id = "CREW",
         .type = 2,
         .columnHeader = "/NAME                /BORN/TASK   ",
         .name = "CREW",
         .alternatives = {{.fieldId = "0027/001", .justification = 'L', .position = 1, .occurrence = 'M'},
                          {.fieldId = "0028/001", .justification = 'R', .position = 2, .occurrence = 'M'},
                          {.fieldId = "0029/001", .justification = 'L', .position = 3, .occurrence = 'O'}}},
        {.id = "WATER",
         .name = "FRESH WATER",
         .alternatives = {{.fieldId = "0030/001", .position = 1, .occurrence = 'M'}}},
        {.id = "FUEL",
         .name = "FUEL",
         .alternatives = {{.fieldId = "0031/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0030/001", .position = 2, .occurrence = 'M'}}},
        {.id = "WASTE",
         .type = 4,
         .name = "WASTE TO BE TAKEN",
         .alternatives = {{.fieldId = "5004/001", .position = 1, .occurrence = 'M'}}},
        {.id = "BERTH",
         .name = "PLACE FOR A SHIP",
         .alternatives = {{.fieldId = "5002/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0025/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0026/001", .position = 2, .occurrence = 'O'}},
         .defaults = {{.position = 2, .operatorCode = '=', .value = "PORT"}}},
        {.id = "WAIT",
         .name = "NO PLACE YET",
         .alternatives = {{.fieldId = "0025/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0005/001", .position = 2, .occurrence = 'O', .label = "REASON"}}},
        {.id = "TIDE",
         .type = 2,
         .columnHeader = "/DAY/HOUR/MINUTE/HEIGHT",
         .name = "HIGH AND LOW WATER",
         .alternatives = {{.fieldId = "0012/001", .justification = 'L', .position = 1, .occurrence = 'M'},
                          {.fieldId = "0013/001", .justification = 'L', .position = 2, .occurrence = 'M'},
                          {.fieldId = "0014/001", .justification = 'L', .position = 3, .occurrence = 'M'},
                          {.fieldId = "0032/001", .justification = 'R', .position = 4, .occurrence = 'M'}}},
        {.id = "TOPIC",
         .name = "TOPIC WITH ITS TEXT",
         .alternatives = {{.fieldId = "0005/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0099/001", .position = 2, .occurrence = 'M'}}},
        {.id = "MORE",
         .type = 1,
         .name = "MORE ABOUT THE SET BEFORE",
         .alternatives = {{.fieldId = "0099/001", .position = 1, .occurrence = 'M'}}},
        {.id = "NARR",
         .type = 1,
         .name = "MORE ABOUT SEVERAL SETS",
         .alternatives = {{.fieldId = "0099/001", .position = 1, .occurrence = 'M'}}},
        {.id = "RMKS",
         .type = 1,
         .name = "REMARKS",
         .alternatives = {{.fieldId = "0099/001", .position = 1, .occurrence = 'M'}}},
    };
}

/// Relational rules name a set by its number in the message, from 1 for the first set of the class, and a
/// segment by its first set.
constexpr char kArrivalRules[] = R"(% Whoever brings containers lists them, and nobody else does.
(8)QP ([7]F2,N = "BOXES")
% The crew list is for ships from abroad.
(9)M ([4]F3 = "HELSINGØR"/"KØGE")
% No ship has more than six holds.
(6S)P ([6S]@> 6)
% Who needs water and fuel also gives his waste away.
(12)M (([10]@) & ([11]@))
% Holds are numbered from 1, and no letter stands for two references in a row.
(6)F1 = [6S],T
(3),AF1 != [3],PF1
)";

// Set 3 is TIDE, behind DRILL and MSGID from the class, and its fourth field is the height. The
// rule compares the height of each line with that of the line before it and wants them to differ:
// 3.1 followed by 0.4 keeps it, 3.1 followed by 3.1 breaks it. The number 3 has to change if the
// class gets another row.
constexpr char kTideTableRules[] = R"(% After high water comes low water.
(3)FG,AF4 != [3]FG,PF4
)";

// Set 4 is BERTH, 5 is WAIT, and 6 and 7 are the two TIME sets for arrival and departure. A
// condition with !@ holds when the set is absent, so WAIT belongs in the order exactly when BERTH
// does not. The star stands for the rest of the text: N07 begins with N and makes the side
// mandatory, while ANCHORAGE and the buoy 3 do not. The last rule demands the arrival only where
// the departure is absent, so both may be given but not neither.
constexpr char kBerthOrderRules[] = R"(% There is a berth, or the ship has to wait.
(5)QP ([4]!@)
% At a quay it matters which side lies there.
(4)F2 M ([4]F1 = "N"* / "S"*)
% The order says when to come, when to leave, or both.
(6)M ([7]!@)
)";

/// Conditions name sets by their row and fields by their position: "#US4" is a set in row 4, "#SF3" a text at
/// position 3. The word behind it is for the reader.
constexpr char kArrivalConditions[] = R"(when #US4 SHIP.#SF3 LAST_PORT is absent : #US3 REFERENCE is present;
#US4 SHIP.#FF4 DRAFT is absent or #US4 SHIP.#FF4 DRAFT is #UA5 FEET or #US4 SHIP.#FF4 DRAFT <= 7.5;
)";

// Sets are counted in two ways here. Defaults and conditions count rows, beginning with the two of
// the class and including (START) and (END): the second TIME of ARRIVAL is row 15 of the message
// and so has setNumber 17. Relational rules leave (START) and (END) out, so that CREW is (9) in
// kArrivalRules although it is row 13. A set that is put in or taken out shifts the numbers of
// those behind it in both countings, and defaults, rules and conditions have to follow.
std::vector<Message> Messages() {
    // These are seconds since the beginning of 1970, each for the first of January at midnight,
    // universal time. The last one is beyond 2147483647, the largest signed 32-bit number, and
    // fits only because the type is unsigned. ICE REPORT is limited to the years from 2000 to 2010
    // and FERRY PLAN begins in 2090, so the catalogue holds a message that has expired and one
    // that is still to come.
    constexpr std::uint32_t kYear2000 = 946684800, kYear2010 = 1262304000, kYear2090 = 3786912000;
    // The rows (START) and (END) enclose a segment and pair like brackets, with the same
    // occurrence and repetition at both ends and the label at the start. In ARRIVAL the segment
    // OWNERS lies inside HOLDS, so each hold has its own owners, and each owner his cargo and
    // containers. BOX and CREW have the occurrence 'C', and the rules for (8) and (9) say when
    // they are needed. Where TIME comes twice, the labels and the defaults for its first field
    // tell arrival from departure.
    return {
        {.id = "ARRIVAL",
         .help = "Sent by the ship at least six hours before it reaches the outer buoy.",
         .rules = kArrivalRules,
         .purpose = "Tells the harbor office who comes, when, and with what.",
         .name = "ARRIVAL OF A SHIP",
         .plainConditions = "Containers are listed one by one.",
         .prepare = 'Y',
         .acnConditions = kArrivalConditions,
         .notes = "The office answers with a berth order.",
         .sponsors = "Harbor office",
         .remarks = "Ships without a radio hand it in at the pilot station.",
         .relatedDocuments = "Harbor rules, section 3",
         .rows = {{.id = "REF", .occurrence = 'O', .repetition = '*'},
                  {.id = "SHIP", .occurrence = 'M', .repetition = '-', .help = "The ship that comes."},
                  {.id = "TIME", .occurrence = 'M', .repetition = '-', .label = "ARRIVAL"},
                  {.id = "(START)", .occurrence = 'O', .repetition = '*', .label = "HOLDS"},
                  {.id = "HOLD", .occurrence = 'M', .repetition = '-'},
                  {.id = "(START)", .occurrence = 'M', .repetition = '*', .label = "OWNERS"},
                  {.id = "CARGO", .occurrence = 'M', .repetition = '-'},
                  {.id = "BOX", .occurrence = 'C', .repetition = '-'},
                  {.id = "(END)", .occurrence = 'M', .repetition = '*'},
                  {.id = "(END)", .occurrence = 'O', .repetition = '*'},
                  {.id = "CREW", .occurrence = 'C', .repetition = '-'},
                  {.id = "WATER", .occurrence = 'O', .repetition = '-', .sequence = 'A'},
                  {.id = "FUEL", .occurrence = 'O', .repetition = '-', .sequence = 'A'},
                  {.id = "WASTE", .occurrence = 'O', .repetition = '-', .sequence = 'A'},
                  {.id = "TIME", .occurrence = 'O', .repetition = '-', .label = "DEPARTURE"}},
         .defaults = {{.setNumber = 5, .fieldNumber = 1, .operatorCode = '!', .value = "ARRIVAL"},
                      {.setNumber = 17, .fieldNumber = 1, .operatorCode = '!', .value = "DEPARTURE"}},
         .functions = {{.name = "FillInShip", .mode = 'P'}}},
        {.id = "BERTH ORDER",
         .rules = kBerthOrderRules,
         .purpose = "Tells a ship where to go.",
         .name = "BERTH ORDER",
         .prepare = 'Y',
         .rows = {{.id = "SHIP", .occurrence = 'M', .repetition = '-', .help = "The ship that is told."},
                  {.id = "BERTH", .occurrence = 'O', .repetition = 'I'},  // 'I': one of these two
                  {.id = "WAIT", .occurrence = 'O', .repetition = 'I'},
                  {.id = "TIME", .occurrence = 'O', .repetition = '-', .label = "ARRIVAL"},
                  {.id = "TIME", .occurrence = 'O', .repetition = '-', .label = "DEPARTURE"}},
         .defaults = {{.setNumber = 6, .fieldNumber = 1, .operatorCode = '!', .value = "ARRIVAL"},
                      {.setNumber = 7, .fieldNumber = 1, .operatorCode = '!', .value = "DEPARTURE"}}},
        {.id = "TIDE TABLE",
         .rules = kTideTableRules,
         .name = "HIGH AND LOW WATER OF A MONTH",
         .prepare = 'Y',
         .startDate = kYear2000,
         .rows = {{.id = "TIDE", .occurrence = 'M', .repetition = '-'}}},
        {.id = "NOTICE",
         .name = "NOTICE TO ALL SHIPS",
         .prepare = 'N',
         .rows = {{.id = "TOPIC", .occurrence = 'M', .repetition = '*'},
                  {.id = "RMKS", .occurrence = 'O', .repetition = '-', .help = "Where to ask."}}},
        {.id = "ICE REPORT",
         .name = "ICE IN THE HARBOR, NOW SAID IN A NOTICE",
         .startDate = kYear2000,
         .expiryDate = kYear2010,
         .rows = {{.id = "TOPIC", .occurrence = 'M', .repetition = '-'}}},
        {.id = "FERRY PLAN",
         .name = "FERRIES OVER THE NEW BRIDGE",
         .startDate = kYear2090,
         .rows = {{.id = "TOPIC", .occurrence = 'M', .repetition = '-'}}},
    };
}

// The rows of the class come before those of its messages, so in each message DRILL is set 1 and
// MSGID set 2. The rule relies on that: the third field of MSGID, the serial number, is mandatory
// when set 1 is absent, so only a drill may leave it out. Another row here would shift the set
// numbers in the rules, conditions and defaults of the messages.
std::vector<Class> Classes() {
    // MORE, NARR and RMKS have to be ids from Sets(), and the class beside each has to be the one
    // where that set is found. MORE and NARR appear in no row of a message, so this is the only
    // place that refers to them. The ranges for field numbers divide elementals from composites:
    // 0001 to 0099 lie in the first, 5001 to 5004 in the second.
    return {
        {.name = "HARBOR",
         .fieldMarker = '/',
         .noDataMarker = '-',
         .descriptorMarker = ':',
         .endOfSetMarker = "//",
         .maximumLineLength = 69,
         .firstElemental = "0001",
         .lastElemental = "4999",
         .firstComposite = "5000",
         .lastComposite = "9998",
         .setInformation = "MORE",
         .setInformationClass = "HARBOR",
         .groupInformation = "NARR",
         .groupInformationClass = "HARBOR",
         .messageInformation = "RMKS",
         .messageInformationClass = "HARBOR",
         .rules = "% A message that is meant has a serial number.\n(2)F3 M ([1]!@)\n",
         .plainConditions = "Only drills go without a serial number.",
         .decimalPoint = '.',
         .help = "What ships and the harbor office write to each other.",
         .type = "ADatP-3",
         .rows = {{.id = "DRILL", .occurrence = 'O', .repetition = '-'},
                  {.id = "MSGID", .occurrence = 'M', .repetition = '-'}},
         .characterClasses = CommonCharacters()},
    };
}

}  // namespace

File Harbor() {
    // The members have to be named in the order in which File declares them, or the code does not
    // compile. Those that are left out, such as the encodings, keep their defaults.
    // SampleCatalogue() gives version, name and id for the whole catalogue, so they are missing
    // here.
    File file{.codes = Codes(),
              .formats = Formats(),
              .fields = Fields(),
              .sets = Sets(),
              .messages = Messages(),
              .classes = Classes()};
    // The name has to be the one in Classes(), because Number() finds the rows of the class by
    // comparing it with the class name of each message. The call comes after all tables are in the
    // file, as none of the records written out above names its own class.
    SetClass(file, "HARBOR");
    return file;
}

}  // namespace Legacy::Mission
