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

/// All that there is to say about a comparator.
struct ComparatorRow {
    Comparator comparator;
    std::string_view written;
    std::string_view writtenSecond;  ///< behind the first, blanks may stand between them; often empty
    bool countsOccurrences;          ///< of the place, which needs no field then
    OperandKind operand;
    std::string_view joiner;  ///< stands before each further operand; empty: there is only one
    Relation relation;
    int statementPhrase;  ///< its number in the phrases of rule texts
    int conditionPhrase;
    std::string_view joiningWord;  ///< what such a text has for the joiner
};

inline constexpr auto kComparators = [] {
    using enum Comparator;
    using enum OperandKind;
    using enum Relation;
    // clang-format off
    return std::to_array<ComparatorRow>({
        {UsesAlternative,         "=",   "",  false, FieldFormat, "|", Equal,    21550, 21537, "or"},
        {DoesNotUseAlternative,   "!",   "=", false, FieldFormat, "&", NotEqual, 21551, 21538, "and"},
        {Equals,                  "EQ",  "",  false, Text,        "|", Equal,    21552, 21539, "or"},
        {DoesNotEqual,            "!EQ", "",  false, Text,        "&", NotEqual, 21553, 21540, "and"},
        {NumericallyEquals,       "=",   "",  false, Number,      "|", Equal,    21546, 21533, "or"},
        {NumericallyDoesNotEqual, "!",   "=", false, Number,      "&", NotEqual, 21547, 21534, "and"},
        {GreaterThan,             ">",   "",  false, Number,      "",  Greater,  21548, 21535, ""},
        {LessThan,                "<",   "",  false, Number,      "",  Less,     21549, 21536, ""},
        {OccursFewerThan,         "@",   "<", true,  Number,      "",  Less,     21557, 21544, ""},
        {DoesNotOccurTimes,       "@",   "!", true,  Number,      "",  NotEqual, 21555, 21542, ""},
        {OccursMoreThan,          "@",   ">", true,  Number,      "",  Greater,  21556, 21543, ""},
        {OccursTimes,             "@",   "=", true,  Number,      "",  Equal,    21554, 21541, ""},
    });
    // clang-format on
}();

constexpr const ComparatorRow& RowOf(Comparator comparator) {
    return kComparators[static_cast<std::size_t>(comparator)];
}

}  // namespace Zireru4::SN
