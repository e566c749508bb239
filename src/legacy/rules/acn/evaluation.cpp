#include <algorithm>
#include <array>

#include "legacy/rules/acn/references.h"

// What each construct of a condition is worth. A result takes over the origin of the operand that has decided
// it, so that a broken condition is reported where the message breaks it.

namespace Legacy {

using enum AcnOperator;

namespace {

AcnValue WithOriginOf(const AcnValue& cause, AcnValue value) {
    if (!value.origin.IsPositioned()) value.origin = cause.origin;
    return value;
}

/// The body of a construct that gives a letter to something.
AcnValue EvaluateWith(char letter, AcnAbbreviation meaning, const AcnExpression& body, AcnContext& context) {
    context.Define(letter, std::move(meaning));
    AcnValue value = Evaluate(body, context);
    context.letters.erase(letter);
    return value;
}

/// Operators between values. The other operands are not looked at when the first one decides.
AcnValue EvaluateOperator(const AcnExpression& expression, AcnContext& context) {
    const AcnOperator operation = expression.operation;
    std::array<AcnValue, 3> operands;
    for (std::size_t i = 0; i < expression.operands.size(); ++i) {
        operands[i] = Evaluate(*expression.operands[i], context);
        const bool decides = (operation == And && operands[0].Is(false)) ||
                             (operation == Or && operands[0].Is(true)) ||
                             (operation == Xor && operands[0].IsInvalid());
        if (decides) return operands[0];
    }
    AcnValue result = Apply(operation, {operands.data(), expression.operands.size()});
    // A rule may double a text again and again.
    if (operation == Concat && !result.IsInvalid()) context.work.Count(result.Text().size());
    return result;
}

/// "when X : Y" and "if X then Y else Z"
AcnValue EvaluateCondition(const AcnExpression& expression, AcnContext& context) {
    const AcnValue condition = Evaluate(*expression.operands[0], context);
    if (condition.IsInvalid()) return condition;
    if (condition.type() != AcnValueType::Boolean)
        throw AcnRuleError(AcnError::kConditionType, TextOf(expression));
    const std::size_t chosen = condition.Is(true) ? 1 : 2;
    if (chosen == expression.operands.size()) return AcnValue(true, condition.origin);
    return WithOriginOf(condition, Evaluate(*expression.operands[chosen], context));
}

// ---- Items of the message

/// Whether the message may have more of what a segment holds that is judged alone.
bool MayHaveMoreElsewhere(const AcnContext& context) {
    const Shared::DefinitionIndex& index = context.message.Index();
    const Shared::IndexedSet* segment = index.FindSet(context.range.around);
    while (segment && !segment->repeatable) segment = index.FindSet(segment->parentSegment);
    return segment != nullptr;
}

/// "X is present", "repetitions of X"
AcnValue EvaluateOccurrence(const AcnExpression& expression, AcnContext& context) {
    AcnBoundItem item(*expression.operands[0], context);
    const AcnReach reach = item.Reach();
    if (reach == AcnReach::Outside) return {};
    switch (expression.operation) {
    case Repetitions:
        if (reach == AcnReach::AtBound || MayHaveMoreElsewhere(context)) return {};
        [[fallthrough]];
    case Present:
    case Absent:
        return item.InAllSegments(expression.operation);
    default:
        item.Bind();
        return item.Says(expression.operation);
    }
}

/// "X is integer", "X is #UA5 FEET"
AcnValue EvaluateDiscrimination(const AcnExpression& expression, AcnContext& context) {
    AcnBoundItem item(*expression.operands[0], context);
    if (item.Reach() == AcnReach::Outside) return {};
    const AcnValue value = item.Bind();
    if (!item.IsField()) throw AcnRuleError(AcnError::kNoField, TextOf(expression));
    switch (expression.operation) {
    case IsInteger:
        return AcnValue(value.type() == AcnValueType::Integer, value.origin);
    case IsFloat:
        return AcnValue(value.type() == AcnValueType::Float, value.origin);
    case IsSymbol:
        return AcnValue(value.type() == AcnValueType::Symbol, value.origin);
    default:
        return AcnValue(item.Alternative() == expression.elements[0].number, value.origin);
    }
}

AcnValue EvaluateSelect(const AcnExpression& expression, AcnContext& context) {
    AcnBoundItem selector(*expression.operands[0], context);
    if (selector.Reach() == AcnReach::Outside) return {};
    const AcnValue selected = selector.Bind();
    const std::optional<int> alternative = selector.Alternative();
    const bool isNodata = alternative && selector.SaysNoData();

    const auto applies = [&](const AcnNode& clause) {
        switch (clause->operation) {
        case CaseNodata:
            return isNodata;
        case CaseAbsent:
            return !alternative;
        case Others:
            return true;
        default:
            return !isNodata && std::ranges::any_of(clause->elements, [&](const AcnElement& element) {
                return alternative == element.number;
            });
        }
    };
    const auto clause = std::find_if(expression.operands.begin() + 1, expression.operands.end(), applies);
    if (clause == expression.operands.end())
        throw AcnRuleError(AcnError::kAlternativeWithoutCase, TextOf(expression));
    const AcnExpression& body = *(*clause)->operands[0];
    if ((*clause)->operation != CaseNamed) return WithOriginOf(selected, Evaluate(body, context));
    return WithOriginOf(selected, EvaluateWith((*clause)->letter, selector.Abbreviate(), body, context));
}

/// "for all X indexed by I : Y"
AcnValue EvaluateQuantification(const AcnExpression& expression, AcnContext& context) {
    const AcnOperator quantifier = expression.operation;
    AcnBoundItem item(*expression.operands[0], context);
    if (item.Reach() < (quantifier == ForSome ? AcnReach::Inside : AcnReach::AtBound)) return {};
    const AcnValue first = item.Bind();
    const int count = item.Occurrences();

    AcnAbbreviation& index = context.Define(expression.letter, {});
    AcnValue result(quantifier != ForSome, first.origin);
    const bool ending = quantifier != ForAll;  // the value that ends the loop
    for (std::int32_t i = 1; i <= count; ++i) {
        context.work.Count();
        index.value = AcnValue(i);
        AcnValue value = Evaluate(*expression.operands[1], context);
        if (value.IsInvalid()) continue;
        if (value.type() != AcnValueType::Boolean)
            throw AcnRuleError(AcnError::kQuantificationType, TextOf(expression));
        if (!value.Is(ending)) continue;
        value.data = quantifier == ForSome;
        result = WithOriginOf(first, std::move(value));
        break;
    }
    context.letters.erase(expression.letter);
    return result;
}

/// "with value of X named A : Y" names a value, "with X named A : Y" a place in the message.
AcnValue EvaluateNaming(const AcnExpression& expression, AcnContext& context) {
    const AcnExpression &named = *expression.operands[0], &body = *expression.operands[1];
    if (expression.operation == WithValue) {
        const AcnValue value = Evaluate(named, context);
        // What has no value may have one outside of the part that is judged.
        const AcnReach reach = value.IsInvalid() ? AcnReach::Outside : AcnReach::Inside;
        return WithOriginOf(value,
                            EvaluateWith(expression.letter, {.value = value, .reach = reach}, body, context));
    }
    AcnBoundItem item(named, context);
    const AcnValue value = item.Bind();
    return WithOriginOf(value, EvaluateWith(expression.letter, item.Abbreviate(), body, context));
}

AcnValue EvaluateLiteral(const AcnExpression& expression, AcnContext& context) {
    return context.Counted(AcnValue(expression.value));
}

AcnValue EvaluateItem(const AcnExpression& expression, AcnContext& context) {
    return AcnBoundItem(expression, context).Bind();
}

using Evaluation = AcnValue (*)(const AcnExpression&, AcnContext&);

Evaluation EvaluationOf(AcnOperator operation) {
    switch (operation) {
    case Literal:
    case Pattern:
        return EvaluateLiteral;
    case Item:
        return EvaluateItem;
    case Present:
    case Absent:
    case Defined:
    case Nodata:
    case Unknown:
    case Repetitions:
        return EvaluateOccurrence;
    case IsInteger:
    case IsFloat:
    case IsSymbol:
    case IsAlternative:
        return EvaluateDiscrimination;
    case When:
    case If:
        return EvaluateCondition;
    case Select:
        return EvaluateSelect;
    case ForAll:
    case ForSome:
    case ForNone:
        return EvaluateQuantification;
    case WithValue:
    case WithItem:
        return EvaluateNaming;
    default:
        return EvaluateOperator;
    }
}

}  // namespace

AcnValue Evaluate(const AcnExpression& expression, AcnContext& context) {
    // Not within the switch: each level of a tree would need the stack for all of these functions together.
    return EvaluationOf(expression.operation)(expression, context);
}

std::optional<AcnValue> AcnRule::Judge(AcnContext& context, const AcnRange& range) const try {
    if (!expression) return std::nullopt;
    context.BeginRule(range);
    return Evaluate(*expression, context);
} catch (const NoValue&) {
    return std::nullopt;
} catch (const AcnRuleError& error) {
    Report(error, context.message.Index().messageId, context.ruleNumber);
    return std::nullopt;
}

}  // namespace Legacy
