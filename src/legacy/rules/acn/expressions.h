#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "legacy/rules/acn/values.h"

// The syntax tree of an ACN condition:
//
//     when #US4 SHIP.#SF3 LAST_PORT is absent : #US3 REFERENCE is present;
//
// is `When` with the operands `Absent` and `Present`, which have an `Item` each. A tree never changes: it is
// judged again and again, and what its items are bound to meanwhile lies elsewhere (references.h).
// evaluation.cpp tells what each construct is worth, print.cpp writes it back as text.

namespace Legacy {

class AcnContext;
struct AcnExpression;
using AcnNode = std::unique_ptr<const AcnExpression>;

/// A part of an item: "#US4 SHIP", "#SF3 LAST_PORT[2]", or a letter that stands for one or several parts.
struct AcnElement {
    AcnRefKind kind = AcnRefKind::Unknown;
    AcnValueType type = AcnValueType::Invalid;  ///< of a field; Invalid: as the catalogue has it
    int number = 0;                             ///< row of a set or segment, position of a field
    std::string name = {};
    char letter = 0;
    AcnNode subscript = {};
};

struct AcnExpression {
    AcnOperator operation = AcnOperator::Literal;
    std::vector<AcnNode> operands = {};  ///< as they follow each other in the text
    AcnValue::Data value = {};           ///< of a literal; the text of a pattern
    /// Of an item, from the outermost on: "#UI4 TUGS[1].#US5 TUG.#IF2 PULL". Of a test or a case the
    /// alternatives that it names.
    std::vector<AcnElement> elements = {};
    char letter = 0;  ///< which the construct gives to something
    int depth = 1;    ///< levels of the tree from here down: whatever walks over a tree calls itself for each
};

/// How tightly a construct binds; 1 is the tightest.
int LevelOf(AcnOperator operation);
/// The level outside of an expression: everything binds more tightly.
inline constexpr int kOutermostLevel = 12;

std::string TextOf(const AcnExpression& expression);
std::string TextOf(std::span<const AcnElement> item);

/// What an expression is worth in a message. Throws AcnRuleError, AcnFailure, NoValue or TakesTooLong.
AcnValue Evaluate(const AcnExpression& expression, AcnContext& context);

/// The rows of the message definition that a tree holds, when it is not a whole message.
struct AcnRange {
    bool partial = false;
    int first = 0, last = 0;
    int around = 0;  ///< the segment whose content alone the tree holds, or 0
};

/// A condition; one without expression says nothing, it only keeps the numbers of those behind it.
struct AcnRule {
    /// What the rule says of a message; no value when it says nothing, or is wrong: that is logged. Throws
    /// AcnFailure and TakesTooLong.
    std::optional<AcnValue> Judge(AcnContext& context, const AcnRange& range) const;
    std::string Text() const;  ///< with the semicolon

    AcnNode expression = {};
};

}  // namespace Legacy
