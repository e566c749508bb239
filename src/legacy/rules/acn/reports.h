#pragma once

#include <source_location>
#include <string>
#include <string_view>

namespace Legacy {

/// What may be wrong with a rule. `reports.cpp` has the texts.
enum class AcnError {
    Syntax,
    LabelWithoutReference,
    NotInScope,
    NoField,
    FieldOutsideSet,
    NoAlternative,
    ConversionType,
    ReferenceType,
    NoBooleanRule,
    ComparisonType,
    ArithmeticType,
    SymbolType,
    LogicalType,
    ConditionType,
    AbbreviationInUse,
    QuantificationType,
    AlternativeWithoutCase,
    UnknownAbbreviation,
    SubscriptOfValue,
    SubscriptType,
    SubscriptMissing,
};

/// A rule does not fit the message definition, or itself. Thrown where it shows; ends the judging of the
/// rule.
struct AcnRuleError {
    explicit AcnRuleError(AcnError error, std::string offending = {},
                          std::source_location where = std::source_location::current())
        : code(error), expression(std::move(offending)), place(where) {}

    AcnError code;
    std::string expression;  ///< the part of the rule that is wrong, as text
    std::source_location place;
};

/// The message does not fit its definition, so that conditions cannot be judged.
struct AcnFailure {};

/// Writes one line to the log.
void Report(const AcnRuleError& error, std::string_view messageId, int ruleNumber);

}  // namespace Legacy
