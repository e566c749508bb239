#pragma once

#include <string>

#include "zireru4/sn/syntax/syntax_tree.h"

namespace Zireru4::SN {

/// Writes a syntax tree on one line: "Required(set 2 field 4) if NumericallyEquals(set 2 field 5, 1)".
class TreeText {
public:
    static std::string Of(const Rule& rule) {
        TreeText writer;
        writer.Write(rule.statement);
        if (rule.condition) {
            writer.text_ += " if ";
            writer.Write(*rule.condition);
        }
        return writer.text_;
    }

private:
    static std::string NameOf(const Expression& expression) {
        constexpr const char* kOccurrences[] = {"Required", "Prohibited", "RequiredIf"};
        constexpr const char* kComparisons[] = {
            "UsesAlternative",   "DoesNotUseAlternative",   "Equals",         "DoesNotEqual",
            "NumericallyEquals", "NumericallyDoesNotEqual", "GreaterThan",    "LessThan",
            "OccursFewerThan",   "DoesNotOccurTimes",       "OccursMoreThan", "OccursTimes"};
        switch (expression.kind) {
        case Expression::Kind::Occurrence:
            return kOccurrences[static_cast<int>(expression.reqPro)];
        case Expression::Kind::Assignment:
            return "Assignment";
        case Expression::Kind::Comparison:
            return kComparisons[static_cast<int>(expression.comparator)];
        case Expression::Kind::And:
            return "And";
        case Expression::Kind::Or:
            return "Or";
        default:
            return "Single";
        }
    }

    void Write(const Expression& expression) {
        text_ += NameOf(expression) + "(";
        if (expression.parts.empty()) Write(expression.path);
        if (!expression.value.empty()) text_ += ", " + expression.value;
        for (const RightOperand& operand : expression.rightOperands) {
            text_ += ", ";
            Write(operand);
        }
        for (const Expression& part : expression.parts) {
            if (&part != &expression.parts.front()) text_ += ", ";
            Write(part);
        }
        text_ += ")";
    }

    void Write(const RightOperand& operand) {
        if (operand.path) {
            Write(*operand.path);
        } else if (!operand.value.empty()) {
            text_ += operand.value;
        } else {
            text_ += "format " + std::to_string(operand.ffirn) + "-" + std::to_string(operand.fudn);
        }
    }

    void Write(const Path& path) {
        for (const Segment& segment : path.segments) Write(segment);
        if (path.set) Write(*path.set);
        text_.pop_back();
    }

    void Write(const Segment& segment) {
        text_ += "segment";
        if (segment.numbers.empty()) {
            text_ += " " + std::to_string(segment.first) + ".." + std::to_string(segment.last);
        }
        for (const auto number : segment.numbers) text_ += " " + std::to_string(number);
        WriteSubscript(segment.subscript);
    }

    void Write(const Set& set) {
        text_ += "set " + (set.number == Set::kUnnumbered ? "^" : std::to_string(set.number));
        WriteSubscript(set.subscript);
        if (set.fieldGroupSubscript) {
            text_ += "group";
            WriteSubscript(set.fieldGroupSubscript);
        }
        if (set.field)
            text_ += (set.field->significant ? "significant field " : "field ") +
                     std::to_string(set.field->number) + " ";
    }

    void Write(const Subscript& subscript) {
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

    void WriteSubscript(const std::optional<Subscript>& subscript) {
        if (subscript) Write(*subscript);
        text_ += " ";
    }

    std::string text_;
};

}  // namespace Zireru4::SN
