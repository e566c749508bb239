#include "legacy/catalogue/load/load.h"

#include <functional>
#include <limits>
#include <tuple>

#include <gmock/gmock.h>

#include "examples/catalogue/sample_catalogue.h"
#include "legacy/catalogue/load/loaded_catalogue.h"
#include "legacy/catalogue/mission/mission_file_error.h"
#include "runtime/log_file.h"

namespace Legacy {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using Texts = std::vector<std::string>;

Texts TextsOf(const Store::List<Store::Text>& list) {
    Texts texts;
    for (const std::string_view text : list) texts.emplace_back(text);
    return texts;
}

/// A class "ANY", some codes, and perhaps a field "0001/001".
Mission::File FileWith(std::vector<Mission::Field> fields) {
    Mission::File file;
    file.classes = {{.name = "ANY",
                     .maximumLineLength = 69,
                     .type = "ADatP-3",
                     .characterClasses = {{.bit = 1, .letter = 'A'}, {.bit = 2, .letter = 'N'}}}};
    file.codes = {{.key = 1, .code = "BB"},          {.key = 2, .code = "A"},
                  {.key = 3, .code = "1 THROUGH 9"}, {.key = 4, .code = "LITERAL ABC"},
                  {.key = 5, .code = "ÆØÅ"},         {.key = 5, .code = "SECOND"}};
    for (Mission::Field& field : fields) {
        if (field.id.empty()) field.id = "0001/001";
        if (field.className.empty()) field.className = "ANY";
    }
    file.fields = std::move(fields);
    return file;
}

TEST(Loading, SortsTheCodesOfAFieldIntoValuesAndRanges) {
    struct Case {
        std::vector<Mission::FieldCode> codes;
        char type;
        Texts values, ranges;
        unsigned minimumLength, maximumLength;
    };
    for (const Case& expected : {Case{{}, 'N', {}, {}, 2, 2},
                                 {{{1}}, 'S', {"BB"}, {}, 2, 2},
                                 {{{1}, {2}}, 'V', {"A", "BB"}, {}, 1, 2},
                                 {{{3}}, 'R', {}, {"1 THROUGH 9"}, 2, 2},
                                 {{{1}, {2}, {3}}, 'B', {"A", "BB"}, {"1 THROUGH 9"}, 1, 2},
                                 {{{5}}, 'S', {"ÆØÅ"}, {}, 2, 3},
                                 // the last code decides whether a field is a literal one
                                 {{{4}}, 'l', {}, {"LITERAL ABC"}, 2, 2},
                                 {{{1}, {4}}, 'L', {"BB"}, {"LITERAL ABC"}, 2, 2},
                                 {{{4}, {1}}, 'B', {"BB"}, {"LITERAL ABC"}, 2, 2}}) {
        const LoadedCatalogue catalogue(
            FileWith({{.minimumLength = 2, .maximumLength = 2, .codes = expected.codes}}));
        const Model::Field& field = *catalogue->fields.Find("0001/001", "ANY");
        EXPECT_EQ(field.legalValuesType, expected.type);
        EXPECT_EQ(TextsOf(field.values), expected.values);
        EXPECT_EQ(TextsOf(field.ranges), expected.ranges);
        EXPECT_EQ(field.minimumLength, expected.minimumLength);
        EXPECT_EQ(field.maximumLength, expected.maximumLength);
    }
}

TEST(Loading, WritesTheLegalValuesOfTemplatesOut) {
    struct Case {
        const char* qualifier;
        char elementType, fieldType;
        Texts texts, values;
    };
    for (const Case& expected :
         {Case{"V(ALL)", 'N', 'N', {}, {}},
          {"V(7,5)", 'V', 'N', {"7", "5"}, {"5", "7"}},
          {"V(12K,\"X\")", 'V', 'N', {"12K", "12000", "X"}, {"12000", "12K", "X"}},
          {"V(1K-3K,\"X\")", 'B', 'N', {"[1K THROUGH 3K]", "[1000 THROUGH 3000]", "X"}, {}},
          {"V(5-2M)", 'R', 'N', {"[5 THROUGH 2M]", "[5 THROUGH 2000000]"}, {}},
          {"P(0002,0001)", 'P', 'P', {"0002", "0001"}, {}}}) {
        const LoadedCatalogue catalogue(
            FileWith({{.kind = 'T', .fieldTemplate = "F(N1-7)," + std::string(expected.qualifier) + ":"}}));
        const Model::Field& field = *catalogue->fields.Find("0001/001", "ANY");
        ASSERT_EQ(field.elements.size(), 1u);
        EXPECT_EQ(field.elements[0].legalValuesType, expected.elementType) << expected.qualifier;
        EXPECT_EQ(field.legalValuesType, expected.fieldType);
        EXPECT_EQ(TextsOf(field.elements[0].texts), expected.texts);
        EXPECT_EQ(TextsOf(field.elements[0].values), expected.values);
        EXPECT_EQ(field.elements[0].characterMask, 2u);
        EXPECT_EQ(field.elements[0].maximumLength, 7u);
    }

    const LoadedCatalogue decimals(FileWith({{.kind = 'T', .fieldTemplate = "F(N4.1-2),V(1-9):"}}));
    EXPECT_EQ(TextsOf(decimals->fields.Find("0001/001", "ANY")->elements[0].texts),
              Texts{"[1 THROUGH 9](1 TO 2 DECIMAL PLACES)"});
}

TEST(Loading, GivesFieldsTheFormatOfTheirNumberAndFormatClass) {
    Mission::File file =
        FileWith({{.id = "0001/001", .formatClassName = "ANY"},
                  {.id = "0001/002", .formatClassName = "ANY"},
                  {.id = "0001/003", .formatClassName = "OTHER"},
                  {.id = "0001/004", .formatClassName = "ANY", .fieldTemplate = "F(N1),V(ALL):"}});
    file.formats = {{.number = "0001", .className = "OTHER", .definition = "Other"},
                    {.number = "0001",
                     .className = "ANY",
                     .definition = "Any",
                     .components = {{.fieldId = "0001/003", .className = "ANY"}, {.fieldId = "0009/001"}}},
                    {.number = "0002", .className = "ANY", .components = {{}}}};
    const LoadedCatalogue catalogue(file);
    const auto find = [&](const char* id) { return catalogue->fields.Find(id, "ANY"); };
    EXPECT_EQ(find("0001/001")->format, find("0001/002")->format);
    EXPECT_EQ(find("0001/001")->format->definition, "Any");
    EXPECT_EQ(find("0001/003")->format->definition, "Other");
    EXPECT_EQ(find("0001/004")->format, nullptr);
    const auto& components = find("0001/001")->format->components;
    ASSERT_EQ(components.size(), 2u);
    EXPECT_EQ(components[0].field.get(), find("0001/003"));
    EXPECT_EQ(components[1].field, nullptr);
}

TEST(Loading, FindsTheFormatOfAFieldByAllThatStandsBeforeTheSlash) {
    for (const std::string number : {"90", "901", "0901", "10003"}) {
        Mission::File file = FileWith({{.id = number + "/01", .formatClassName = "ANY", .kind = 'C'}});
        file.formats = {{.number = number + "9", .className = "ANY", .components = {{}, {}}},  // begins alike
                        {.number = number, .className = "ANY", .components = {{}}}};
        EXPECT_EQ(LoadedCatalogue(file)->fields.Find(number + "/01")->format->components.size(), 1u)
            << number;
    }
}

TEST(Loading, MakesCompositeFieldsAsLongAsTheirParts) {
    const auto lengthsOf = [](std::uint32_t minimum, std::uint32_t maximum) {
        Mission::File file = FileWith({{.id = "0500/001", .formatClassName = "ANY", .kind = 'C'},
                                       {.id = "0501/001", .formatClassName = "ANY", .kind = 'C'},
                                       {.id = "0502/001", .formatClassName = "ANY", .kind = 'C'},
                                       {.id = "0001/001", .minimumLength = 1, .maximumLength = 3}});
        file.fields[1].minimumLength = minimum, file.fields[1].maximumLength = maximum;
        file.formats = {{.number = "0500",
                         .className = "ANY",
                         .components = {{.fieldId = "0501/001"}, {.fieldId = "0001/001"}}},
                        {.number = "0501",
                         .className = "ANY",
                         .components = {{.fieldId = "0001/001"}, {.fieldId = "0001/001"}, {}}},
                        // That one has no end.
                        {.number = "0502", .className = "ANY", .components = {{.fieldId = "0502/001"}}}};
        const LoadedCatalogue catalogue(file);
        std::vector<std::uint32_t> lengths;
        for (const char* const id : {"0500/001", "0501/001", "0502/001"}) {
            const Model::Field& field = *catalogue->fields.Find(id);
            lengths.insert(lengths.end(), {field.minimumLength, field.maximumLength});
        }
        return lengths;
    };
    EXPECT_THAT(lengthsOf(0, 0), ElementsAre(3, 9, 2, 6, 0, 0));
    EXPECT_THAT(lengthsOf(0, 4), ElementsAre(1, 7, 0, 4, 0, 0));
}

TEST(Loading, TakesTheLastDecimalPlaceForAStepOfNumbersWithoutScale) {
    struct Case {
        std::uint32_t decimalPlaces, p, q, expectedP, expectedQ;
    };
    for (const auto& [decimalPlaces, p, q, expectedP, expectedQ] : {Case{2, 1, 4, 1, 4},
                                                                    {0, 0, 0, 1, 1},
                                                                    {2, 0, 0, 1, 100},
                                                                    {1, 5, 0, 5, 10},
                                                                    {1, 0, 4, 1, 4},
                                                                    {20, 0, 0, 1, 1'000'000'000},
                                                                    {0xFFFFFFFF, 0, 0, 1, 1}}) {
        Mission::File file = FileWith({{}});
        file.encodings = {{.fieldId = "0001/001",
                           .className = "ANY",
                           .type = 'U',
                           .bitSize = 8,
                           .decimalPlaces = decimalPlaces,
                           .pIncrement = p,
                           .qIncrement = q}};
        const LoadedCatalogue catalogue(file);
        const Model::FieldEncoding& encoding = *catalogue->encodings.all.front();
        EXPECT_EQ(encoding.pIncrement, expectedP) << decimalPlaces;
        EXPECT_EQ(encoding.qIncrement, expectedQ) << decimalPlaces;
    }
}

TEST(Loading, FindsTheRepeatedFieldsOfASet) {
    struct Case {
        unsigned type;
        const char* marks;
        std::vector<int> positions, groups;
        int positionCount, firstRepeated, lastRepeated;
    };
    for (const Case& expected : {Case{0, " ** ", {1, 2, 3, 4}, {0, 2, 2, 0}, 4, 2, 3},
                                 {0, "  **", {1, 2, 2, 3}, {0, 0, 3, 3}, 3, 2, 3},
                                 {2, "    ", {1, 2, 2, 3}, {1, 1, 1, 1}, 3, 1, 3},
                                 {0, "    ", {1, 2, 3, 4}, {0, 0, 0, 0}, 4, 0, 0}}) {
        Mission::File file = FileWith({});
        file.sets = {{.id = "SET", .className = "ANY", .type = expected.type}};
        for (std::size_t i = 0; i < 4; ++i)
            file.sets[0].alternatives.push_back(
                {.position = expected.positions[i], .repeated = expected.marks[i]});
        const LoadedCatalogue catalogue(file);
        const Model::Set& set = *catalogue->sets.Find("SET", "ANY");
        std::vector<int> groups;
        for (const Model::Alternative& alternative : set.alternatives) groups.push_back(alternative.group);
        EXPECT_EQ(groups, expected.groups) << expected.marks;
        EXPECT_EQ(set.positionCount, expected.positionCount);
        EXPECT_EQ(set.firstRepeated, expected.firstRepeated);
        EXPECT_EQ(set.lastRepeated, expected.lastRepeated);
    }
}

TEST(Loading, MakesLinearSetsWithFreeTextFreeTextSets) {
    struct Case {
        char kind;
        unsigned length, type, expected;
    };
    for (const auto& [kind, length, type, expected] :
         {Case{'E', 68, 0, 0}, {'E', 69, 0, 1}, {'F', 5, 0, 1}, {'F', 5, 4, 4}, {'F', 5, 16, 1}}) {
        // The numbers of fields say nothing: each class may begin anew.
        Mission::File file = FileWith({{.fieldNumber = 7, .kind = kind, .maximumLength = length},
                                       {.fieldNumber = 7, .id = "0002/001", .maximumLength = 5}});
        const auto setOf = [&](const char* field) {
            return Mission::Set{.id = field,
                                .className = "ANY",
                                .type = type,
                                .alternatives = {{.fieldNumber = 7, .fieldId = field, .className = "ANY"}}};
        };
        file.sets = {setOf("0001/001"), setOf("0002/001")};
        const LoadedCatalogue catalogue(file);
        EXPECT_EQ(catalogue->sets.Find("0001/001", "ANY")->type, expected) << kind << length;
        EXPECT_EQ(catalogue->sets.Find("0002/001", "ANY")->type, type & 15);
    }
}

TEST(Loading, LetsTextThatNeedsSeveralLinesKeepThemAtTheEndOfASet) {
    using Change = void (*)(Mission::File&);
    const auto kindsOf = [](Change change) {
        Mission::File file = FileWith({{.maximumLength = 70, .characterMask = 3}});
        file.classes[0].characterClasses[1].table[' '] = ' ';
        const Mission::Alternative text{.fieldId = "0001/001", .className = "ANY", .position = 1};
        file.sets = {{.id = "SET", .className = "ANY", .alternatives = {text, text, text}}};
        file.sets[0].alternatives[1].position = file.sets[0].alternatives[2].position = 2;
        change(file);
        const LoadedCatalogue catalogue(file);
        EXPECT_EQ(catalogue->fields.Find("0001/001", "ANY")->kind, file.fields[0].kind);
        std::string kinds;
        for (const Model::Alternative& one : catalogue->sets.Find("SET")->alternatives)
            kinds += one.field->kind;
        return kinds;
    };
    EXPECT_EQ(kindsOf([](Mission::File&) {}), "EEF");
    EXPECT_EQ(kindsOf([](Mission::File& file) { file.fields[0].characterMask = 0; }), "EEF");
    const Change others[] = {
        [](Mission::File& file) { file.fields[0].maximumLength = 69; },
        [](Mission::File& file) { file.fields[0].codes = {{1}}; },
        [](Mission::File& file) { file.fields[0].characterMask = 1; },  // a long number
        [](Mission::File& file) { file.classes[0].type = "VMF"; },
        [](Mission::File& file) { file.sets[0].type = 2; },
        [](Mission::File& file) { file.sets[0].alternatives[2].repeated = '*'; },
    };
    for (const Change change : others) EXPECT_EQ(kindsOf(change), "EEE") << &change - others;
    EXPECT_EQ(kindsOf([](Mission::File& file) { file.fields[0].kind = 'C'; }), "CCC");
}

TEST(Loading, MarksTheFirstSetsOfSegments) {
    const auto rows = [](std::string_view ids, const std::string& repetitions) {
        std::vector<Mission::Row> result;
        for (std::size_t i = 0; i < ids.size(); ++i) {
            const char* id = ids[i] == '(' ? "(START)" : ids[i] == ')' ? "(END)" : "SET";
            result.push_back({.id = id, .className = "ANY", .repetition = repetitions[i]});
        }
        return result;
    };
    for (const auto& [ids, given, expected] :
         {std::tuple("(SSS)", std::string("-R\0*-", 5), std::string("N+\0*-", 5)),
          {"((S))", "**---", "**I--"},
          {"(S)SS", "R---R", "*I--*"}}) {
        Mission::File file = FileWith({});
        file.messages = {{.id = "MESSAGE", .className = "ANY", .rows = rows(ids, given)}};
        const LoadedCatalogue catalogue(file);
        std::string repetitions;
        for (const Model::Row& row : catalogue->messages.Find("MESSAGE", "")->rows)
            repetitions += row.repetition;
        EXPECT_EQ(repetitions, expected) << ids;
    }
}

TEST(Loading, KnowsWhereRemarksMayStand) {
    struct Case {
        std::vector<const char*> rows;
        const char* classType;
        int position;
    };
    for (const auto& [ids, classType, position] : {Case{{"A", "B"}, "OTHGOLD", 12},
                                                   {{"A", "RMKS", "B"}, "OTHGOLD", 0},
                                                   {{"A", "ENDAT"}, "OTHGOLD", 11},
                                                   {{"A", "ENDAT"}, "USMTF", 12},
                                                   {{"A", "DECL"}, "USMTF", 11},
                                                   {{}, "USMTF", 0}}) {
        Mission::File file = FileWith({});
        file.classes[0].type = classType;
        file.messages = {{.id = "MESSAGE", .className = "ANY"}};
        int number = 10;
        for (const char* id : ids)
            file.messages[0].rows.push_back({.id = id, .className = "ANY", .position = ++number});
        EXPECT_EQ(LoadedCatalogue(file)->messages.Find("MESSAGE", "")->remarksPosition, position)
            << classType;
        // Some files count the rows of each message from 1.
        file.classes[0].rows.resize(10, {.id = "COMMON"});
        for (Mission::Row& row : file.messages[0].rows) row.position -= 10;
        EXPECT_EQ(LoadedCatalogue(file)->messages.Find("MESSAGE", "")->remarksPosition, position)
            << classType;
    }
}

TEST(Loading, LeavesOutWhatNobodyCouldUse) {
    Mission::File file = FileWith({});
    file.classes[0].setInformation = file.classes[0].setInformationClass = " ";
    file.classes[0].groupInformation = "NARR";
    file.messages = {{.id = "MESSAGE", .className = "GONE"}, {.id = "MESSAGE", .className = "ANY"}};
    const LoadedCatalogue catalogue(file);
    EXPECT_TRUE(catalogue->classes.Find("ANY")->setInformation.id.empty());
    EXPECT_TRUE(catalogue->classes.Find("ANY")->groupInformation.id.empty()) << "it has no class";
    ASSERT_EQ(catalogue->messages.all.size(), 1u);
    EXPECT_EQ(catalogue->messages.Find("MESSAGE", "")->className, "ANY");
}

TEST(Loading, TurnsClassesOfCharactersIntoMasks) {
    Mission::File file = FileWith({});
    Mission::CharacterClass letters{.letter = 'A'}, digits{.letter = 'N', .base = 10, .quantifier = 'Y'};
    letters.table['A'] = 'A';
    letters.table['a'] = 'A';
    digits.table['A'] = 'A';
    digits.table['1'] = '1';
    file.classes[0].characterClasses = {letters, digits};
    const LoadedCatalogue catalogue(file);
    const CLASS_CHARACTERS_T& characters = catalogue->classes.Find("ANY")->characters;
    EXPECT_EQ(characters.masks['A'], 3u);
    EXPECT_EQ(characters.masks['a'], 0u);
    EXPECT_EQ(characters.masks['1'], 2u);
    EXPECT_EQ(characters.equivalents['a'], 'A');
    EXPECT_EQ(characters.equivalents['B'], 'b');
    EXPECT_EQ(characters.equivalents['1'], 0);
    EXPECT_EQ(characters.last_only, 2u);
    EXPECT_EQ(characters.letters[1], 'N');

    // The file may list them in another order than by their bits.
    file.classes[0].characterClasses[0].bit = 8;
    file.classes[0].characterClasses[1].bit = 1;
    file.fields = {{.id = "0001/001", .className = "ANY", .fieldTemplate = "F(A1),V(ALL):"}};
    const LoadedCatalogue other(file);
    const CLASS_CHARACTERS_T& named = other->classes.Find("ANY")->characters;
    EXPECT_EQ(named.masks['A'], 9u);
    EXPECT_EQ(named.last_only, 1u);
    EXPECT_EQ(std::string_view(named.letters, 4), std::string_view("N\0\0A", 4));
    EXPECT_EQ(other->fields.Find("0001/001", "ANY")->elements[0].characterMask, 8u);

    // Or just count them.
    file.fields.clear();
    file.classes[0].characterClasses = {{.bit = 1}, {.bit = 2}, {.bit = 3}, {.bit = 4}};
    for (unsigned char place = 0; place < 4; ++place)
        file.classes[0].characterClasses[place].table['A' + place] = 'A' + place;
    const LoadedCatalogue counted(file);
    EXPECT_EQ(counted->classes.Find("ANY")->characters.masks['C'], 4u);
    EXPECT_EQ(counted->classes.Find("ANY")->characters.masks['D'], 8u);
}

TEST(Loading, RefusesFilesThatContradictThemselves) {
    const auto isRefused = [](const Mission::File& file) {
        try {
            LoadedCatalogue catalogue(file);
            return false;
        } catch (const MissionFileError&) {
            return true;
        }
    };
    EXPECT_FALSE(isRefused(FileWith({{.formatClassName = "ANY"}})));
    EXPECT_TRUE(isRefused(FileWith({{.codes = {{99}}}})));
    EXPECT_TRUE(isRefused(FileWith({{.className = "MISSING"}})));
    EXPECT_TRUE(isRefused(FileWith({{.fieldTemplate = "F(A1)"}})));
    EXPECT_TRUE(isRefused(FileWith({{.fieldTemplate = "F(C1),V(ALL):"}})));

    Mission::File twoFormats = FileWith({{.formatClassName = "ANY"}});
    twoFormats.formats.assign(2, {.number = "0001", .className = "ANY", .components = {{}}});
    EXPECT_TRUE(isRefused(twoFormats));

    Mission::File manyCharacterClasses = FileWith({});
    manyCharacterClasses.classes[0].characterClasses.resize(33);
    EXPECT_TRUE(isRefused(manyCharacterClasses));
}

TEST(Loading, RefusesNumbersAndSegmentsThatWouldHarmReaders) {
    constexpr std::int32_t kMost = std::numeric_limits<std::int32_t>::max();
    const auto faultOf = [](const Mission::File& file) -> std::string {
        try {
            const LoadedCatalogue catalogue(file);
            return "";
        } catch (const MissionFileError& fault) {
            return fault.what();
        }
    };
    for (const auto& [positions, isHarmful] : std::vector<std::pair<std::vector<std::int32_t>, bool>>{
             {{1, 3, 3, 20}, false}, {{-5}, true}, {{1, 2, 2'000'000'000}, true}, {{2, 1, 0, 3}, true}}) {
        Mission::File file = FileWith({});
        file.sets = {{.id = "SET", .className = "ANY"}};
        for (const std::int32_t position : positions)
            file.sets[0].alternatives.push_back({.position = position});
        const std::string fault = faultOf(file);
        EXPECT_EQ(fault.starts_with("Set SET of class ANY in SETDEF.FIL has"), isHarmful) << fault;
    }
    Mission::File bits = FileWith({});
    bits.encodings = {{.fieldId = "0001/001", .className = "ANY", .bitSize = kMost}};
    EXPECT_EQ(faultOf(bits), "Field 0001/001 of class ANY in BINENC.FIL has 2147483647 bits");
    std::vector<const char*> nested(20'000, "(START)");
    nested.resize(40'000, "(END)");
    for (const auto& [ids, lastRow, isHarmful] :
         std::vector<std::tuple<std::vector<const char*>, std::int32_t, bool>>{
             {{"(START)", "SET", "(START)", "SET", "(END)", "(END)"}, 40, false},
             {{"(START)", "SET"}, 2, true},
             {{"SET", "(END)"}, 2, true},
             {{"(END)", "SET", "(START)"}, 3, true},
             {nested, 2, true},
             {{"SET"}, kMost, true},
             {{"SET"}, -1, true}}) {
        Mission::File file = FileWith({});
        file.messages = {{.id = "MESSAGE", .className = "ANY"}};
        for (const char* const id : ids) file.messages[0].rows.push_back({.id = id});
        file.messages[0].rows.back().position = lastRow;
        const std::string fault = faultOf(file);
        EXPECT_EQ(fault.starts_with("Message MESSAGE of class ANY in MSGDEF.FIL has"), isHarmful) << fault;
        if (lastRow == kMost || lastRow < 0) continue;
        file.classes[0].rows = std::move(file.messages[0].rows);
        EXPECT_EQ(!faultOf(file).empty(), isHarmful);
    }
}

TEST(Loading, RefusesMessagesWithMoreSetsThanTreesCanName) {
    for (const std::size_t rowCount : {594, 595}) {
        Mission::File file = FileWith({});
        file.classes[0].rows.resize(400, {.id = "SET"});
        file.messages = {{.id = "MESSAGE", .className = "ANY"}};
        file.messages[0].rows.resize(rowCount, {.id = "SET"});
        if (rowCount == 594)
            EXPECT_NO_THROW(LoadedCatalogue{file});
        else
            EXPECT_THROW(LoadedCatalogue{file}, MissionFileError);
    }
}

TEST(Loading, LogsWhatIsNamedAndMissing) {
    Mission::File file = FileWith({{.formatClassName = "ANY"}});
    file.codes.pop_back();  // it has the key of another one
    file.sets = {
        {.id = "SHIP",
         .className = "ANY",
         .alternatives = {{.fieldId = "0001/001", .className = "Any", .position = 1, .occurrence = 'M'}}}};
    file.classes[0].rows = {{.id = "SHIP", .className = "ANY", .occurrence = 'M'}};
    file.messages = {{.id = "M", .className = "ANY"}};
    for (const char* const id : {"(START)", "Ship", "BOAT", "Ship", "(END)"})
        file.messages[0].rows.push_back({.id = id, .className = "ANY", .occurrence = 'M'});
    const LogFile log;
    const LoadedCatalogue catalogue(file);
    EXPECT_THAT(
        log.Messages(),
        ElementsAre(
            "Message M of class ANY names BOAT of class ANY, which SETDEF.FIL does not have",
            "Message M of class ANY names Ship of class ANY, but SETDEF.FIL has SHIP of class ANY",
            "Set SHIP of class ANY names 0001/001 of class Any, but FLDDEF.FIL has 0001/001 of class ANY"));
}

TEST(Loading, LogsWhatIsReadInAnotherWayThanItIsWritten) {
    Mission::Field right{.id = "0001/001",
                         .className = "ANY",
                         .formatClassName = "ANY",
                         .minimumLength = 1,
                         .maximumLength = 3};
    const Mission::Alternative field{
        .fieldId = "0001/001", .className = "ANY", .position = 1, .occurrence = 'M'};
    const auto with = [](auto record, auto change) {
        change(record);
        return record;
    };
    using File = Mission::File;
    const struct {
        std::function<void(File&)> change;
        const char* line;
    } cases[] = {
        {[](File&) {}, nullptr},
        {[&](File& file) {
             for (const char* const id : {"10003/001", "10003/002"})
                 file.fields.push_back(with(right, [&](auto& one) { one.id = id; }));
         },
         "Field 10003/001 of class ANY, Field 10003/002 of class ANY: its id is too long, and what is cut "
         "off "
         "does not count"},
        {[&](File& file) { file.sets[0].alternatives[0].descriptor = "KILOMETRE"; },
         "Set SHIP of class ANY: a descriptor is too long, and what is cut off does not count"},
        {[&](File& file) { file.sets[0].alternatives[0].descriptor = "NO:"; },
         "Set SHIP of class ANY: a descriptor ends with the marker, which messages then need twice"},
        {[](File& file) { file.fields[0].kind = 'N'; },
         "Field 0001/001 of class ANY: its type is unknown, and only the length of its values is checked"},
        {[&](File& file) { file.sets[0].alternatives[1].position = 3; },
         "Set SHIP of class ANY: its fields cannot be read, since their positions are not 1, 2, 3 ..."},
        {[&](File& file) { file.sets[0].alternatives[0].position = 0; },
         "Set SHIP of class ANY: its fields cannot be read, since their positions are not 1, 2, 3 ..."},
        {[](File& file) { file.fields[0].kind = 'C'; },
         "Field 0001/001 of class ANY: FFIRNDEF.FIL lacks the parts of its format"},
        {[](File& file) {
             file.fields[0].kind = 'C';
             file.formats = {{.number = "0001", .className = "ANY", .components = {{"0009/001", "ANY"}}}};
         },
         "Field 0001/001 of class ANY names 0009/001 of class ANY, which FLDDEF.FIL does not have"},
        {[](File& file) { file.sets.push_back(file.sets[0]); },
         "Set SHIP of class ANY: there is another one, and only the first one counts"},
        {[](File& file) { file.messages.push_back(file.messages[0]); },
         "Message M of class ANY: there is another one, and only the first one counts"},
        {[](File& file) {  // this year's form and that of next year
             file.messages.push_back(file.messages[0]);
             file.messages[0].expiryDate = 1262304000;
         },
         nullptr},
        {[](File& file) { file.codes.push_back(file.codes[0]); },
         "Legal value 1: there is another one, and only the first one counts"},
        {[](File& file) { file.sets[0].alternatives[1].occurrence = 0; },
         "Set SHIP of class ANY: a field that is neither M nor O is what the one before it is"},
        {[](File& file) { file.sets[0].alternatives[1].repeated = 'N'; },
         "Set SHIP of class ANY: a field repeats with any mark but a blank or -"},
        {[](File& file) { file.messages[0].rows[0].occurrence = 'J'; },
         "Message M of class ANY: a row that is neither M, O nor C is optional"},
        {[](File& file) { file.messages[0].rows[0].repetition = 'J'; },
         "Message M of class ANY: a set with an unknown mark does not repeat"},
        {[](File& file) {
             file.messages[0].rows = {{"(START)", "ANY", 2, 'M', 'J'}, file.messages[0].rows[0], {"(END)"}};
         },
         "Message M of class ANY: a segment with an unknown mark repeats"},
        {[](File& file) { file.classes[0].acnConditions = "#US1 SHIP is present;"; },
         "Class ANY: its conditions do not count, since its type is not ADFORM"},
        {[](File& file) {
             file.classes[0].type = "ADFORM";
             file.classes[0].rules = "(1)M\n";
         },
         "Class ANY: its rules do not count, since its type is ADFORM"},
        {[](File& file) { file.classes[0].rows[0].repetition = 'R'; },
         "Class ANY: in the rows of a class only * repeats, not R"},
        {[](File& file) {
             file.messages[0].defaults = {{2, 2, '!', "A"}};
         },
         nullptr},
        {[](File& file) {
             file.messages[0].defaults = {{3, 1, '!', "A"}};
         },
         "Message M of class ANY: a default value does not count, since its row has no such field"},
        {[](File& file) {
             file.messages[0].rows[0].position = 1;
             file.messages[0].defaults = {{1, 1, '!', "A"}};
         },
         "Message M of class ANY: its rows are counted from 1, but default values count those of its class, "
         "too"},
        {[](File& file) { file.classes[0].rows[0].repetition = '-'; },
         "Message M of class ANY: its first set stands in the rows of its class, too, and is needed twice"},
        {[](File& file) { file.sets[0].type = 2; },
         "Set SHIP of class ANY: a table needs a header with a head for each column, behind a field marker "
         "each"},
        {[](File& file) {
             file.sets[0].type = 2;
             file.sets[0].columnHeader = "NAME/AGE";
         },
         "Set SHIP of class ANY: a table needs a header with a head for each column, behind a field marker "
         "each"},
        {[](File& file) {
             file.sets[0].type = 2;
             file.sets[0].columnHeader = "/NAME/AGE";
         },
         nullptr},
        {[](File& file) {
             file.sets[0].type = 2;
             file.sets[0].columnHeader = "/NO/AGE";
         },
         "Set SHIP of class ANY: a column is as wide as its head, and has no room for longer values"},
        {[](File& file) {  // the last one ends with the value
             file.sets[0].type = 2;
             file.sets[0].columnHeader = "/NAME/NO";
         },
         nullptr},
        {[](File& file) {
             file.codes = {{1, "THROUGH TRAIN"}};
             file.fields[0].codes = {{.key = 1}};
             file.fields[0].maximumLength = 13;
         },
         "Field 0001/001 of class ANY: a range of legal values cannot be read, and may allow any value"},
        {[](File& file) { file.classes[0].messageInformation = "RMKS"; },
         "Class ANY: RMKS does not count, since its class is missing"},
        {[](File& file) {
             file.classes[0].messageInformation = "RMKS";
             file.classes[0].messageInformationClass = "ANY";
         },
         "Class ANY names RMKS of class ANY, which SETDEF.FIL does not have"},
        {[](File& file) { file.classes[0].type = "VMF"; },
         "Field 0001/001 of class ANY: BINENC.FIL lacks it, and binary messages with it cannot be read"},
        {[](File& file) {
             file.encodings = {{"0001/001", "ANY", 'N', 8}};
         },
         "Binary field 0001/001 of class ANY: its type is unknown, and messages with it cannot be read"},
        {[](File& file) {
             file.encodings = {{"0001/001", "ANY", 'L', 6}};
         },
         "Binary field 0001/001 of class ANY: its bits are too few for a value"},
        {[](File& file) {
             file.encodings = {{"0001/001", "ANY", 'U', 33}};
         },
         "Binary field 0001/001 of class ANY: a number has at most 32 bits"},
        {[&](File& file) {
             file.fields[0].kind = 'N';
             for (int i = 100; i < 120; ++i)
                 file.fields.push_back(
                     with(file.fields[0], [&](auto& one) { one.id = std::to_string(i) + "/001"; }));
         },
         "Field 0001/001 of class ANY, Field 100/001 of class ANY, Field 101/001 of class ANY, Field 102/001 "
         "of class ANY, Field 103/001 of class ANY and 16 more: its type is unknown, and only the length of "
         "its values is checked"},
    };
    for (const auto& [change, line] : cases) {
        File file = FileWith({right});
        file.codes.pop_back();  // it has the key of another one
        file.classes[0].fieldMarker = '/';
        file.classes[0].descriptorMarker = ':';
        file.classes[0].rows = {{.id = "SHIP", .className = "ANY", .occurrence = 'M', .repetition = '*'}};
        file.sets = {{.id = "SHIP", .className = "ANY", .alternatives = {field, with(field, [](auto& one) {
                                                                             one.position = 2;
                                                                         })}}};
        file.messages = {{.id = "M", .className = "ANY"}};
        file.messages[0].rows = file.classes[0].rows;
        change(file);
        const LogFile log;
        const LoadedCatalogue catalogue(file);
        EXPECT_EQ(log.Messages(), line ? Texts{line} : Texts{});
    }
}

TEST(Loading, LinksEverythingInTheSample) {
    const LogFile log;
    const LoadedCatalogue catalogue(SampleCatalogue());
    EXPECT_EQ(std::string_view(catalogue->id), "2024061501");
    ASSERT_FALSE(catalogue->messages.all.empty());
    for (const auto& message : catalogue->messages.all) {
        for (const Model::Row& row : message->rows) {
            const std::string_view id = row.id;
            EXPECT_EQ(row.set != nullptr, id != "(START)" && id != "(END)") << id;
            if (!row.set) continue;
            for (const Model::Alternative& alternative : row.set->alternatives)
                EXPECT_NE(alternative.field, nullptr) << std::string_view(alternative.fieldId);
        }
    }
    EXPECT_THAT(log.Messages(), IsEmpty());
}

}  // namespace
}  // namespace Legacy
