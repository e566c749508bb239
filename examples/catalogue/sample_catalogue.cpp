#include "examples/catalogue/sample_catalogue.h"

#include <string_view>

using namespace Legacy::Mission;

namespace {

/// Classes of characters, by which fields say what may stand in them.
enum Characters : std::uint32_t { kLetters = 1, kDigits = 2, kBlank = 4, kSpecial = 8, kAny = 15 };

CharacterClass Members(Characters bit, char letter, std::string_view characters) {
    CharacterClass result{.bit = static_cast<std::int32_t>(bit), .letter = letter};
    for (const char character : characters) {
        const auto code = static_cast<unsigned char>(character);
        result.table[code] = code;
    }
    return result;
}

std::vector<FieldCode> CodesFrom(std::int32_t first, std::int32_t last) {
    std::vector<FieldCode> codes;
    for (std::int32_t key = first; key <= last; ++key) codes.push_back({key});
    return codes;
}

std::vector<Code> Codes() {
    return {
        {.key = 1, .code = "FISH", .item = "Fish"},
        {.key = 2, .code = "TIMBER", .item = "Timber"},
        {.key = 3, .code = "NONE", .item = "No cargo"},
        {.key = 10, .code = "1 THROUGH 12", .item = "Number of a berth"},
    };
}

std::vector<FieldFormat> Formats() {
    return {
        {.number = "0001", .className = "HARBOR", .definition = "What a message is called."},
        {.number = "0002", .className = "HARBOR", .definition = "What a ship is called."},
        {.number = "0003", .className = "HARBOR", .definition = "What a ship carries."},
        {.number = "0004", .className = "HARBOR", .definition = "A place at the quay."},
        {.number = "0005", .className = "HARBOR", .definition = "Whatever there is to say."},
    };
}

std::vector<Field> Fields() {
    return {
        {.id = "0001/001",
         .className = "HARBOR",
         .minimumLength = 1,
         .maximumLength = 20,
         .characterMask = kAny,
         .acnType = 'S',
         .name = "MESSAGE NAME"},
        {.id = "0002/001",
         .className = "HARBOR",
         .minimumLength = 1,
         .maximumLength = 20,
         .characterMask = kAny,
         .acnType = 'S',
         .name = "SHIP"},
        {.id = "0003/001",
         .className = "HARBOR",
         .minimumLength = 4,
         .maximumLength = 6,
         .characterMask = kLetters,
         .acnType = 'S',
         .name = "CARGO",
         .codes = CodesFrom(1, 3)},
        {.id = "0004/001",
         .className = "HARBOR",
         .minimumLength = 1,
         .maximumLength = 2,
         .characterMask = kDigits,
         .acnType = 'I',
         .name = "BERTH",
         .codes = CodesFrom(10, 10)},
        {.id = "0005/001",
         .className = "HARBOR",
         .kind = 'F',
         .minimumLength = 1,
         .maximumLength = 69,
         .characterMask = kAny,
         .acnType = 'S',
         .name = "FREE TEXT"},
    };
}

std::vector<Set> Sets() {
    return {
        {.id = "MSGID",
         .className = "HARBOR",
         .name = "MESSAGE IDENTIFIER",
         .alternatives = {{.fieldId = "0001/001", .className = "HARBOR", .position = 1, .occurrence = 'M'}},
         .defaults = {{.position = 1, .operatorCode = '!', .value = "MTF_ID"}}},
        {.id = "SHIP",
         .className = "HARBOR",
         .name = "SHIP",
         .alternatives = {{.fieldId = "0002/001", .className = "HARBOR", .position = 1, .occurrence = 'M'},
                          {.fieldId = "0003/001", .className = "HARBOR", .position = 2, .occurrence = 'O'}}},
        {.id = "BERTH",
         .className = "HARBOR",
         .name = "BERTH",
         .alternatives = {{.fieldId = "0004/001", .className = "HARBOR", .position = 1, .occurrence = 'M'}}},
        {.id = "RMKS",
         .className = "HARBOR",
         .type = 1,
         .name = "REMARKS",
         .alternatives = {{.fieldId = "0005/001", .className = "HARBOR", .position = 1, .occurrence = 'M'}}},
    };
}

std::vector<Message> Messages() {
    const Row msgid{.id = "MSGID", .className = "HARBOR", .occurrence = 'M', .repetition = '-'};
    const Row ship{.id = "SHIP", .className = "HARBOR", .occurrence = 'M', .repetition = '-'};
    const Row berth{.id = "BERTH", .className = "HARBOR", .occurrence = 'M', .repetition = '-'};
    const Row remarks{.id = "RMKS", .className = "HARBOR", .occurrence = 'O', .repetition = '-'};
    return {
        {.id = "ARRIVAL",
         .className = "HARBOR",
         .name = "ARRIVAL OF A SHIP",
         .prepare = 'Y',
         .rows = {msgid, ship, remarks}},
        {.id = "BERTH ORDER",
         .className = "HARBOR",
         .name = "BERTH ORDER",
         .prepare = 'Y',
         .rows = {msgid, ship, berth, remarks}},
        {.id = "NOTICE",
         .className = "HARBOR",
         .name = "NOTICE TO ALL",
         .prepare = 'Y',
         .rows = {msgid, remarks}},
    };
}

std::vector<Class> Classes() {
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
         .decimalPoint = '.',
         .type = "ADatP-3",
         .characterClasses = {Members(kLetters, 'A', "ABCDEFGHIJKLMNOPQRSTUVWXYZ"),
                              Members(kDigits, 'N', "0123456789"), Members(kBlank, 'B', " "),
                              Members(kSpecial, 'S', ".,-()?")}},
    };
}

/// Fills in what follows from the rest: the numbers of fields and of rows.
void Number(File& file) {
    for (Field& field : file.fields) {
        field.fieldNumber = static_cast<std::int32_t>(&field - file.fields.data()) + 1;
        if (field.formatClassName.empty()) field.formatClassName = field.className;
    }
    for (Set& set : file.sets) {
        for (Alternative& alternative : set.alternatives) {
            for (const Field& field : file.fields) {
                if (field.id == alternative.fieldId && field.className == alternative.className) {
                    alternative.fieldNumber = field.fieldNumber;
                }
            }
        }
    }
    for (Message& message : file.messages) {
        std::int32_t position = 0;
        for (const Class& messageClass : file.classes) {
            if (messageClass.name == message.className) position = static_cast<int>(messageClass.rows.size());
        }
        for (Row& row : message.rows) row.position = ++position;
    }
}

}  // namespace

File SampleCatalogue() {
    File file{.version = "1.2",
              .name = "HARBOR",
              .id = "2024061501",
              .description = "Messages of a small harbor",
              .codes = Codes(),
              .formats = Formats(),
              .fields = Fields(),
              .sets = Sets(),
              .messages = Messages(),
              .classes = Classes()};
    Number(file);
    return file;
}
