#pragma once

#include <source_location>
#include <string>
#include <string_view>

namespace Legacy {

/// What may be wrong with a rule; "%1$s" is the part of it that is wrong.
namespace AcnError {
inline constexpr char kSyntax[] = "Syntax error";
inline constexpr char kLabelWithoutReference[] =
    "Message References and not labels shall be used on in ZOLT/MFS";
inline constexpr char kNotInScope[] = "The message reference %1$s is not defined in the scope";
inline constexpr char kNoField[] = "The reference is not a field reference %1$s";
inline constexpr char kFieldOutsideSet[] = "A field or field group is referenced outside a set reference";
inline constexpr char kNoAlternative[] = "The alternative reference %1$s does not reference an alternative";
inline constexpr char kConversionType[] =
    "In the conversion %1$s the type of an operand is illegal, the type shal be "
    "either integer, float, or symbol";
inline constexpr char kReferenceType[] =
    "In %1$s the type of an operand is illegal, the type shal be either integer, float, or symbol";
inline constexpr char kNoBooleanRule[] = "Top expression is not of type boolean";
inline constexpr char kComparisonType[] =
    "In the comparison %1$s the operands are not of same type or the type is "
    "illegal, the type shall be float or integer, or symbol";
inline constexpr char kArithmeticType[] =
    "In the arithmetical expression %1$s the operands are not of same type or the "
    "type is illegal, the type shall be integer, or float - except for remaining";
inline constexpr char kSymbolType[] = "In the symbol expression %1$s the type of an operand is illegal";
inline constexpr char kLogicalType[] = "In a logical expression an operand is not of type boolean";
inline constexpr char kConditionType[] =
    "In %1$s a operand required to be of type boolean is of an illegal type";
inline constexpr char kAbbreviationInUse[] = "The abbreviation %1$s is already in use";
inline constexpr char kQuantificationType[] =
    "In a quantification the expression %1$s is not of type boolean";
inline constexpr char kAlternativeWithoutCase[] =
    "In %1$s all alternatives are not represented and an other clause is required";
inline constexpr char kUnknownAbbreviation[] = "The abbreviation %1$s is used but not defined";
inline constexpr char kSubscriptOfValue[] = "%1$s is not repeatable but it has a subscript in a reference";
inline constexpr char kSubscriptType[] = "%1$s subscript is not of type integer";
inline constexpr char kSubscriptMissing[] =
    "%1$s is repeatable but has a subelement and no subscript in a reference";
}  // namespace AcnError

/// A rule does not fit the message definition, or itself. Thrown where it shows; ends the judging of the
/// rule.
struct AcnRuleError {
    explicit AcnRuleError(const char* error, std::string offending = {},
                          std::source_location where = std::source_location::current())
        : text(error), expression(std::move(offending)), place(where) {}

    const char* text;        ///< an AcnError
    std::string expression;  ///< the part of the rule that is wrong, as text
    std::source_location place;
};

/// The message does not fit its definition, so that conditions cannot be judged.
struct AcnFailure {};

/// Writes one line to the log.
void Report(const AcnRuleError& error, std::string_view messageId, int ruleNumber);

}  // namespace Legacy
