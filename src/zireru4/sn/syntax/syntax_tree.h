#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "zireru4/sn/syntax/comparators.h"

// A relational rule of a message standard as a tree. [4]F2R([1]F3EQ/RED/), "field 2 of set 4 is required if
// field 3 of set 1 is RED", becomes
//
//     Rule
//     ├─ statement  UnaryExpression, Required       path: set 4, field 2
//     └─ condition  CombinedExpression, Equals      path: set 1, field 3      right operand: /RED/

namespace Zireru4::SN {

struct AssignmentExpression;
struct CombinedExpression;
struct Field;
struct LogicExpression;
struct Path;
struct RightOperand;
struct Rule;
struct Segment;
struct Set;
struct Subscript;
struct UnaryExpression;

/// Sees the nodes that it has a Visit for.
class ASTVisitor {
public:
    virtual void Visit(AssignmentExpression&) {}
    virtual void Visit(LogicExpression&) {}
    virtual void Visit(CombinedExpression&) {}
    virtual void Visit(RightOperand&) {}
    virtual void Visit(Field&) {}
    virtual void Visit(Subscript&) {}
    virtual void Visit(Set&) {}
    virtual void Visit(Segment&) {}
    virtual void Visit(Path&) {}
    virtual void Visit(UnaryExpression&) {}
    virtual void Visit(Rule&) {}

protected:
    ~ASTVisitor() = default;
};

/// Which occurrences of a segment, set or field group are meant.
struct Subscript {
    enum SubscriptType : std::uint32_t {
        Numbered = 1,        ///< ,3
        Last = 2,            ///< ,L
        Some = 4,            ///< ,N
        Previous = 8,        ///< ,P
        This = 16,           ///< only beside Corresponding
        Every = 32,          ///< ,Z
        Corresponding = 64,  ///< any other letter: the same occurrence wherever the rule names the letter
        NoOccurrence = 128,  ///< ,0
    };

    /// With the type that the letter stands for.
    explicit Subscript(char name);
    Subscript(char name, std::uint32_t types) : letter(name), type(types) {}
    explicit Subscript(std::uint32_t occurrence) : number(occurrence), type(Numbered) {}

    void Accept(ASTVisitor& visitor) { visitor.Visit(*this); }

    char letter = 0;           ///< 0 when Numbered
    std::uint32_t number = 0;  ///< the first occurrence is 1; 0 unless Numbered
    std::uint32_t type;        ///< one bit; two for ",P,A" and ",T,A": Corresponding with Previous or This
};

struct Field {
    void Accept(ASTVisitor& visitor) { visitor.Visit(*this); }

    std::uint32_t number = 0;
    bool significant = false;  ///< FS2: only fields that have a value count
};

struct Set {
    /// The number of [^], and of sets that a standard does not number.
    static constexpr std::uint32_t kUnnumbered = 0xFFFFFFFF;

    explicit Set(std::uint32_t setNumber) : number(setNumber) {}

    void Accept(ASTVisitor& visitor) { visitor.Visit(*this); }

    std::uint32_t number;
    std::shared_ptr<Subscript> subscript;            ///< may be null, as all below
    std::shared_ptr<Subscript> fieldGroupSubscript;  ///< there when a field group of the set is meant
    std::shared_ptr<Field> field;
};

/// One or several segments of a message, named by the numbers of their first sets.
struct Segment {
    void Accept(ASTVisitor& visitor) { visitor.Visit(*this); }

    std::uint32_t first = 0;  ///< of a range, [3..5S]
    std::uint32_t last = 0;
    std::vector<std::uint32_t> numbers;  ///< of a list, [3,5S]; empty for a range
    std::shared_ptr<Subscript> subscript = std::make_shared<Subscript>('Z');
};

/// A place in a message.
struct Path {
    void Accept(ASTVisitor& visitor) { visitor.Visit(*this); }

    std::vector<std::shared_ptr<Segment>> segments;  ///< the outermost first
    std::shared_ptr<Set> set;                        ///< null when the place is a segment
};

/// The subscript of the innermost element that the path names; null when it has none.
Subscript* GetInnermostSubscript(const Path& path);
/// Makes that subscript "every occurrence", also when a set had none.
void ResetInnermostSubscript(Path& path);

/// What a place is compared with: another place, a value, or a field format, told apart in this order.
struct RightOperand {
    explicit RightOperand(std::string text) : value(std::move(text)) {}
    explicit RightOperand(std::shared_ptr<Path> place) : path(std::move(place)) {}
    RightOperand(std::uint32_t firstNumber, std::uint32_t secondNumber)
        : ffirn(firstNumber), fudn(secondNumber) {}

    void Accept(ASTVisitor& visitor) { visitor.Visit(*this); }

    std::string value;           ///< as written: texts with slashes and "*"
    std::shared_ptr<Path> path;  ///< null when it is no place
    std::uint32_t ffirn = 0;
    std::uint32_t fudn = 0;
};

/// A rule, or an expression in it.
struct AstNode {
    virtual ~AstNode() = default;
    virtual void Accept(ASTVisitor& visitor) = 0;
};

struct Expression : AstNode {};

enum class ReqPro {
    Required,    ///< in a condition: the place occurs
    Prohibited,  ///< in a condition: it does not occur
    RequiredIf,  ///< required when the condition holds, else prohibited
    None,        ///< the expression is no UnaryExpression
};

/// Says something about a place.
struct LeftOperandExpression : Expression {
    explicit LeftOperandExpression(std::shared_ptr<Path> place) : path(std::move(place)) {}

    ReqPro reqPro = ReqPro::None;
    std::shared_ptr<Path> path;
};

struct UnaryExpression final : LeftOperandExpression {
    UnaryExpression(std::shared_ptr<Path> place, ReqPro occurrence)
        : LeftOperandExpression(std::move(place)) {
        reqPro = occurrence;
    }
    void Accept(ASTVisitor& visitor) override { visitor.Visit(*this); }
};

struct AssignmentExpression final : LeftOperandExpression {
    AssignmentExpression(std::shared_ptr<Path> place, std::string text)
        : LeftOperandExpression(std::move(place)), value(std::move(text)) {}
    void Accept(ASTVisitor& visitor) override { visitor.Visit(*this); }

    std::string value;  ///< with its slashes
};

struct CombinedExpression final : LeftOperandExpression {
    CombinedExpression(std::shared_ptr<Path> place, Comparator relation)
        : LeftOperandExpression(std::move(place)), comparator(relation) {}
    void Accept(ASTVisitor& visitor) override { visitor.Visit(*this); }

    std::vector<std::shared_ptr<RightOperand>> rightOperands;  ///< at least one
    Comparator comparator;
};

enum class LogicOperators { And, Or, Single };

struct LogicExpression final : Expression {
    /// An expression in parentheses of its own.
    explicit LogicExpression(std::shared_ptr<Expression> inner) : left(std::move(inner)) {}
    LogicExpression(std::shared_ptr<Expression> first, LogicOperators logic,
                    std::shared_ptr<Expression> second)
        : left(std::move(first)), op(logic), right(std::move(second)) {}
    void Accept(ASTVisitor& visitor) override { visitor.Visit(*this); }

    std::shared_ptr<Expression> left;
    LogicOperators op = LogicOperators::Single;
    std::shared_ptr<Expression> right;  ///< null when op is Single
};

struct Rule final : AstNode {
    Rule(std::shared_ptr<LeftOperandExpression> claim, std::shared_ptr<Expression> when)
        : statement(std::move(claim)), condition(std::move(when)) {}
    void Accept(ASTVisitor& visitor) override { visitor.Visit(*this); }

    std::shared_ptr<LeftOperandExpression> statement;
    std::shared_ptr<Expression> condition;  ///< null when the statement always holds
};

}  // namespace Zireru4::SN
