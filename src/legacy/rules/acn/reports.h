#pragma once

#include <source_location>
#include <string>
#include <string_view>

namespace Legacy {

/// What may be wrong with a rule. The numbers are rows of a table of texts (reports.cpp).
enum class AcnError {
    Syntax = 1,
    LabelWithoutReference = 2,
    NotInScope = 3,
    NoField = 4,
    FieldOutsideSet = 5,
    NoAlternative = 7,
    ConversionType = 8,
    ReferenceType = 9,
    NoBooleanRule = 11,
    ComparisonType = 12,
    ArithmeticType = 13,
    SymbolType = 14,
    LogicalType = 15,
    ConditionType = 16,
    AbbreviationInUse = 18,
    QuantificationType = 20,
    AlternativeWithoutCase = 23,
    UnknownAbbreviation = 33,
    SubscriptOfValue = 34,
    SubscriptType = 35,
    SubscriptMissing = 36,
};

/// Why conditions cannot be judged at all.
enum class AcnFailureCode { MessageTree = 12 };

/// A rule does not fit the message definition, or itself. Thrown where it shows; ends the judging of the
/// rule.
struct ACNRuleError {
    explicit ACNRuleError(AcnError error, std::string offending = {},
                          std::source_location where = std::source_location::current())
        : code(error), expression(std::move(offending)), place(where) {}

    AcnError code;
    std::string expression;  ///< the part of the rule that is wrong, as text
    std::source_location place;
};

/// Thrown where conditions cannot be judged.
struct ACNFailure {
    explicit ACNFailure(AcnFailureCode failure, std::source_location where = std::source_location::current())
        : code(failure), place(where) {}

    AcnFailureCode code;
    std::source_location place;
};

/// Writes one line to the log. Answers 3, the status of a wrong rule.
int ReportMfsError(const ACNRuleError& error, std::string_view messageId, int ruleNumber);

/// Writes one line to the log. Answers -1.
int ReportMfsFailure(const ACNFailure& failure);

}  // namespace Legacy
