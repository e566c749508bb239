#include "legacy/rules/acn/reports.h"

#include <array>

#include "runtime/log.h"
#include "runtime/positional_format.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

constexpr std::array<const char*, 45> kErrors{
    "No errors identified",
    "Syntax error",
    "Message References and not labels shall be used on in ZOLT/MFS",
    "The message reference %1$s is not defined in the scope",
    "The reference is not a field reference %1$s",
    "A field or field group is referenced outside a set reference",
    "The reference %1$s reference an element inside a field",
    "The alternative reference %1$s does not reference an alternative",
    "In the conversion %1$s the type of an operand is illegal, the type shal be either integer, float, or "
    "symbol",
    "In %1$s the type of an operand is illegal, the type shal be either integer, float, or symbol",
    "The message reference %1$s is not unique within scope",
    "Top expression is not of type boolean",
    "In the comparison %1$s the operands are not of same type or the type is illegal, the type shall be "
    "float or integer, or symbol",
    "In the arithmetical expression %1$s the operands are not of same type or the type is illegal, the type "
    "shall be integer, or float - except for remaining",
    "In the symbol expression %1$s the type of an operand is illegal",
    "In a logical expression an operand is not of type boolean",
    "In %1$s a operand required to be of type boolean is of an illegal type",
    "In %1$s the last two operands are not of the same type",
    "The abbreviation %1$s is already in use",
    "The reference %1$s in a quantification is not repeatable",
    "In a quantification the expression %1$s is not of type boolean",
    "In a case clause with abbreviation the alternatives %1$s is not of same type",
    "The expressions in these %1$s case clauses are not of same type",
    "In %1$s all alternatives are not represented and an other clause is required",
    "In %1$s all alternatives are represented and the other clause is prohibited",
    "In %1$s the expression of the other clause is not the same type as the expressions of the other case "
    "clauses",
    "This part %1$s of a case list contains duplicates",
    "This part %1$s of an alternative list of a case clause contains duplicates",
    "In %1$s the operand does not have an alternative of the required type",
    "%1$s can never be true because the operand is mandatory",
    "%1$s can never be true because the operand has have no alternative without an unknown marker",
    "%1$s can never be true because the operand has no alternative with an unknown marker",
    "The pattern %1$s in a match expression is illegal",
    "The abbreviation %1$s is used but not defined",
    "%1$s is not repeatable but it has a subscript in a reference",
    "%1$s subscript is not of type integer",
    "%1$s is repeatable but has a subelement and no subscript in a reference",
    "A field group is referenced in a set without a field group",
    "",
    "Warning: A symbol literal contain leading or trailing spaces",
    "Warning: A conversion %1$s is unnecessary",
    "Warning: The rule %1$s is unnecessary, because the operand is mandatory",
    "Warning: The rule %1$s is unnecessary, because the operand is neither repeatable nor optional",
    "Warning: The %1$s is an illegal symbol literal",
    "Warning %1$s is unnecessary because the operandis not an multialternative field or the alternatives "
    "have same type",
};

constexpr std::array<const char*, 13> kFailures{
    "Failed to allocate memory",
    "Unidentified or ACN Type in rule",
    "Unidentified operation",
    "The msgid %1$s is too long",
    "The option %1$s is unknown",
    "The classname %1$s is too long",
    "Failed to access database",
    "Failed to open file %1$s",
    "The alternative %1$s does not exist within scope",
    "Failed to build the message tree",
    "In %1$s the START and END of segments do not match",
    "The base function in ACN tree is called",
    "Failed to traverse message tree",
};

}  // namespace

int ReportMfsError(const ACNRuleError& error, std::string_view messageId, int ruleNumber) {
    const std::string text =
        FormatPositional(kErrors.at(static_cast<std::size_t>(error.code)), error.expression);
    Log_WriteAt(Here(error.place), "In %.*s rule %d: %s", static_cast<int>(messageId.size()),
                messageId.data(), ruleNumber, text.c_str());
    return 3;
}

int ReportMfsFailure(const ACNFailure& failure) {
    Log_WriteAt(Here(failure.place), "%s", kFailures.at(static_cast<std::size_t>(failure.code)));
    return -1;
}

}  // namespace Legacy
