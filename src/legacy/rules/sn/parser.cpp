#include "legacy/rules/sn/parser.h"

#include <string>

#include "legacy/rules/sn/scanner.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/text_numbers.h"

// The left operand of a rule has parentheses, "(5)F2", every other one brackets, "[5]F2". Each condition
// stands in parentheses of its own, and a group of them in one more pair: "(([2]@) & ([3]F1 = "X"))".
//
//     rule       operand demand [condition] | operand "MP" condition
//     demand     "P" | "M" | comparison values
//     condition  "(" value "@" ")" | "(" value "!@" ")" | "(" value comparison values ")"
//                | "(" condition { ("&" | "/") condition } ")"
//     values     value { ("&" | "/") value }
//
// A rule counts when all of it can be read: without its condition it would demand more than its author
// wrote. Behind the demand and at the end people put a ";" or the like, or a ")" too many: that does no harm.

namespace Legacy {

namespace {

/// Evaluation, writing and destruction all descend into groups.
constexpr int kDeepestGroup = 1000;
/// A text can have any number of faulty rules.
constexpr int kMostLogged = 1000;

struct SyntaxError {};

/// Of one rule.
class Parser {
public:
    Parser(std::string_view rule, bool isWritten) : scanner_(rule), isWritten_(isWritten) {}

    /// Throws SyntaxError.
    SnRule Parse() {
        Next();
        SnRule rule = ParseRule();
        SkipMarks();
        Expect(SnTokenKind::End);
        return rule;
    }

private:
    SnRule ParseRule() {
        SnRule rule;
        SnStatement& statement = rule.statement;
        statement.operand = ParseItem("(", ")");
        if (Accept("MP") || Accept("QP")) {
            statement.demand = SnDemand::MandatoryOrProhibited;
            rule.condition = ParseCondition(1);
            return rule;
        }
        if (Accept("P")) {
            statement.demand = SnDemand::Prohibited;
        } else if (!Accept("M") && !Accept("Q")) {
            statement.demand = SnDemand::Comparison;
            statement.comparison = Expect(SnTokenKind::Comparison).comparison;
            statement.operands = ParseValues();
        }
        SkipMarks();
        if (Is("(")) rule.condition = ParseCondition(1);
        return rule;
    }

    void SkipMarks() {
        while (Accept(";") || Accept(".") || Accept(",") || Accept(")")) {
        }
    }

    SnCondition ParseCondition(int depth) {
        if (depth > kDeepestGroup) throw SyntaxError();
        SnCondition condition;
        Expect("(");
        if (Is("(")) {
            do {
                condition.members.push_back(ParseCondition(depth + 1));
            } while (AcceptConnector(condition.members.back().connector));
        } else {
            condition.operand = ParseValue();
            if (Accept("@")) {
                condition.test = SnTest::Occurs;
            } else if (Accept("!@")) {
                condition.test = SnTest::Absent;
            } else {
                condition.comparison = Expect(SnTokenKind::Comparison).comparison;
                condition.operands = ParseValues();
            }
        }
        Expect(")");
        return condition;
    }

    SnOperands ParseValues() {
        SnOperands values;
        do {
            values.push_back({ParseValue()});
        } while (AcceptConnector(values.back().connector));
        return values;
    }

    SnOperand ParseValue() {
        SnOperand operand;
        const SnToken first = token_;
        if (Accept(SnTokenKind::Integer)) {
            operand.kind = SnOperandKind::Number;
            operand.text = first.text;
            operand.value = ToDouble(first.text);
        } else if (Accept(SnTokenKind::Literal) || Accept(SnTokenKind::Wildcards)) {
            operand.kind =
                first.kind == SnTokenKind::Literal ? SnOperandKind::Literal : SnOperandKind::Wildcards;
            operand.text = first.text;
        } else if (Accept("FF")) {
            operand.kind = SnOperandKind::FieldId;
            operand.firstId = Expect(SnTokenKind::Integer).value;
            Expect("-");
            operand.secondId = Expect(SnTokenKind::Integer).value;
        } else if (Accept("R")) {
            operand.kind = SnOperandKind::Remaining;
            if (Accept("-")) {
                operand.offset = -Expect(SnTokenKind::Integer).value;
            } else if (Accept("+") || (isWritten_ && Is(SnTokenKind::Integer))) {
                operand.offset = Expect(SnTokenKind::Integer).value;
            }
        } else {
            return ParseItem("[", "]");
        }
        return operand;
    }

    /// "(3S)(4)FG,T F2" is a segment, a set in it, the field group and a field. Only values can begin with a
    /// field.
    SnOperand ParseItem(std::string_view open, std::string_view close) {
        SnOperand item;
        const bool isField = Is("F") || Is("FG");
        if (!(isField && open == "[") && !ParseSet(item, open, close)) return item;
        if (Accept("FG")) {
            item.fieldGroup = true;
            item.groupSubscript = ParseSubscript();
        }
        if (Accept("F")) {
            item.field = Expect(SnTokenKind::Integer).value;
            item.fieldSubscript = ParseSubscript();
        }
        return item;
    }

    /// Reads segments and a set in them; false when there are only segments.
    bool ParseSet(SnOperand& item, std::string_view open, std::string_view close) {
        do {
            Expect(open);
            const int number = Expect(SnTokenKind::Integer).value;
            const bool isAlternative = Is("I");
            const bool isSegment = Accept("S") || Accept("I");
            Expect(close);
            const SnSubscript subscript = ParseSubscript();
            if (!isSegment) {
                item.set = number;
                item.setSubscript = subscript;
                return true;
            }
            item.segments.push_back({number, isAlternative, subscript});
        } while (Is(open));
        return false;
    }

    SnSubscript ParseSubscript() {
        const SnToken subscript = token_;
        return Accept(SnTokenKind::Subscript) ? subscript.subscript : SnSubscript();
    }

    bool AcceptConnector(SnConnector& connector) {
        if (!Is("&") && !Is("/")) return false;
        connector = Is("&") ? SnConnector::And : SnConnector::Or;
        Next();
        return true;
    }

    bool Is(SnTokenKind kind) const { return token_.kind == kind; }
    bool Is(std::string_view word) const { return Is(SnTokenKind::Word) && token_.text == word; }

    template <class Token> bool Accept(Token expected) {
        if (!Is(expected)) return false;
        Next();
        return true;
    }
    template <class Token> SnToken Expect(Token expected) {
        const SnToken token = token_;
        if (!Accept(expected)) throw SyntaxError();
        return token;
    }
    void Next() { token_ = scanner_.Next(); }

    SnScanner scanner_;
    SnToken token_;
    const bool isWritten_;
};

std::vector<SnRule> Parse(std::string_view text, std::string_view messageId, bool isWritten) {
    const std::string owner(messageId.empty() ? "<unavailable>" : messageId);
    std::vector<SnRule> rules;
    int number = 0, faulty = 0;
    for (std::string_view rule = TakeSnRule(text); !rule.empty(); rule = TakeSnRule(text)) {
        ++number;
        try {
            rules.push_back(Parser(rule, isWritten).Parse());
        } catch (const SyntaxError&) {
            if (++faulty > kMostLogged) continue;
            Log_WriteAt(Here(), "rule no %d for message %s contained syntax error", number, owner.c_str());
        }
    }
    return rules;
}

}  // namespace

std::vector<SnRule> ParseSnRules(std::string_view text, std::string_view messageId) {
    return Parse(text, messageId, false);
}

std::vector<SnRule> ParseWrittenRule(std::string_view text) {
    return Parse(text, {}, true);
}

}  // namespace Legacy
