#include "zireru4/store/definition/entries.h"

#include <algorithm>
#include <charconv>
#include <compare>
#include <cstdint>
#include <optional>

#include <gmpxx.h>

#include "runtime/ascii.h"
#include "runtime/text_numbers.h"
#include "zireru4/store/definition/character_patterns.h"
#include "zireru4/store/definition/regular_expression.h"

namespace Zireru4::Definition::Entry {
namespace {

/// Numbers of values and schemas may begin with a "+", which std::from_chars and GMP do not read.
std::string_view WithoutPlus(std::string_view number) {
    const bool isSigned = number.starts_with('+') && !number.starts_with("+-");
    return isSigned ? number.substr(1) : number;
}

std::optional<std::int64_t> ReadSmallInteger(std::string_view text) {
    text = WithoutPlus(text);
    std::int64_t number = 0;
    const char* const end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && rest == end ? std::optional(number) : std::nullopt;
}

/// The order of two whole numbers of any length; unordered when one of the texts is none.
std::partial_ordering CompareIntegers(std::string_view left, std::string_view right) {
    const auto smallLeft = ReadSmallInteger(left), smallRight = ReadSmallInteger(right);
    if (smallLeft && smallRight) return *smallLeft <=> *smallRight;

    mpz_class bigLeft, bigRight;
    const bool areNumbers = bigLeft.set_str(std::string(WithoutPlus(left)), 10) == 0 &&
                            bigRight.set_str(std::string(WithoutPlus(right)), 10) == 0;
    return areNumbers ? cmp(bigLeft, bigRight) <=> 0 : std::partial_ordering::unordered;
}

std::string_view BoundText(const Text& bound) {
    return bound.empty() ? "0" : bound.View();
}

}  // namespace

Individual::Individual(Heap* heap, std::string_view code, std::string_view item)
    : dataCode(heap, code), dataItem(heap, item), explanation(heap), inputAssistance(heap) {}

bool ListEntry::Contains(std::string_view value) const {
    return std::any_of(individuals.begin(), individuals.end(),
                       [value](const Individual& individual) { return individual.dataCode == value; });
}

Range::Integer::Integer(Heap* heap)
    : patterns(heap), lowerBound(heap), upperBound(heap), inputAssistance(heap) {}

bool Range::Integer::Contains(std::string_view value) const {
    return MatchesAny(value, patterns) && CompareIntegers(value, BoundText(lowerBound)) >= 0 &&
           CompareIntegers(value, BoundText(upperBound)) <= 0;
}

Range::Decimal::Decimal(Heap* heap)
    : patterns(heap), lowerBound(heap), upperBound(heap), inputAssistance(heap) {}

bool Range::Decimal::Contains(std::string_view value) const {
    return MatchesAny(value, patterns) && IsBetween(value, lowerBound, upperBound);
}

Range::AlphaNumeric::AlphaNumeric(Heap* heap)
    : patterns(heap), startValues(heap), nextValues(heap), finishValues(heap), omittedValues(heap),
      dataType(heap) {}

bool IsBetween(std::string_view text, std::string_view lowerBound, std::string_view upperBound) {
    const auto number = AsNumber(text);
    return number && *number >= AsNumber(lowerBound).value_or(0) &&
           *number <= AsNumber(upperBound).value_or(0);
}

bool MatchesAny(std::string_view value, const List<Text>& patterns) {
    return std::any_of(patterns.begin(), patterns.end(),
                       [&](const Text& pattern) { return RegularExpression::Match(value, pattern); });
}

ErrorCode CheckPatterns(std::string_view value, const List<Text>& patterns,
                        const List<Text>& characterPatterns, std::string* illegal) {
    if (MatchesAny(value, patterns)) return ErrorCode::None;

    const std::string upperCase = Ascii::ToUpper(value);
    if (upperCase != value && MatchesAny(upperCase, patterns)) return ErrorCode::OnlyUpperCaseMatches;

    if (characterPatterns.empty()) return ErrorCode::NoMatch;
    const std::string characters = IllegalCharactersText(value, characterPatterns);
    if (characters.empty()) return ErrorCode::NoMatch;
    if (illegal) *illegal = characters;
    return ErrorCode::IllegalCharacters;
}

}  // namespace Zireru4::Definition::Entry
