#include <array>

#include "legacy/rules/acn/references.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

// What each construct of a condition is worth. A result takes over the origin of the operand that has decided
// it, so that a broken condition is reported where the message breaks it.

namespace Legacy {

namespace {

using BinaryOperator = ACNValue (ACNValue::*)(const ACNValue&) const;

/// The operation with the number of an operator.
template <std::size_t count, class Operator>
ACNValue Apply(const std::array<BinaryOperator, count>& operations, Operator code, const ACNValue& left,
               const ACNValue& right) {
    return (left.*operations.at(static_cast<std::size_t>(code)))(right);
}

ACNValue WithOriginOf(const ACNValue& cause, ACNValue value) {
    if (!value.origin.IsPositioned()) value.origin = cause.origin;
    return value;
}

/// The body of a construct that gives a letter to something.
ACNValue EvaluateWith(char letter, MFSAbbrevEntry entry, const ACNExpression& body, ACNContext& context) {
    context.InsertMFSAbbrev(letter, std::move(entry));
    ACNValue value = body.Evaluate(context);
    context.DeleteAbbrev(letter);
    return value;
}

}  // namespace

int ACNRule::Validate(ACNContext& context, const ACNRange& range, std::optional<ACNValue>& out) const {
    out.reset();
    if (!expression_) return 0;
    context.BeginRule(range);
    try {
        out = expression_->Evaluate(context);
    } catch (const ACNRuleError& error) {
        return ReportMfsError(error, context.message.Index().messageId, context.ruleNumber);
    } catch (const ACNFailure&) {
        Log_WriteAt(Here(), "Failed to traverse message tree");
        return -1;
    } catch (const NoValue&) {
    }
    return 0;
}

ACNValue ACNLiteral::Evaluate(ACNContext& context) const {
    return context.Counted(value_);
}

ACNValue ACNPattern::Evaluate(ACNContext&) const {
    return ACNValue(pattern_);
}

ACNValue ACNArithmetic::Evaluate(ACNContext& context) const {
    const ACNValue left = left_->Evaluate(context);
    if (operator_ == Operator::Uminus) return left.Uminus();
    constexpr std::array<BinaryOperator, 5> kOperations{
        &ACNValue::Plus, &ACNValue::Minus, &ACNValue::Multiply, &ACNValue::Divide, &ACNValue::Remainder};
    return Apply(kOperations, operator_, left, right_->Evaluate(context));
}

ACNValue ACNComparison::Evaluate(ACNContext& context) const {
    const ACNValue left = left_->Evaluate(context);
    constexpr std::array<BinaryOperator, 6> kOperations{&ACNValue::Equals,  &ACNValue::NotEquals,
                                                        &ACNValue::Less,    &ACNValue::LessEqual,
                                                        &ACNValue::Greater, &ACNValue::GreaterEqual};
    return Apply(kOperations, operator_, left, right_->Evaluate(context));
}

ACNValue ACNSymbolExpr::Evaluate(ACNContext& context) const {
    const ACNValue first = first_->Evaluate(context);
    if (operator_ == Operator::Size) return first.Size();
    const ACNValue second = second_->Evaluate(context);
    if (operator_ == Operator::Matches) return first.Matches();
    if (operator_ == Operator::Extract) return first.Extract(second, third_->Evaluate(context));
    ACNValue joined = first.Concat(second);
    // A rule may double a text again and again.
    if (!joined.IsInvalid()) context.work.Count(joined.Text().size());
    return joined;
}

/// The right operand is not looked at when the left one decides.
ACNValue ACNLogicalExpr::Evaluate(ACNContext& context) const {
    const ACNValue left = left_->Evaluate(context);
    switch (operator_) {
    case Operator::Not:
        return left.Not();
    case Operator::And:
        return left.Is(false) ? left : left.And(right_->Evaluate(context));
    case Operator::Or:
        return left.Is(true) ? left : left.Or(right_->Evaluate(context));
    default:
        return left.IsInvalid() ? left : left.Xor(right_->Evaluate(context));
    }
}

ACNValue ACNCondition::Evaluate(ACNContext& context) const {
    const ACNValue condition = condition_->Evaluate(context);
    if (condition.IsInvalid()) return condition;
    if (condition.type() != ACNValueType::Boolean) throw ACNRuleError(AcnError::ConditionType, Text());
    if (condition.Is(true)) return WithOriginOf(condition, consequence_->Evaluate(context));
    if (alternative_) return WithOriginOf(condition, alternative_->Evaluate(context));
    return ACNValue(true, condition.origin);
}

ACNValue ACNConversion::Evaluate(ACNContext& context) const {
    return operand_->Evaluate(context).Convert(target_);
}

// ---- Items of the message

ACNValue ACNDiscrimination::Evaluate(ACNContext& context) const {
    ACNBoundReference item(*item_, context);
    if (!item.IsInRange()) return {};
    const ACNValue value = item.Validate();
    if (!item.FldRef()) throw ACNRuleError(AcnError::NoField, Text());
    if (type_ != ACNValueType::Invalid) return ACNValue(value.type() == type_, value.origin);
    return ACNValue(item.IsAlternative(alternative_.number), value.origin);
}

ACNValue ACNOccurrence::Evaluate(ACNContext& context) const {
    ACNBoundReference item(*item_, context);
    if (!item.IsInRange()) return {};
    switch (operator_) {
    case Operator::Present:
    case Operator::Absent:
    case Operator::Repetitions:
        return item.ValidateRepOcc(operator_);
    default:
        item.Validate();
        return item.Says(operator_);
    }
}

ACNValue ACNSelect::Evaluate(ACNContext& context) const {
    using Status = ACNBoundReference::AltStatus;
    ACNBoundReference selector(*selector_, context);
    if (!selector.IsInRange()) return {};
    const ACNValue selected = selector.Validate();
    int alternative = 0;
    const Status status = selector.FindAlt(alternative);

    const auto applies = [&](const ACNCase& clause) {
        if (clause.form == ACNCase::Form::Nodata) return status == Status::NoData;
        if (clause.form == ACNCase::Form::Absent) return status == Status::Absent;
        return status == Status::Present &&
               std::ranges::find(clause.alternatives, alternative, &ACNAlternative::number) !=
                   clause.alternatives.end();
    };
    const auto clause = std::ranges::find_if(cases_, applies);
    if (clause == cases_.end()) {
        if (!others_) throw ACNRuleError(AcnError::AlternativeWithoutCase, Text());
        return WithOriginOf(selected, others_->Evaluate(context));
    }
    if (!clause->letter) return WithOriginOf(selected, clause->expression->Evaluate(context));
    return WithOriginOf(selected,
                        EvaluateWith(clause->letter, selector.Abbreviate(), *clause->expression, context));
}

ACNValue ACNQuantification::Evaluate(ACNContext& context) const {
    ACNBoundReference item(*item_, context);
    if (!item.IsInRange() || (quantifier_ == Quantifier::Some && !item.IsInsideRange())) return {};
    const ACNValue first = item.Validate();
    const int count = item.IsValue() ? first.origin.place.Occurrences() : item.Occurrences();

    MFSAbbrevEntry& index = context.InsertMFSAbbrev(letter_);
    ACNValue result(quantifier_ != Quantifier::Some, first.origin);
    const bool ending = quantifier_ != Quantifier::All;  // the value that ends the loop
    for (std::int32_t i = 1; i <= count; ++i) {
        context.work.Count();
        index.value = ACNValue(i);
        ACNValue value = body_->Evaluate(context);
        if (value.IsInvalid()) continue;
        if (value.type() != ACNValueType::Boolean) throw ACNRuleError(AcnError::QuantificationType, Text());
        if (!value.Is(ending)) continue;
        value.data = quantifier_ == Quantifier::Some;
        result = WithOriginOf(first, std::move(value));
        break;
    }
    context.DeleteAbbrev(letter_);
    return result;
}

ACNValue ACNWith::Evaluate(ACNContext& context) const {
    if (value_) {
        const ACNValue value = value_->Evaluate(context);
        return WithOriginOf(value, EvaluateWith(letter_, {.value = value}, *body_, context));
    }
    ACNBoundReference item(*item_, context);
    const ACNValue value = item.Validate();
    return WithOriginOf(value, EvaluateWith(letter_, item.Abbreviate(), *body_, context));
}

}  // namespace Legacy
