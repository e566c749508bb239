#include "legacy/catalogue/answers/value_check.h"

#include <gtest/gtest.h>

#include "legacy/catalogue/answers/characters.h"
#include "support/opened_catalogue.h"

namespace Legacy {
namespace {

Mission::File FileWith(std::vector<Mission::Field> fields, char wildCard = 0) {
    Mission::File file;
    file.classes = {{.name = "ANY", .maximumLineLength = 69, .wildCard = wildCard, .decimalPoint = '.'}};
    file.classes[0].characterClasses = {{.letter = 'N'}, {.letter = 'S', .quantifier = 'Y'}};
    for (const unsigned char digit : std::string("0123456789"))
        file.classes[0].characterClasses[0].table[digit] = digit;
    file.classes[0].characterClasses[1].table['%'] = '%';
    file.classes[0].characterClasses[1].table[0x80] = 0x80;  // the euro sign
    for (Mission::Field& field : fields) field.className = "ANY";
    file.fields = std::move(fields);
    return file;
}

int Check(const OpenedCatalogue& catalogue, std::string_view value, int element = 0,
          const char* field = "0001/001") {
    const Model::Catalogue& root = catalogue->Root();
    return static_cast<int>(
        CheckLegalValue(*catalogue, *root.fields.Find(field, ""), *root.classes.Find("ANY"), value, element)
            .code);
}

TEST(ValueCheck, GoesByTheCodesOfTheField) {
    struct Case {
        std::vector<const char*> codes;
        char wildCard;
        const char* value;
        int code;
    };
    std::string withoutMany = "(AA THROUGH ZZ) (OMIT I";
    for (char first = 'A'; first <= 'H'; ++first) {
        for (char second = 'A'; second <= 'H'; ++second) (withoutMany += ", ") += {first, second};
    }
    withoutMany += ')';
    for (const auto& [codes, wildCard, value, code] :
         {Case{{}, 0, "X", 0},
          {{"AA", "BØ"}, 0, "BØ", 0},
          {{"AA", "BØ"}, 0, "B", 20},
          {{"AA", "BØ"}, '*', "B*", 0},
          {{"A*C"}, '*', "AØC", 0},
          {{"A*C"}, '*', "AC", 20},
          {{"A*C"}, 0, "ABC", 20},
          {{"1 THROUGH 9", "X"}, 0, "X", 0},
          // a range is read up to its first "(" when something is wrong behind it, or accepts everything
          {{"[1 THROUGH 9]", "X"}, 0, "5", 0},
          {{"[1 THROUGH 9]", "X"}, 0, "Y", 19},
          // what lies between the bounds is not out of range
          {{"[001 THROUGH 250]"}, 0, "42", 20},
          {{"[001 THROUGH 250]"}, 0, "251", 19},
          {{"[0.0 THROUGH 9.9]", "[20 THROUGH 30]"}, 0, "1.50", 20},
          {{"[0.0 THROUGH 9.9]", "[20 THROUGH 30]"}, 0, "+4.0", 20},
          {{"[0.0 THROUGH 9.9]", "[20 THROUGH 30]"}, 0, "7.", 20},
          {{"[0.0 THROUGH 9.9]", "[20 THROUGH 30]"}, 0, "15.0", 19},
          {{"[1 THROUGH 9] (?)"}, 0, "10", 19},
          {{"[1 THROUGH 9] (?)"}, 0, "3", 0},
          {{"(1 THROUGH 9) (?)"}, 0, "10", 0},
          {{"[1 THROUGH 9]", "[A THROUGH C]"}, 0, "B", 0},
          {{withoutMany.c_str()}, 0, "HH", 19},
          {{withoutMany.c_str()}, 0, "HJ", 0},
          {{"X", "LITERAL"}, 0, "Y", 0}}) {
        Mission::File file = FileWith({{.id = "0001/001", .maximumLength = 20}}, wildCard);
        for (const char* text : codes) {
            const auto key = static_cast<std::int32_t>(file.codes.size());
            file.codes.push_back({.key = key, .code = text});
            file.fields[0].codes.push_back({key});
        }
        EXPECT_EQ(Check(OpenedCatalogue(file), value), code)
            << value << " against " << (codes.empty() ? "" : codes[0]);
    }
}

TEST(ValueCheck, SaysTheBoundsOfASingleRangeOfNumbers) {
    Mission::File file = FileWith({{.id = "0001/001", .codes = {{1}}}});
    const auto check = [&](const char* range) {
        file.codes = {{.key = 1, .code = range}};
        const OpenedCatalogue catalogue(file);
        const Model::Catalogue& root = catalogue->Root();
        const ValueCheck result =
            CheckLegalValue(*catalogue, *root.fields.Find("0001/001", ""), *root.classes.Find("ANY"), "100");
        return std::to_string(static_cast<int>(result.code)) + " " + std::string(result.lowest) + "-" +
               std::string(result.highest) + (result.plainNumbers ? " plain" : "");
    };
    EXPECT_EQ(check("[1 THROUGH 99]"), "19 1-99 plain");
    EXPECT_EQ(check("[1 THROUGH 99] (1 DECIMAL PLACE)"), "19 1-99");
    EXPECT_EQ(check("[A THROUGH C]"), "19 -");
}

TEST(ValueCheck, JudgesElementsOfTemplates) {
    const OpenedCatalogue catalogue(FileWith({
        {.id = "0001", .fieldTemplate = "F(N1,N1,N1,N1),V(5,7),V(1K-2K),P(0002,0001,0003),V(ALL):"},
        {.id = "0002", .fieldTemplate = "F(N1),P(0004,0002):"},
        {.id = "0003", .fieldTemplate = "F(N1),V(3):"},
        {.id = "0004", .fieldTemplate = "F(N1),V(4):"},
        {.id = "0005", .fieldTemplate = "F(N1),V(1-3,5):"},
    }));
    EXPECT_EQ(Check(catalogue, "7", 1, "0001"), 0);
    EXPECT_EQ(Check(catalogue, "6", 1, "0001"), 20);
    EXPECT_EQ(Check(catalogue, "1500", 2, "0001"), 0);
    EXPECT_EQ(Check(catalogue, "3", 3, "0001"), 0);
    EXPECT_EQ(Check(catalogue, "4", 3, "0001"), 0);
    EXPECT_EQ(Check(catalogue, "5", 3, "0001"), 20);
    EXPECT_EQ(Check(catalogue, "X", 4, "0001"), 0);
    EXPECT_EQ(Check(catalogue, "X", 0, "0001"), 0);
    EXPECT_EQ(Check(catalogue, "5", 1, "0002"), 20) << "a template that names its own field";
    EXPECT_EQ(Check(catalogue, "9", 1, "0005"), 0) << "values and ranges together bind nobody";
}

TEST(IllegalCharacter, IsWhatNoClassInTheMaskHas) {
    const OpenedCatalogue catalogue(FileWith({}, '*'));
    const Model::Class& messageClass = *catalogue->Root().classes.Find("ANY");
    struct Case {
        const char* value;
        std::uint32_t mask;
        char kind;
        std::optional<std::pair<int, int>> place;
    };
    for (const auto& [value, mask, kind, place] : {Case{"", 1, 'E', {}},
                                                   {"123", 1, 'E', {}},
                                                   {"12X", 1, 'E', {{0, 2}}},
                                                   {"1*3", 1, 'E', {}},
                                                   // a character of a class that counts only at the end
                                                   {"12%", 3, 'E', {}},
                                                   {"1%2", 3, 'E', {{0, 1}}},
                                                   {"12€", 3, 'E', {}},
                                                   {"12é", 3, 'E', {{0, 2}}},
                                                   {"12\xFF", 3, 'E', {{0, 2}}},
                                                   // of any class
                                                   {"12%", 0, 'E', {}},
                                                   {"12é", 0, 'E', {{0, 2}}},
                                                   // markers and lines
                                                   {"1/2", 1, 'E', {{0, 1}}},
                                                   {"1/2", 1, 'f', {}},
                                                   {"1\n2", 1, 'f', {{0, 1}}},
                                                   {"1\n\t2/", 1, 'F', {}},
                                                   {"1\nX", 1, 'F', {{1, 0}}}}) {
        const auto wrong = FindIllegalCharacter(value, messageClass, mask, kind, '/', ':');
        EXPECT_EQ(wrong ? std::optional(std::pair(wrong->line, wrong->column)) : std::nullopt, place)
            << value;
    }
}

TEST(IllegalCharacter, IsHardlyAnyInAClassThatSaysNothingOfThem) {
    Mission::File file = FileWith({}, '*');
    file.classes.front().characterClasses.clear();
    const OpenedCatalogue catalogue(file);
    const Model::Class& messageClass = *catalogue->Root().classes.Find("ANY");
    for (const std::uint32_t mask : {0u, 15u}) {
        EXPECT_FALSE(FindIllegalCharacter("08:00, Ø 5%", messageClass, mask, 'E', '/', ':'));
        EXPECT_FALSE(FindIllegalCharacter("1/2\n3", messageClass, mask, 'F', '/', ':'));
        for (const char* const wrong : {"A/B", "A\nB", "A\xFF"})
            EXPECT_TRUE(FindIllegalCharacter(wrong, messageClass, mask, 'E', '/', ':')) << wrong;
    }
    // Hosts see what the file says.
    EXPECT_EQ(messageClass.characters.masks['A'], 0u);
}

TEST(Characters, OfAMaskAreListedAsUtf8) {
    CLASS_DEFINITION_T messageClass{};
    messageClass.no_data_marker = '-';
    messageClass.field_marker = '/';
    messageClass.characters.masks['A'] = 1;
    messageClass.characters.masks[0x80] = 1;
    messageClass.characters.masks[0xD8] = 3;
    messageClass.characters.masks['B'] = 2;
    EXPECT_EQ(LegalCharacters(messageClass, 1, false), "-A€Ø");
    EXPECT_EQ(LegalCharacters(messageClass, 2, true), "-/BØ");
}

}  // namespace
}  // namespace Legacy
