#pragma once

#include <array>
#include <cstddef>
#include <string_view>

namespace Zireru4::SN {

/// How a rule compares a place in the message with its right operands. The values count: they are the places
/// in kComparators.
enum class Comparator {
    UsesAlternative,
    DoesNotUseAlternative,
    Equals,
    DoesNotEqual,
    NumericallyEquals,
    NumericallyDoesNotEqual,
    GreaterThan,
    LessThan,
    OccursFewerThan,
    DoesNotOccurTimes,
    OccursMoreThan,
    OccursTimes,
};

enum class OperandKind {
    FieldFormat,  ///< FF12-3
    Text,         ///< a text between slashes, or a field
    Number,       ///< a number, a field, or how many occurrences there are
};

/// Of the place to an operand.
enum class Relation { Equal, NotEqual, Greater, Less };

/// How a comparator is written, and what it means. Its words in English are the matter of rule_text.cpp.
struct ComparatorRow {
    Comparator comparator;
    std::string_view written;
    std::string_view writtenSecond;  ///< behind the first, blanks may stand between them; often empty
    bool countsOccurrences;          ///< of the place, which needs no field then
    OperandKind operand;
    std::string_view joiner;  ///< stands before each further operand; empty: there is only one
    Relation relation;
};

inline constexpr auto kComparators = [] {
    using enum Comparator;
    using enum OperandKind;
    using enum Relation;
    // clang-format off
    return std::to_array<ComparatorRow>({
        {UsesAlternative,         "=",   "",  false, FieldFormat, "|", Equal},
        {DoesNotUseAlternative,   "!",   "=", false, FieldFormat, "&", NotEqual},
        {Equals,                  "EQ",  "",  false, Text,        "|", Equal},
        {DoesNotEqual,            "!EQ", "",  false, Text,        "&", NotEqual},
        {NumericallyEquals,       "=",   "",  false, Number,      "|", Equal},
        {NumericallyDoesNotEqual, "!",   "=", false, Number,      "&", NotEqual},
        {GreaterThan,             ">",   "",  false, Number,      "",  Greater},
        {LessThan,                "<",   "",  false, Number,      "",  Less},
        {OccursFewerThan,         "@",   "<", true,  Number,      "",  Less},
        {DoesNotOccurTimes,       "@",   "!", true,  Number,      "",  NotEqual},
        {OccursMoreThan,          "@",   ">", true,  Number,      "",  Greater},
        {OccursTimes,             "@",   "=", true,  Number,      "",  Equal},
    });
    // clang-format on
}();
static_assert(
    [] {
        for (std::size_t place = 0; place < kComparators.size(); ++place) {
            if (kComparators[place].comparator != static_cast<Comparator>(place)) return false;
        }
        return true;
    }(),
    "RowOf looks for each comparator at its place");

constexpr const ComparatorRow& RowOf(Comparator comparator) {
    return kComparators[static_cast<std::size_t>(comparator)];
}

}  // namespace Zireru4::SN
