#include "zireru4/sn/syntax/syntax_tree.h"

#include <algorithm>

namespace Zireru4::SN {

namespace {

std::uint32_t TypeOf(char letter) {
    switch (letter) {
    case 'L':
        return Subscript::Last;
    case 'N':
        return Subscript::Some;
    case 'P':
        return Subscript::Previous;
    case 'T':
        return Subscript::This;
    case 'Z':
        return Subscript::Every;
    default:
        return Subscript::Corresponding;
    }
}

/// Where the path keeps the subscript of its innermost element; null for a path without elements.
std::shared_ptr<Subscript>* InnermostSubscript(const Path& path) {
    if (path.set)
        return path.set->fieldGroupSubscript ? &path.set->fieldGroupSubscript : &path.set->subscript;
    return path.segments.empty() ? nullptr : &path.segments.back()->subscript;
}

}  // namespace

Subscript::Subscript(char name) : letter(name), type(TypeOf(name)) {}

bool Segment::Contains(std::uint32_t number) const {
    if (numbers.empty()) return first <= number && number <= last;
    return std::find(numbers.begin(), numbers.end(), number) != numbers.end();
}

Subscript* GetInnermostSubscript(const Path& path) {
    const auto* subscript = InnermostSubscript(path);
    return subscript ? subscript->get() : nullptr;
}

void ResetInnermostSubscript(Path& path) {
    if (auto* subscript = InnermostSubscript(path)) *subscript = std::make_shared<Subscript>('Z');
}

void IterationVisitor::Visit(Rule& rule) {
    inStatement = true;
    rule.statement->Accept(*this);
    inStatement = false;
    if (rule.condition) rule.condition->Accept(*this);
}

void IterationVisitor::Visit(LogicExpression& expression) {
    expression.left->Accept(*this);
    if (expression.op != LogicOperators::Single) expression.right->Accept(*this);
}

void IterationVisitor::Visit(UnaryExpression& expression) {
    expression.path->Accept(*this);
}

void IterationVisitor::Visit(AssignmentExpression& expression) {
    expression.path->Accept(*this);
}

void IterationVisitor::Visit(CombinedExpression& expression) {
    expression.path->Accept(*this);
    for (const auto& operand : expression.rightOperands) operand->Accept(*this);
}

void IterationVisitor::Visit(RightOperand& operand) {
    if (operand.path) operand.path->Accept(*this);
}

void IterationVisitor::Visit(Path& path) {
    for (const auto& segment : path.segments) segment->Accept(*this);
    if (path.set) path.set->Accept(*this);
}

void IterationVisitor::Visit(Segment& segment) {
    if (segment.subscript) segment.subscript->Accept(*this);
}

void IterationVisitor::Visit(Set& set) {
    if (set.subscript) set.subscript->Accept(*this);
    if (set.fieldGroupSubscript) set.fieldGroupSubscript->Accept(*this);
    if (set.field) set.field->Accept(*this);
}

}  // namespace Zireru4::SN
