#include "legacy/rules/acn/expressions.h"

namespace Legacy {

namespace {

int ArithmeticLevel(ACNArithmetic::Operator operation) {
    using enum ACNArithmetic::Operator;
    if (operation == Uminus) return 3;
    return operation == Plus || operation == Minus ? 5 : 4;
}

}  // namespace

ACNArithmetic::ACNArithmetic(Operator operation, ACNNode left, ACNNode right)
    : ACNExpression(ArithmeticLevel(operation), {left.get(), right.get()}), operator_(operation),
      left_(std::move(left)), right_(std::move(right)) {}

ACNReference::ACNReference(std::vector<ACNElement> elements)
    : ACNExpression(1), elements_(std::move(elements)) {
    for (const ACNElement& element : elements_) NoteDepth(element.subscript.get());
}

ACNSelect::ACNSelect(ACNItem selector, std::vector<ACNCase> cases, ACNNode others)
    : ACNExpression(11, {selector.get(), others.get()}), selector_(std::move(selector)),
      cases_(std::move(cases)), others_(std::move(others)) {
    for (const ACNCase& clause : cases_) NoteDepth(clause.expression.get());
}

}  // namespace Legacy
