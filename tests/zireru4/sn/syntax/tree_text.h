#pragma once

#include <string>

#include "zireru4/sn/syntax/syntax_tree.h"

namespace Zireru4::SN {

/// Writes a syntax tree on one line: "Required(set 2 field 4) if NumericallyEquals(set 2 field 5, 1)".
class TreeText final : public ASTVisitor {
public:
    static std::string Of(Rule& rule) {
        TreeText writer;
        rule.Accept(writer);
        return writer.text_;
    }

    void Visit(Rule& rule) override {
        rule.statement->Accept(*this);
        if (!rule.condition) return;
        text_ += " if ";
        rule.condition->Accept(*this);
    }

    void Visit(UnaryExpression& expression) override {
        static constexpr const char* kNames[] = {"Required(", "Prohibited(", "RequiredIf("};
        text_ += kNames[static_cast<int>(expression.reqPro)];
        expression.path->Accept(*this);
        text_ += ")";
    }

    void Visit(AssignmentExpression& expression) override {
        text_ += "Assignment(";
        expression.path->Accept(*this);
        text_ += ", " + expression.value + ")";
    }

    void Visit(CombinedExpression& expression) override {
        static constexpr const char* kNames[] = {
            "UsesAlternative(",   "DoesNotUseAlternative(",   "Equals(",         "DoesNotEqual(",
            "NumericallyEquals(", "NumericallyDoesNotEqual(", "GreaterThan(",    "LessThan(",
            "OccursFewerThan(",   "DoesNotOccurTimes(",       "OccursMoreThan(", "OccursTimes("};
        text_ += kNames[static_cast<int>(expression.comparator)];
        expression.path->Accept(*this);
        for (const auto& operand : expression.rightOperands) {
            text_ += ", ";
            operand->Accept(*this);
        }
        text_ += ")";
    }

    void Visit(LogicExpression& expression) override {
        static constexpr const char* kNames[] = {"And(", "Or(", "Single("};
        text_ += kNames[static_cast<int>(expression.op)];
        expression.left->Accept(*this);
        if (expression.right) {
            text_ += ", ";
            expression.right->Accept(*this);
        }
        text_ += ")";
    }

    void Visit(RightOperand& operand) override {
        if (operand.path) {
            operand.path->Accept(*this);
        } else if (!operand.value.empty()) {
            text_ += operand.value;
        } else {
            text_ += "format " + std::to_string(operand.ffirn) + "-" + std::to_string(operand.fudn);
        }
    }

    void Visit(Path& path) override {
        for (const auto& segment : path.segments) segment->Accept(*this);
        if (path.set) path.set->Accept(*this);
        text_.pop_back();
    }

    void Visit(Segment& segment) override {
        text_ += "segment";
        if (segment.numbers.empty()) {
            text_ += " " + std::to_string(segment.first) + ".." + std::to_string(segment.last);
        }
        for (const auto number : segment.numbers) text_ += " " + std::to_string(number);
        WriteSubscript(segment.subscript);
    }

    void Visit(Set& set) override {
        text_ += "set " + (set.number == Set::kUnnumbered ? "^" : std::to_string(set.number));
        WriteSubscript(set.subscript);
        if (set.fieldGroupSubscript) {
            text_ += "group";
            WriteSubscript(set.fieldGroupSubscript);
        }
        if (set.field) set.field->Accept(*this);
    }

    void Visit(Field& field) override {
        text_ += (field.significant ? "significant field " : "field ") + std::to_string(field.number) + " ";
    }

    void Visit(Subscript& subscript) override {
        text_ += ":";
        if (subscript.type == Subscript::Numbered) {
            text_ += std::to_string(subscript.number);
            return;
        }
        static constexpr const char* kNames[] = {"",      "last",  "some", "previous ",
                                                 "this ", "every", "",     "none"};
        for (int bit = 0; bit < 8; ++bit) {
            if (subscript.type >> bit & 1) text_ += kNames[bit];
        }
        if (subscript.type & Subscript::Corresponding) text_ += subscript.letter;
    }

private:
    void WriteSubscript(const std::shared_ptr<Subscript>& subscript) {
        if (subscript) subscript->Accept(*this);
        text_ += " ";
    }

    std::string text_;
};

}  // namespace Zireru4::SN
