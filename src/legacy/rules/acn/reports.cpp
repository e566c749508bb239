#include "legacy/rules/acn/reports.h"

#include <algorithm>
#include <iterator>

#include "runtime/log.h"
#include "runtime/positional_format.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

constexpr struct {
    AcnError error;
    const char* text;
} kTexts[] = {
    {AcnError::Syntax, "Syntax error"},
    {AcnError::LabelWithoutReference, "Message References and not labels shall be used on in ZOLT/MFS"},
    {AcnError::NotInScope, "The message reference %1$s is not defined in the scope"},
    {AcnError::NoField, "The reference is not a field reference %1$s"},
    {AcnError::FieldOutsideSet, "A field or field group is referenced outside a set reference"},
    {AcnError::NoAlternative, "The alternative reference %1$s does not reference an alternative"},
    {AcnError::ConversionType, "In the conversion %1$s the type of an operand is illegal, the type shal be "
                               "either integer, float, or symbol"},
    {AcnError::ReferenceType,
     "In %1$s the type of an operand is illegal, the type shal be either integer, float, or symbol"},
    {AcnError::NoBooleanRule, "Top expression is not of type boolean"},
    {AcnError::ComparisonType, "In the comparison %1$s the operands are not of same type or the type is "
                               "illegal, the type shall be float or integer, or symbol"},
    {AcnError::ArithmeticType, "In the arithmetical expression %1$s the operands are not of same type or the "
                               "type is illegal, the type shall be integer, or float - except for remaining"},
    {AcnError::SymbolType, "In the symbol expression %1$s the type of an operand is illegal"},
    {AcnError::LogicalType, "In a logical expression an operand is not of type boolean"},
    {AcnError::ConditionType, "In %1$s a operand required to be of type boolean is of an illegal type"},
    {AcnError::AbbreviationInUse, "The abbreviation %1$s is already in use"},
    {AcnError::QuantificationType, "In a quantification the expression %1$s is not of type boolean"},
    {AcnError::AlternativeWithoutCase,
     "In %1$s all alternatives are not represented and an other clause is required"},
    {AcnError::UnknownAbbreviation, "The abbreviation %1$s is used but not defined"},
    {AcnError::SubscriptOfValue, "%1$s is not repeatable but it has a subscript in a reference"},
    {AcnError::SubscriptType, "%1$s subscript is not of type integer"},
    {AcnError::SubscriptMissing, "%1$s is repeatable but has a subelement and no subscript in a reference"},
};

}  // namespace

void Report(const AcnRuleError& error, std::string_view messageId, int ruleNumber) {
    const auto* const row =
        std::ranges::find(kTexts, error.code, [](const auto& each) { return each.error; });
    const std::string text = FormatPositional(row->text, error.expression);
    Log_WriteAt(Here(error.place), "In %.*s rule %d: %s", static_cast<int>(messageId.size()),
                messageId.data(), ruleNumber, text.c_str());
}

}  // namespace Legacy
