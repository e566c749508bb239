#include "examples/catalogue/describe.h"

namespace Legacy::Mission {
namespace {

std::vector<Code> Codes() {
    return {
        {.key = 401, .code = "[0 THROUGH 100]", .item = "Percent"},
        {.key = 402, .code = "127", .item = "The sensor is broken"},
    };
}

std::vector<Field> Fields() {
    return {
        Elemental("0080/001", "NUMBER OF A BUOY", 1, 4, kDigits, 'I'),
        Elemental("0081/001", "NAME OF A BUOY", 1, 10, kAny, 'S'),
        Elemental("0082/001", "COLOR", 1, 3, kLetters, 'S'),
        Elemental("0083/001", "LATITUDE", 1, 8, kDigits | kSpecial, 'F'),
        Elemental("0083/002", "LONGITUDE", 1, 9, kDigits | kSpecial, 'F'),
        Elemental("0084/001", "CHARGE OF THE BATTERY", 1, 3, kDigits, 'I', Keys(401, 401)),
        Elemental("0084/002", "STATE OF THE SENSOR", 3, 3, kDigits, 'I', Keys(402, 402)),
        Elemental("0085/001", "LAMPS THAT BURN", 4, 4, kDigits, 'S'),
        Elemental("0086/001", "HOUR", 1, 2, kDigits, 'I'),
        Elemental("0086/002", "MINUTE", 1, 2, kDigits, 'I'),
        Elemental("0087/001", "HEIGHT OF THE WAVES", 1, 4, kDigits | kSpecial, 'F'),
        Elemental("0088/001", "TEMPERATURE", 1, 5, kDigits | kSpecial, 'F'),
        Composite("5010/001", "TIME OF DAY", 2, 4),
    };
}

/// How values lie in the bits of a message: 'U' number, 'L' text with an end, 'F' text of fixed length, 'B'
/// bits, 'C' the components. A number n stands for (n + offset) * p / q + postOffset.
std::vector<FieldEncoding> Encodings() {
    const auto number = [](const char* fieldId, std::uint32_t bits) {
        return FieldEncoding{
            .fieldId = fieldId, .type = 'U', .bitSize = bits, .pIncrement = 1, .qIncrement = 1};
    };
    return {
        number("0080/001", 12),
        {.fieldId = "0081/001", .type = 'L', .bitSize = 70, .regularExpression = "[A-Z][A-Z0-9 ]*"},
        {.fieldId = "0082/001", .type = 'F', .bitSize = 21},
        {.fieldId = "0083/001",
         .type = 'U',
         .bitSize = 21,
         .decimalPlaces = 4,
         .pIncrement = 1,
         .qIncrement = 10000,
         .length = 7},
        {.fieldId = "0083/002",
         .type = 'U',
         .bitSize = 22,
         .decimalPlaces = 4,
         .pIncrement = 1,
         .qIncrement = 10000,
         .length = 8},
        number("0084/001", 7),
        number("0084/002", 7),
        {.fieldId = "0085/001", .type = 'B', .bitSize = 4},
        number("0086/001", 5),
        number("0086/002", 6),
        {.fieldId = "0087/001",
         .type = 'U',
         .bitSize = 8,
         .decimalPlaces = 1,
         .pIncrement = 1,
         .qIncrement = 10,
         .length = 4},
        {.fieldId = "0088/001",
         .type = 'U',
         .bitSize = 9,
         .decimalPlaces = 1,
         .pIncrement = 1,
         .qIncrement = 10,
         .postOffset = static_cast<std::uint32_t>(-5),
         .length = 4},
        {.fieldId = "5010/001", .type = 'C'},
    };
}

std::vector<Set> Sets() {
    return {
        {.id = "BUOY",
         .name = "BUOY",
         .alternatives = {{.fieldId = "0080/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0081/001", .position = 2, .occurrence = 'O'},
                          {.fieldId = "0082/001", .position = 3, .occurrence = 'M'}}},
        {.id = "POSITION",
         .name = "POSITION",
         .alternatives = {{.fieldId = "0083/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0083/002", .position = 2, .occurrence = 'M'}}},
        {.id = "STATE",
         .name = "STATE OF THE BUOY",
         .alternatives = {{.fieldId = "0084/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0084/002", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0085/001", .position = 2, .occurrence = 'O'}}},
        {.id = "READING",
         .name = "READING OF THE SENSORS",
         .alternatives = {{.fieldId = "5010/001", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0088/001", .position = 2, .occurrence = 'O'}}},
        {.id = "WAVES",
         .name = "WAVES SINCE THE LAST READING",
         .alternatives = {{.fieldId = "0087/001", .position = 1, .occurrence = 'M', .repeated = '*'}}},
    };
}

std::vector<Message> Messages() {
    return {
        {.id = "K01.3",
         .purpose = "A buoy sends it by radio, in as few bits as possible.",
         .name = "BUOY REPORT",
         .rows = {{.id = "BUOY", .occurrence = 'M', .repetition = '-'},
                  {.id = "POSITION", .occurrence = 'M', .repetition = '-'},
                  {.id = "STATE", .occurrence = 'O', .repetition = '-'},
                  {.id = "(START)", .occurrence = 'O', .repetition = '*', .label = "READINGS"},
                  {.id = "READING", .occurrence = 'M', .repetition = '-'},
                  {.id = "WAVES", .occurrence = 'O', .repetition = '*'},
                  {.id = "(END)", .occurrence = 'O', .repetition = '*'}}},
    };
}

}  // namespace

File Buoys() {
    File file{.codes = Codes(),
              .formats = {{.number = "5010",
                           .definition = "Universal time.",
                           .components = {{.fieldId = "0086/001", .label = "HOUR"},
                                          {.fieldId = "0086/002", .label = "MINUTE"}}}},
              .fields = Fields(),
              .encodings = Encodings(),
              .sets = Sets(),
              .messages = Messages(),
              // The header of a binary message names the class by a number that stands for this very name.
              .classes = {{.name = "VMF-6017B",
                           .maximumLineLength = 69,
                           .decimalPoint = '.',
                           .type = "VMF",
                           .characterClasses = CommonCharacters()}}};
    SetClass(file, "VMF-6017B");
    return file;
}

}  // namespace Legacy::Mission
