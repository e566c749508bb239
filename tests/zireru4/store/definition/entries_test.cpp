#include "zireru4/store/definition/entries.h"

#include <algorithm>
#include <locale>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "store/heap_fixture.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

template <class Range>
Range* MakeRange(HeapFixture& heap, std::string_view pattern, std::string_view lower,
                 std::string_view upper) {
    auto* range = heap.Make<Range>();
    range->patterns.emplace_back(heap.Get(), pattern);
    range->lowerBound = lower;
    range->upperBound = upper;
    return range;
}

struct RangeCase {
    std::string_view pattern, lower, upper, value;
    bool isInRange;
};

template <class Range> void CheckCases(const std::vector<RangeCase>& cases) {
    HeapFixture heap;
    for (const auto& c : cases) {
        const auto* range = MakeRange<Range>(heap, c.pattern, c.lower, c.upper);
        EXPECT_EQ(range->Contains(c.value), c.isInRange) << c.lower << " to " << c.upper << ": " << c.value;
    }
}

TEST(IntegerRange, HoldsNumbersOfAnyLengthBetweenItsBounds) {
    const std::string_view huge = "123456789012345678901234567890", huger = "123456789012345678901234567891";
    CheckCases<Entry::Range::Integer>({
        {"[0-9]+", "1", "99", "1", true},   {"[0-9]+", "1", "99", "99", true},
        {"[0-9]+", "1", "99", "0", false},  {"[0-9]+", "1", "99", "100", false},
        {"[0-9]+", "1", "99", "A1", false}, {".*", "1", "99", "A1", false},
        {".*", "1", "99", "", false},       {".*", "0", "99", "010", true},
        {".*", "9", "10", "010", true},     {".*", "-5", "5", "+5", true},
        {".*", "-5", "5", "-5", true},      {".*", "-5", "5", "+-5", false},
        {".*", "-5", "5", "0x3", false},    {".*", "-5", "5", "1.5", false},
        {".*", "", "", "0", true},          {".*", "", "", "1", false},
        {".*", "1", huge, huge, true},      {".*", "1", huge, huger, false},
        {".*", huge, huger, "7", false},
    });
}

TEST(DecimalRange, ComparesNumbersWithADecimalPoint) {
    CheckCases<Entry::Range::Decimal>({
        {"-?[0-9]+\\.[0-9]", "-9.5", "9.5", "9.5", true},
        {"-?[0-9]+\\.[0-9]", "-9.5", "9.5", "-9.5", true},
        {"-?[0-9]+\\.[0-9]", "-9.5", "9.5", "9.6", false},
        {"-?[0-9]+\\.[0-9]", "-9.5", "9.5", "9", false},
        {".*", "-9.5", "9.5", "+9.5", true},
        {".*", "+0.5", "9.5", "0.4", false},
        {".*", "-9.5", "9.5", "9,5", false},
        {".*", "-9.5", "9.5", "1.5 ", false},
        {".*", "-9.5", "9.5", "nan", false},
        {".*", "-9.5", "9.5", "", false},
        {".*", "", "one", "0.0", true},
        {".*", "", "one", "0.1", false},
    });
}

TEST(ListEntry, HoldsExactlyItsValues) {
    HeapFixture heap;
    auto* list = heap.Make<Entry::ListEntry>();
    EXPECT_FALSE(list->Contains("AA"));
    for (const std::string_view code : {"AA", "BB"})
        list->individuals.emplace_back(heap.Get(), code, "an item");
    EXPECT_TRUE(list->Contains("BB"));
    for (const std::string_view value : {"bb", "B", "BBB", "", "an item"}) {
        EXPECT_FALSE(list->Contains(value)) << value;
    }
}

TEST(PatternCheck, SaysWhyAValueDoesNotFit) {
    const struct {
        std::string value, characterPattern;
        ErrorCode result;
        std::string illegal;
    } cases[] = {
        {"ABC", "[A-Z]", ErrorCode::None, ""},
        {"abc", "[A-Z]", ErrorCode::OnlyUpperCaseMatches, ""},
        {"12a", "[A-Z]", ErrorCode::IllegalCharacters, "1 2 a"},
        {"12A", "", ErrorCode::NoMatch, ""},
        {"ABCD", "[A-Z]", ErrorCode::NoMatch, ""},
    };
    HeapFixture heap;
    List<Text> patterns(heap.Get());
    for (const std::string_view pattern : {"X", "[A-Z]{3}"}) patterns.emplace_back(heap.Get(), pattern);
    for (const auto& c : cases) {
        List<Text> characterPatterns(heap.Get());
        if (!c.characterPattern.empty()) characterPatterns.emplace_back(heap.Get(), c.characterPattern);
        std::string illegal;
        EXPECT_EQ(Entry::CheckPatterns(c.value, patterns, characterPatterns, &illegal), c.result) << c.value;
        EXPECT_EQ(illegal, c.illegal) << c.value;
    }
    const List<Text> none(heap.Get());
    EXPECT_EQ(Entry::CheckPatterns("ABC", none, none, nullptr), ErrorCode::NoMatch);
}

/// A host's locale in which every byte above 127 is a letter, "i" has another capital, and numbers have a
/// comma.
class ForeignLocale {
public:
    ForeignLocale()
        : previous_(std::locale::global(
              std::locale(std::locale(std::locale::classic(), new Letters), new Numbers))) {}
    ~ForeignLocale() { std::locale::global(previous_); }

private:
    struct Letters : std::ctype<char> {
        Letters() : std::ctype<char>(Table()) {}
        static const mask* Table() {
            static const std::vector<mask> table = [] {
                std::vector<mask> all(classic_table(), classic_table() + table_size);
                std::fill(all.begin() + 128, all.end(),
                          static_cast<mask>(alpha | upper | lower | print | graph));
                return all;
            }();
            return table.data();
        }
        char do_toupper(char c) const override { return c == 'i' ? '\xDD' : std::ctype<char>::do_toupper(c); }
    };
    struct Numbers : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };

    std::locale previous_;
};

TEST(ValueChecks, DoNotDependOnTheLocaleOfTheHost) {
    const ForeignLocale locale;
    HeapFixture heap;
    List<Text> words(heap.Get()), none(heap.Get());
    words.emplace_back(heap.Get(), "I[[:upper:]]+");
    words.emplace_back(heap.Get(), "[\\w]{4}");
    EXPECT_EQ(Entry::CheckPatterns("I\xC4", words, none, nullptr), ErrorCode::NoMatch);
    EXPECT_EQ(Entry::CheckPatterns("\xC4\xD6\xDC\xC4", words, none, nullptr), ErrorCode::NoMatch);
    EXPECT_EQ(Entry::CheckPatterns("iii", words, none, nullptr), ErrorCode::OnlyUpperCaseMatches);

    const auto* decimal = MakeRange<Entry::Range::Decimal>(heap, ".*", "1.5", "1234.5");
    EXPECT_TRUE(decimal->Contains("1.6"));
    EXPECT_FALSE(decimal->Contains("1,6"));
    auto* integer = heap.Make<Entry::Range::Integer>();
    integer->patterns.emplace_back(heap.Get(), ".*");
    integer->lowerBound = "1000";
    integer->upperBound = "2000";
    EXPECT_TRUE(integer->Contains("1500"));
    EXPECT_FALSE(integer->Contains("1.500"));
}

}  // namespace
