#include "zireru4/store/definition/field_format.h"

#include <algorithm>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "zireru4/store/definition/field_builder.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

using Parts = std::vector<std::string>;

TEST(FieldFormat, TheKeyHoldsFfirnAndFudnWithLeadingZeros) {
    EXPECT_EQ(MakeFfirnFudnKey(12, 3), "0012/003");
    EXPECT_EQ(MakeFfirnFudnKey(1234, 12), "1234/012");
    EXPECT_EQ(MakeFfirnFudnKey(5, 100), "0005/100");
    EXPECT_EQ(MakeFfirnFudnKey(12345, 1234), "12345/1234");
    EXPECT_EQ(MakeFfirnFudnKey(0, 5), "0000005");
}

TEST(FieldFormat, ChecksTheLengthBeforeTheContentExceptForFreeText) {
    FieldBuilder fields;
    const auto* fixed = fields.Pattern("[A-Z]+", 3, 3);
    const auto* national = fields.Pattern("[A-ZÄÖ]+", 3, 3);
    const auto* nationalList = fields.Values({"ÖL", "GAS"}, 2, 3);
    const auto* variable = fields.Pattern("[A-Z]+", 2, 5);
    auto* freeText = fields.Pattern("[A-Z/ ]+", 2, 5);
    freeText->kind = FieldKind::FreeText;
    const auto* anyText = fields.Field(FieldKind::FreeText, 1, 1);
    const auto* lines = fields.Pattern("[A-Z/ \\n]+", 2, 20);
    const auto* nothing = fields.Field(FieldKind::NoValues, 1, 1);
    const struct {
        const ElementalFieldFormat* field;
        std::string value;
        ErrorCode result;
    } cases[] = {
        {fixed, "ABC", ErrorCode::None},
        {fixed, "1", ErrorCode::WrongFixedLength},
        {fixed, "AB1", ErrorCode::IllegalCharacters},
        {national, "ÄÖL", ErrorCode::None},
        {national, "ÄÖ", ErrorCode::WrongFixedLength},
        {national, "ÄÖÜ", ErrorCode::IllegalCharacters},
        {nationalList, "ÖL", ErrorCode::None},
        {nationalList, "Ö", ErrorCode::LengthOutOfBounds},
        {variable, "1", ErrorCode::LengthOutOfBounds},
        {variable, "ABCDEF", ErrorCode::LengthOutOfBounds},
        {variable, "abc", ErrorCode::OnlyUpperCaseMatches},
        {variable, "-", ErrorCode::None},
        {freeText, "A LONG TEXT", ErrorCode::None},
        {freeText, "A//B", ErrorCode::NoMatch},
        {freeText, "A1", ErrorCode::IllegalCharacters},
        {anyText, "any text 123", ErrorCode::None},
        {anyText, "/", ErrorCode::NoMatch},
        {lines, "WEST/EAST\nBOTH", ErrorCode::None},
        {lines, "WEST// X\nEAST", ErrorCode::NoMatch},
        {nothing, "A", ErrorCode::NoMatch},
        {nothing, "-", ErrorCode::None},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.field->format.Validate(c.value), c.result) << c.value;
        if (c.value == "-") continue;
        EXPECT_EQ(c.field->Validate(c.value), c.result) << c.value;
        EXPECT_EQ(c.field->IsValid(c.value), c.result == ErrorCode::None) << c.value;
    }
    // Alone, as a component of a composite, the marker for "no data" is a value like any other.
    EXPECT_EQ(variable->Validate("-"), ErrorCode::LengthOutOfBounds);
}

TEST(FieldFormat, KeepsTheLineEndsThatItsPatternNames) {
    FieldBuilder fields;
    const struct {
        std::string_view pattern;
        bool inShortText, inLongText;
    } cases[] = {
        {"[A-Z .\\n]+", true, true},
        {"[A-Z]([^/]|\\n)+", true, true},
        {"[^ ][A-Z \n]*", true, true},
        {"(.|\\n)+", true, true},
        {"[\t-~]+", true, true},
        {"[\\S \\n]+", true, true},
        {"[A-Z]+(\\s[A-Z]+)*", false, true},
        {"[A-Z][^/\\n]*", false, false},
        {"[^/]+", false, false},
        {"[\\s\\S]*", false, false},
        {"[A-Z\\\\n]+", false, false},
        {"[A-Z\\t-]+", false, false},
        {".+", false, false},
        {"", false, false},
    };
    for (const auto& [pattern, inShortText, inLongText] : cases) {
        const auto keepsLines = [&](std::uint32_t length) {
            ElementalFieldFormat* const text = fields.Pattern(pattern, 1, length);
            EXPECT_EQ(fields.Composite({fields.Number("1", "9"), text})->format.KeepsLines(),
                      text->format.KeepsLines());
            return text->format.KeepsLines();
        };
        EXPECT_EQ(keepsLines(69), inShortText) << pattern;
        EXPECT_EQ(keepsLines(70), inLongText) << pattern;
    }
}

TEST(FieldFormat, ShowsTheBoundsOfARangeInTheLengthOfTheField) {
    FieldBuilder fields;
    auto* field = fields.Field(FieldKind::IntegerRange, 3, 3);
    field->integerRange = fields.heap.Make<Entry::Range::Integer>();
    field->integerRange->lowerBound = "1";
    field->integerRange->upperBound = "50";
    EXPECT_EQ(field->GetRangeMinimumText(), "001");
    EXPECT_EQ(field->GetRangeMaximumText(), "050");
    field->integerRange->lowerBound = "-5";
    EXPECT_EQ(field->GetRangeMinimumText(), "-05");
    field->minimumLength = 1;
    EXPECT_EQ(field->GetRangeMinimumText(), "-5");
    field->minimumLength = 1'000'000;  // no line has room for that
    EXPECT_EQ(field->GetRangeMinimumText().size(), 69u);
    EXPECT_EQ(fields.Pattern("A", 1, 1)->GetRangeMinimumText(), "");

    auto* amount = fields.Field(FieldKind::DecimalRange, 4, 5);
    amount->decimalRange = fields.heap.Make<Entry::Range::Decimal>();
    amount->decimalRange->minimumDecimalPlaces = 1;
    for (const auto& [written, shown] : {std::pair("500", "500.0"), {"0.5", "00.5"}, {"-1.", "-1.0"}}) {
        amount->decimalRange->upperBound = written;
        EXPECT_EQ(amount->GetRangeMaximumText(), shown);
    }
    amount->maximumLength = amount->decimalRange->minimumDecimalPlaces = 1'000'000;
    EXPECT_EQ(amount->GetRangeMaximumText(), "-1." + std::string(69, '0'));
}

TEST(FieldFormat, AComposedPatternAllowsExactlyItsCharacters) {
    FieldBuilder fields;
    auto* field = fields.Pattern("XYZ", 3, 3);
    FieldFormat& format = field->format;
    format.characterPatterns.clear();
    format.AddComposedPattern("A^-[]\\AÖÄÖ");
    EXPECT_EQ(format.characterPatterns.front(), "[\\-A\\[\\\\\\]\\^ÄÖ]");
    std::string illegal;
    EXPECT_EQ(field->Validate("^ÖZ", &illegal), ErrorCode::IllegalCharacters);
    EXPECT_EQ(illegal, "Z");
    EXPECT_EQ(field->Validate("^ÖØ", &illegal), ErrorCode::IllegalCharacters);
    EXPECT_EQ(illegal, "Ø");
    EXPECT_EQ(field->Validate("\\[]", &illegal), ErrorCode::NoMatch);
}

TEST(CompositeField, IsCutIntoItsElements) {
    FieldBuilder fields;
    auto* letters = fields.Pattern("[A-Z]+", 1, 2);
    auto* digits = fields.Pattern("[0-9]+", 3, 3);
    auto* code = fields.Pattern("[A-Z0-9]+", 0, 3);
    auto* anything = fields.Pattern(".*", 0, 2);
    auto* others = fields.Pattern("[ÄÖ]+", 1, 2);
    const struct {
        std::vector<ElementalFieldFormat*> elements;
        std::string value;
        ErrorCode check, split;
        Parts strict, byLength;
    } cases[] = {
        {{letters, digits}, "A123", ErrorCode::None, ErrorCode::None, {"A", "123"}, {"A", "123"}},
        {{letters, digits}, "AB123", ErrorCode::None, ErrorCode::None, {"AB", "123"}, {"AB", "123"}},
        {{letters, digits}, "1234", ErrorCode::NoMatch, ErrorCode::NoMatch, {}, {"1", "234"}},
        {{letters, digits}, "ABC123", ErrorCode::FieldTooLong, ErrorCode::FieldTooLong, {}, {"AB", "C123"}},
        {{letters, digits}, "A12", ErrorCode::FieldTooShort, ErrorCode::FieldTooShort, {}, {"A1", "2"}},
        {{code, letters}, "ABCD", ErrorCode::None, ErrorCode::None, {"AB", "CD"}, {"ABC", "D"}},
        {{letters, anything}, "AB", ErrorCode::None, ErrorCode::None, {"A", "B"}, {"AB"}},
        {{letters, anything}, "A", ErrorCode::None, ErrorCode::None, {"A"}, {"A"}},
        {{others, letters}, "ÄÖAB", ErrorCode::None, ErrorCode::None, {"ÄÖ", "AB"}, {"ÄÖ", "AB"}},
        {{others, letters}, "1é2", ErrorCode::NoMatch, ErrorCode::NoMatch, {}, {"1é", "2"}},
        {{others, digits}, "ÖÖÖ123", ErrorCode::FieldTooLong, ErrorCode::FieldTooLong, {}, {"ÖÖ", "Ö123"}},
        {{}, "", ErrorCode::NoMatch, ErrorCode::NoFormat, {}, {}},
    };
    for (const auto& c : cases) {
        const auto* composite = fields.Composite(c.elements);
        EXPECT_EQ(composite->Validate(c.value), c.check) << c.value;
        EXPECT_EQ(composite->Validate("-"), ErrorCode::None);
        Parts parts;
        EXPECT_EQ(composite->CheckAndSplit(c.value, parts), c.split) << c.value;
        EXPECT_EQ(parts, c.strict) << c.value;
        parts.clear();
        composite->Split(c.value, parts, false);
        EXPECT_EQ(parts, c.byLength) << c.value;
    }
}

/// The first way to cut the value, the shortest parts first; by trying all of them.
std::optional<Parts> SplitSlowly(const std::vector<ElementalFieldFormat*>& elements, std::size_t index,
                                 const std::string& value) {
    if (index + 1 == elements.size()) {
        if (!elements[index]->IsValid(value)) return std::nullopt;
        return value.empty() ? Parts{} : Parts{value};
    }
    for (std::size_t length = 0; length <= value.size(); ++length) {
        if (!elements[index]->IsValid(value.substr(0, length))) continue;
        if (auto others = SplitSlowly(elements, index + 1, value.substr(length))) {
            others->insert(others->begin(), value.substr(0, length));
            return others;
        }
    }
    return std::nullopt;
}

TEST(CompositeField, TheStrictSplitFindsWhatTryingAllWaysFinds) {
    FieldBuilder fields;
    std::vector<ElementalFieldFormat*> choice;
    for (const char* pattern : {"A*", "B*", "[AB]*", "(AB)*", "A*B"}) {
        for (std::uint32_t minimum = 0; minimum < 3; ++minimum) {
            for (std::uint32_t maximum = std::max(minimum, 1u); maximum < 5; ++maximum)
                choice.push_back(fields.Pattern(pattern, minimum, maximum));
        }
    }
    std::mt19937 random(1);
    int found = 0;
    for (int round = 0; round < 3000; ++round) {
        std::vector<ElementalFieldFormat*> elements(1 + random() % 5);
        for (auto& element : elements) element = choice[random() % choice.size()];
        std::string value(random() % 9, 'A');
        for (char& c : value) c = random() % 2 ? 'A' : 'B';

        Parts parts;
        const bool isSplit = fields.Composite(elements)->Split(value, parts, true) == ErrorCode::None;
        const std::optional<Parts> expected = SplitSlowly(elements, 0, value);
        ASSERT_EQ(isSplit, expected.has_value()) << value << " in round " << round;
        ASSERT_EQ(parts, expected.value_or(Parts{})) << value << " in round " << round;
        found += isSplit;
    }
    EXPECT_GT(found, 300);
}

TEST(CompositeField, AValueThatFitsNowhereIsRefusedWithoutTryingAllWays) {
    FieldBuilder fields;
    std::vector<ElementalFieldFormat*> elements(40, fields.Pattern("A*", 0, 10));
    elements.push_back(fields.Pattern("B", 1, 1));
    const std::string value(200, 'A');
    EXPECT_EQ(fields.Composite(elements)->Validate(value), ErrorCode::NoMatch);
}

TEST(CompositeField, KnowsItsElements) {
    FieldBuilder fields;
    auto* direction = fields.Values({"LEFT", "RIGHT"}, 4, 5);
    auto* distance = fields.Pattern("[0-9]+", 1, 3);
    const auto* composite = fields.Composite({direction, distance});
    EXPECT_EQ(composite->FindElement(0), nullptr);
    EXPECT_EQ(composite->FindElement(1), direction);
    EXPECT_EQ(composite->FindElement(3), nullptr);
    EXPECT_TRUE(composite->format.ContainsIndividualValue("LEFT"));
    EXPECT_FALSE(composite->format.ContainsIndividualValue("12"));
    EXPECT_EQ(composite->GetMinimumLength(), 5u);
    EXPECT_EQ(composite->GetMaximumLength(), 8u);
}

}  // namespace
