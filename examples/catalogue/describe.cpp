#include "examples/catalogue/describe.h"

namespace Legacy::Mission {

CharacterClass Members(Characters bit, char letter, std::string_view characters) {
    CharacterClass result{.bit = static_cast<std::int32_t>(bit), .letter = letter};
    for (const char character : characters) {
        const auto code = static_cast<unsigned char>(character);
        result.table[code] = code;
    }
    return result;
}

std::vector<CharacterClass> CommonCharacters() {
    return {Members(kLetters, 'A', "ABCDEFGHIJKLMNOPQRSTUVWXYZ\xC4\xC5\xC6\xD6\xD8\xDC"),  // with Ä Å Æ Ö Ø Ü
            Members(kDigits, 'N', "0123456789"), Members(kBlank, 'B', " "),
            Members(kSpecial, 'S', ".,-()?+'")};
}

std::vector<FieldCode> Keys(std::int32_t first, std::int32_t last) {
    std::vector<FieldCode> codes;
    for (std::int32_t key = first; key <= last; ++key) codes.push_back({key});
    return codes;
}

Field Elemental(const char* id, const char* name, std::uint32_t shortest, std::uint32_t longest,
                std::uint32_t characters, char acnType, std::vector<FieldCode> codes) {
    return {.id = id,
            .minimumLength = shortest,
            .maximumLength = longest,
            .characterMask = characters,
            .acnType = acnType,
            .name = name,
            .codes = std::move(codes)};
}

Field Composite(const char* id, const char* name, std::uint32_t shortest, std::uint32_t longest) {
    Field field = Elemental(id, name, shortest, longest, kAny, 'S');
    field.kind = 'C';
    return field;
}

Field FreeText(const char* id, const char* name) {
    Field field = Elemental(id, name, 1, 0, kAny, 'S');
    field.kind = 'F';
    return field;
}

Field Templated(const char* id, const char* name, std::uint32_t shortest, std::uint32_t longest,
                const char* fieldTemplate) {
    Field field = Elemental(id, name, shortest, longest, kAny, 'S');
    field.kind = 'T';
    field.fieldTemplate = fieldTemplate;
    return field;
}

void SetClass(File& file, const std::string& className) {
    const auto set = [&](auto& records) {
        for (auto& record : records) {
            if (record.className.empty()) record.className = className;
        }
    };
    set(file.formats);
    for (FieldFormat& format : file.formats) set(format.components);
    set(file.fields);
    set(file.encodings);
    set(file.sets);
    for (Set& each : file.sets) set(each.alternatives);
    set(file.messages);
    for (Message& message : file.messages) set(message.rows);
    for (Class& messageClass : file.classes) set(messageClass.rows);
}

}  // namespace Legacy::Mission
