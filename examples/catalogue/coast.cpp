#include "examples/catalogue/describe.h"

namespace Legacy::Mission {
namespace {

std::vector<Code> Codes() {
    return {
        {.key = 201,
         .code = "AREA ?",
         .item = "One of the areas on the chart",
         .explanation = "The last letter may be any."},
        {.key = 202, .code = "[1 THROUGH 99]", .item = "Counted from 1 in each month"},
        {.key = 203, .code = "N", .item = "North"},
        {.key = 204, .code = "E", .item = "East"},
        {.key = 205, .code = "S", .item = "South"},
        {.key = 206, .code = "W", .item = "West"},
        {.key = 207, .code = "[0 THROUGH 12]", .item = "Beaufort"},
        {.key = 208, .code = "[0.0 THROUGH 20.0] (1 DECIMAL PLACE)", .item = "Meters"},
        {.key = 209, .code = "[1 THROUGH 48]", .item = "Hours"},
    };
}

std::vector<Field> Fields() {
    return {
        Elemental("0001/001", "REPORT", 1, 20, kAny, 'S'),
        Elemental("0002/001", "SENDER", 1, 30, kAny, 'S'),
        Elemental("0003/001", "NUMBER OF THE REPORT", 1, 2, kDigits, 'I', Keys(202, 202)),
        Elemental("0004/001", "MONTH", 3, 3, kLetters, 'S', Keys(101, 112)),
        Elemental("0009/001", "SEA AREA", 6, 6, kLetters | kDigits | kBlank, 'S', Keys(201, 201)),
        Elemental("0050/001", "WHERE THE WIND COMES FROM", 1, 1, kLetters, 'S', Keys(203, 206)),
        Elemental("0051/001", "FORCE OF THE WIND", 1, 2, kDigits, 'I', Keys(207, 207)),
        Elemental("0052/001", "HEIGHT OF THE WAVES", 3, 4, kDigits | kSpecial, 'F', Keys(208, 208)),
        Elemental("0053/001", "HOURS", 1, 2, kDigits, 'I', Keys(209, 209)),
        FreeText("0099/001", "FREE TEXT"),
    };
}

std::vector<Set> Sets() {
    return {
        {.id = "MSGID",
         .name = "REPORT IDENTIFIER",
         .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0002/001", .position = 2, .occurrence = 'M'},
                          {.fieldId = "0004/001", .position = 3, .occurrence = 'M'},
                          {.fieldId = "0003/001", .position = 4, .occurrence = 'M'}},
         .defaults = {{.position = 1, .operatorCode = '!', .value = "MTF_ID"}}},
        {.id = "AREA",
         .name = "SEA AREA",
         .alternatives = {{.fieldId = "0009/001", .position = 1, .occurrence = 'M'}}},
        {.id = "WIND",
         .name = "WIND",
         .alternatives = {{.fieldId = "0050/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0051/001", .position = 2, .occurrence = 'M'},
                          {.fieldId = "0051/001", .position = 3, .occurrence = 'O', .descriptor = "GUSTS"}},
         .positions = {{.position = 3, .name = "GUSTS"}}},
        {.id = "WAVES",
         .name = "WAVES",
         .alternatives = {{.fieldId = "0052/001", .position = 1, .occurrence = 'M'}}},
        {.id = "DECL",
         .name = "HOW LONG THE REPORT HOLDS",
         .alternatives = {{.fieldId = "0053/001", .position = 1, .occurrence = 'M'}}},
        {.id = "RMKS",
         .type = 1,
         .name = "REMARKS",
         .alternatives = {{.fieldId = "0099/001", .position = 1, .occurrence = 'M'}}},
    };
}

constexpr char kWeatherRules[] = R"(% Gusts are stronger than the wind.
(4)F3 > F2
% Whoever reports the wind of an area reports its waves, too.
(5)QP ([4]@)
)";

std::vector<Message> Messages() {
    return {
        {.id = "WEATHER",
         .rules = kWeatherRules,
         .purpose = "What ships along the coast have to expect.",
         .name = "WEATHER REPORT",
         .prepare = 'Y',
         .rows = {{.id = "REF", .className = "HARBOR", .occurrence = 'O', .repetition = '*'},
                  {.id = "(START)", .occurrence = 'M', .repetition = '*', .label = "AREAS"},
                  {.id = "AREA", .occurrence = 'M', .repetition = '-'},
                  {.id = "WIND", .occurrence = 'O', .repetition = '-'},
                  {.id = "WAVES", .occurrence = 'O', .repetition = '-'},
                  {.id = "(END)", .occurrence = 'M', .repetition = '*'},
                  {.id = "DECL", .occurrence = 'M', .repetition = '-'}}},
        {.id = "NOTICE",
         .name = "NOTICE ALONG THE COAST",
         .prepare = 'Y',
         .rows = {{.id = "AREA", .occurrence = 'M', .repetition = '*'},
                  {.id = "RMKS", .occurrence = 'M', .repetition = '-'}}},
    };
}

std::vector<Class> Classes() {
    std::vector<CharacterClass> characters = CommonCharacters();
    characters[3].table[';'] = ',';  // hosts may correct it
    return {
        {.name = "COAST",
         .fieldMarker = '/',
         .noDataMarker = '-',
         .descriptorMarker = ':',
         .endOfSetMarker = "//",
         .maximumLineLength = 80,
         .maximumLines = 60,
         .firstElemental = "0001",
         .lastElemental = "4999",
         .firstComposite = "5000",
         .lastComposite = "9998",
         .setInformation = "MORE",
         .setInformationClass = "HARBOR",
         .messageInformation = "RMKS",
         .messageInformationClass = "COAST",
         .wildCard = '?',
         .decimalPoint = '.',
         .help = "What the weather station tells ships along the coast.",
         .type = "USMTF",
         .rows = {{.id = "MSGID", .occurrence = 'M', .repetition = '-'}},
         .defaults = {{.setNumber = 1, .fieldNumber = 2, .operatorCode = '!', .value = "WEATHER STATION"}},
         .characterClasses = std::move(characters)},
    };
}

}  // namespace

File Coast() {
    File file{.codes = Codes(),
              .formats = {{.number = "0009", .definition = "A part of the sea off the coast."}},
              .fields = Fields(),
              .sets = Sets(),
              .messages = Messages(),
              .classes = Classes()};
    SetClass(file, "COAST");
    return file;
}

}  // namespace Legacy::Mission
