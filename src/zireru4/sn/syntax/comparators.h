#pragma once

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

/// All that there is to say about a comparator.
struct ComparatorRow {
    Comparator comparator;
    std::string_view written;
    std::string_view writtenSecond;  ///< behind the first, blanks may stand between them; often empty
    bool countsOccurrences;          ///< of the place, which needs no field then
    OperandKind operand;
    std::string_view joiner;  ///< stands before each further operand; empty: there is only one
};

inline constexpr ComparatorRow kComparators[] = {
    {Comparator::UsesAlternative, "=", "", false, OperandKind::FieldFormat, "|"},
    {Comparator::DoesNotUseAlternative, "!", "=", false, OperandKind::FieldFormat, "&"},
    {Comparator::Equals, "EQ", "", false, OperandKind::Text, "|"},
    {Comparator::DoesNotEqual, "!EQ", "", false, OperandKind::Text, "&"},
    {Comparator::NumericallyEquals, "=", "", false, OperandKind::Number, "|"},
    {Comparator::NumericallyDoesNotEqual, "!", "=", false, OperandKind::Number, "&"},
    {Comparator::GreaterThan, ">", "", false, OperandKind::Number, ""},
    {Comparator::LessThan, "<", "", false, OperandKind::Number, ""},
    {Comparator::OccursFewerThan, "@", "<", true, OperandKind::Number, ""},
    {Comparator::DoesNotOccurTimes, "@", "!", true, OperandKind::Number, ""},
    {Comparator::OccursMoreThan, "@", ">", true, OperandKind::Number, ""},
    {Comparator::OccursTimes, "@", "=", true, OperandKind::Number, ""},
};

}  // namespace Zireru4::SN
