#pragma once

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "legacy/rules/acn/range.h"
#include "legacy/rules/acn/values.h"

// The syntax tree of an ACN condition, one class for each construct:
//
//     when #US4 SHIP.#SF3 LAST_PORT is absent : #US3 REFERENCE is present;
//
// is an ACNRule with an ACNCondition of two ACNOccurrence. A tree never changes: it is judged again and
// again, and what its references are bound to meanwhile lies elsewhere (references.h). evaluation.cpp tells
// what each construct is worth, print.cpp writes it back as text.

namespace Legacy {

class ACNContext;

class ACNExpression {
public:
    virtual ~ACNExpression() = default;

    virtual ACNValue Evaluate(ACNContext& context) const = 0;

    /// Appends the text, with parentheses when what is around it binds more tightly.
    void Print(std::string& text, int outerLevel) const;
    std::string Text() const;

    /// Levels of the tree from here down. Whatever walks over a tree calls itself for each.
    int Depth() const { return depth_; }

protected:
    /// The level tells how tightly the construct binds; 1 is the tightest.
    explicit ACNExpression(int level, std::initializer_list<const ACNExpression*> operands = {})
        : level_(level) {
        for (const ACNExpression* operand : operands) NoteDepth(operand);
    }
    void NoteDepth(const ACNExpression* operand) {
        if (operand) depth_ = std::max(depth_, operand->Depth() + 1);
    }
    int Level() const { return level_; }

    virtual void Write(std::string& text) const = 0;

private:
    int level_;
    int depth_ = 1;
};

using ACNNode = std::unique_ptr<const ACNExpression>;

/// A number, a text, TRUE or FALSE.
class ACNLiteral final : public ACNExpression {
public:
    explicit ACNLiteral(ACNValue::Data value) : ACNExpression(1), value_(std::move(value)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    ACNValue value_;
};

/// A part of a reference: "#US4 SHIP", "#SF3 LAST_PORT[2]", or a letter that stands for one or several parts.
struct ACNElement {
    ACNRefKind kind = ACNRefKind::Unknown;
    ACNValueType type = ACNValueType::Invalid;  ///< of a field; Invalid: as the catalogue has it
    int number = 0;                             ///< row of a set or segment, position of a field
    std::string name = {};
    char letter = 0;
    ACNNode subscript = {};
};

/// An item of the message, from the outermost element on: "#UI4 TUGS[1].#US5 TUG.#IF2 PULL".
class ACNReference final : public ACNExpression {
public:
    explicit ACNReference(std::vector<ACNElement> elements);
    ACNValue Evaluate(ACNContext& context) const override;

    const std::vector<ACNElement>& Elements() const { return elements_; }
    /// The text from an element on.
    std::string TextFrom(std::size_t element) const;

private:
    void Write(std::string& text) const override { WriteFrom(0, text); }
    void WriteFrom(std::size_t element, std::string& text) const;

    std::vector<ACNElement> elements_;
};

using ACNItem = std::unique_ptr<const ACNReference>;

/// "X is present", "repetitions of X"
class ACNOccurrence final : public ACNExpression {
public:
    enum class Operator { Present, Absent, Defined, Nodata, Unknown, Repetitions };

    ACNOccurrence(Operator test, ACNItem item)
        : ACNExpression(2, {item.get()}), operator_(test), item_(std::move(item)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    Operator operator_;
    ACNItem item_;
};

/// "X = Y"
class ACNComparison final : public ACNExpression {
public:
    enum class Operator { Equal, NotEqual, Less, LessEqual, Greater, GreaterEqual };

    ACNComparison(Operator comparison, ACNNode left, ACNNode right)
        : ACNExpression(7, {left.get(), right.get()}), operator_(comparison), left_(std::move(left)),
          right_(std::move(right)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    Operator operator_;
    ACNNode left_, right_;
};

/// "X + Y", "-X"
class ACNArithmetic final : public ACNExpression {
public:
    enum class Operator { Plus, Minus, Multiply, Divide, Remainder, Uminus };

    ACNArithmetic(Operator operation, ACNNode left, ACNNode right = {});
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    Operator operator_;
    ACNNode left_, right_;
};

/// What stands behind "matches".
class ACNPattern final : public ACNExpression {
public:
    explicit ACNPattern(std::string pattern) : ACNExpression(2), pattern_(std::move(pattern)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override { text += pattern_; }

    std::string pattern_;
};

/// "X matches P", "size of X", "X ++ Y", "extract (X, 1, 2)"
class ACNSymbolExpr final : public ACNExpression {
public:
    enum class Operator { Matches, Size, Concat, Extract };

    ACNSymbolExpr(Operator operation, ACNNode first, ACNNode second = {}, ACNNode third = {})
        : ACNExpression(operation == Operator::Concat ? 6 : 2, {first.get(), second.get(), third.get()}),
          operator_(operation), first_(std::move(first)), second_(std::move(second)),
          third_(std::move(third)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    Operator operator_;
    ACNNode first_, second_, third_;
};

/// "X and Y", "not X"
class ACNLogicalExpr final : public ACNExpression {
public:
    enum class Operator { And, Or, Xor, Not };

    ACNLogicalExpr(Operator operation, ACNNode left, ACNNode right = {})
        : ACNExpression(operation == Operator::Not ? 8 : 10, {left.get(), right.get()}), operator_(operation),
          left_(std::move(left)), right_(std::move(right)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    Operator operator_;
    ACNNode left_, right_;
};

/// "when X : Y", "if X then Y else Z"
class ACNCondition final : public ACNExpression {
public:
    ACNCondition(ACNNode condition, ACNNode consequence, ACNNode alternative = {})
        : ACNExpression(11, {condition.get(), consequence.get(), alternative.get()}),
          condition_(std::move(condition)), consequence_(std::move(consequence)),
          alternative_(std::move(alternative)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    ACNNode condition_, consequence_, alternative_;
};

/// One of the fields that may stand at a position: "#UA5 FEET".
struct ACNAlternative {
    std::string name = {};
    int number = 0;
};

/// "X is integer", "X is #UA5 FEET"
class ACNDiscrimination final : public ACNExpression {
public:
    ACNDiscrimination(ACNItem item, ACNValueType type)
        : ACNExpression(2, {item.get()}), item_(std::move(item)), type_(type) {}
    ACNDiscrimination(ACNItem item, ACNAlternative alternative)
        : ACNExpression(2, {item.get()}), item_(std::move(item)), alternative_(std::move(alternative)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    ACNItem item_;
    ACNValueType type_ = ACNValueType::Invalid;  ///< Invalid: the test is for the alternative
    ACNAlternative alternative_;
};

/// "case #UA1 WORD, #UA2 CARD as W : X"
struct ACNCase {
    enum class Form { Nodata, Absent, Alternatives };

    Form form = Form::Alternatives;
    std::vector<ACNAlternative> alternatives = {};
    char letter = 0;  ///< stands for the field in the expression; 0 for none
    ACNNode expression = {};
};

/// "select X from case ... others : Y", "select X from case ... end"
class ACNSelect final : public ACNExpression {
public:
    ACNSelect(ACNItem selector, std::vector<ACNCase> cases, ACNNode others);
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    ACNItem selector_;
    std::vector<ACNCase> cases_;
    ACNNode others_;
};

/// "for all X indexed by I : Y"
class ACNQuantification final : public ACNExpression {
public:
    enum class Quantifier { All, Some, None };

    ACNQuantification(Quantifier quantifier, ACNItem item, char letter, ACNNode body)
        : ACNExpression(11, {item.get(), body.get()}), quantifier_(quantifier), item_(std::move(item)),
          letter_(letter), body_(std::move(body)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    Quantifier quantifier_;
    ACNItem item_;
    char letter_;
    ACNNode body_;
};

/// "convert X to integer"
class ACNConversion final : public ACNExpression {
public:
    ACNConversion(ACNNode operand, ACNValueType target)
        : ACNExpression(2, {operand.get()}), operand_(std::move(operand)), target_(target) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    ACNNode operand_;
    ACNValueType target_;
};

/// "with value of X named A : Y": the letter stands for a value. "with X named A : Y": for a place in the
/// message.
class ACNWith final : public ACNExpression {
public:
    ACNWith(ACNNode value, char letter, ACNNode body)
        : ACNExpression(11, {value.get(), body.get()}), value_(std::move(value)), letter_(letter),
          body_(std::move(body)) {}
    ACNWith(ACNItem item, char letter, ACNNode body)
        : ACNExpression(11, {item.get(), body.get()}), item_(std::move(item)), letter_(letter),
          body_(std::move(body)) {}
    ACNValue Evaluate(ACNContext& context) const override;

private:
    void Write(std::string& text) const override;

    ACNNode value_;  ///< one of these two
    ACNItem item_;
    char letter_;
    ACNNode body_;
};

/// A condition; one without expression says nothing, it only keeps the numbers of those behind it.
class ACNRule {
public:
    explicit ACNRule(ACNNode expression = {}) : expression_(std::move(expression)) {}

    /// What the rule says of a message; no value when it says nothing. The status is 0, 3 when the rule does
    /// not fit the message definition, or -1 when nothing can be judged. Throws TakesTooLong.
    int Validate(ACNContext& context, const ACNRange& range, std::optional<ACNValue>& out) const;

    std::string Text() const;  ///< with the semicolon

private:
    ACNNode expression_;
};

}  // namespace Legacy
