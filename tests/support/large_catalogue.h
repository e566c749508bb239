#pragma once

#include <string>

#include "examples/catalogue/sample_catalogue.h"

/// A catalogue of real size: that of the sample with some 300 messages, 1,500 sets, 5,000 fields and 30,000
/// codes more for each `size`, all in class HARBOR.
inline Legacy::Mission::File LargeCatalogue(int size = 1) {
    using namespace Legacy::Mission;
    File file = SampleCatalogue();
    const auto name = [](const std::string& word, int number) { return word + " " + std::to_string(number); };
    const auto id = [](int number) {  // 0100/000 and so on
        std::string digits = std::to_string(1000000 + number);
        return digits.substr(0, 4) + '/' + digits.substr(4);
    };
    constexpr char kHelp[] =
        "Fill in what the paper says. Who does not have the paper asks at the harbor office, "
        "which is open from eight to five, and on Saturdays until noon.";

    constexpr int kCodesOfField = 6, kFieldsOfSet = 4, kSetsOfMessage = 12;
    for (int number = 0; number < 30000 * size; ++number) {
        file.codes.push_back(
            {.key = 1000 + number, .code = name("ITEM", number), .item = name("Item", number)});
    }
    const auto firstField = static_cast<std::int32_t>(file.fields.size()) + 1;
    for (int number = 0; number < 5000 * size; ++number) {
        Field field{.fieldNumber = firstField + number,
                    .id = id(number),
                    .className = "HARBOR",
                    .formatClassName = "HARBOR",
                    .minimumLength = 1,
                    .maximumLength = 20,
                    .characterMask = 15,
                    .acnType = 'S',
                    .name = name("FIELD", number),
                    .help = kHelp};
        for (int code = 0; code < kCodesOfField; ++code) {
            field.codes.push_back({1000 + number * kCodesOfField + code});
        }
        file.fields.push_back(std::move(field));
    }
    for (int number = 0; number < 1500 * size; ++number) {
        Set set{.id = "SET" + std::to_string(number),
                .className = "HARBOR",
                .help = kHelp,
                .name = name("SET", number)};
        for (int position = 1; position <= kFieldsOfSet; ++position) {
            const int field = (number * kFieldsOfSet + position) % (5000 * size);
            set.alternatives.push_back({.fieldNumber = firstField + field,
                                        .fieldId = id(field),
                                        .className = "HARBOR",
                                        .position = position,
                                        .occurrence = position == 1 ? 'M' : 'O'});
        }
        file.sets.push_back(std::move(set));
    }
    for (int number = 0; number < 300 * size; ++number) {
        Message message{.id = name("MESSAGE", number),
                        .className = "HARBOR",
                        .help = kHelp,
                        .purpose = kHelp,
                        .name = name("MESSAGE", number),
                        .prepare = 'Y'};
        for (int row = 1; row <= kSetsOfMessage; ++row) {
            message.rows.push_back({.id = "SET" + std::to_string((number * 5 + row) % (1500 * size)),
                                    .className = "HARBOR",
                                    .position = row + 2,
                                    .occurrence = row == 1 ? 'M' : 'O',
                                    .repetition = '-'});
        }
        file.messages.push_back(std::move(message));
    }
    return file;
}
