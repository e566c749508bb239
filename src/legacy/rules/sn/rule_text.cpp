#include "legacy/rules/sn/rule_text.h"

#include "legacy/rules/sn/comparators.h"
#include "legacy/rules/sn/scanner.h"

namespace Legacy {

namespace {

class Writer {
public:
    void Write(const SnRule& rule) {
        WriteOperand(rule.statement.operand, '(', ')');
        WriteComparison(rule.statement.comparison);
        switch (rule.statement.demand) {
        case SnDemand::MandatoryOrProhibited:
            text_ += "QP ";
            break;
        case SnDemand::Mandatory:
            text_ += "Q ";
            break;
        case SnDemand::Prohibited:
            text_ += "P ";
            break;
        case SnDemand::Comparison:
            WriteValues(rule.statement.operands);
            break;
        }
        if (rule.condition) WriteCondition(*rule.condition);
    }

    std::string Text() && { return std::move(text_); }

private:
    void WriteCondition(const SnCondition& condition) {
        text_ += '(';
        for (const SnCondition& member : condition.members) {
            WriteCondition(member);
            WriteConnector(member.connector);
        }
        if (!condition.IsGroup()) {
            WriteOperand(condition.operand, '[', ']');
            WriteComparison(condition.comparison);
            if (condition.test == SnTest::Absent) text_ += "!@ ";
            if (condition.test == SnTest::Occurs) text_ += "@ ";
            WriteValues(condition.operands);
        }
        text_ += ") ";
    }

    void WriteValues(const SnOperands& values) {
        for (const SnListedOperand& value : values) {
            WriteOperand(value.operand, '[', ']');
            WriteConnector(value.connector);
        }
    }

    void WriteOperand(const SnOperand& operand, char open, char close) {
        switch (operand.kind) {
        case SnOperandKind::Number:
        case SnOperandKind::Literal:
        case SnOperandKind::Wildcards:
            text_ += operand.text;
            break;
        case SnOperandKind::FieldId:
            text_ += "FF" + std::to_string(operand.firstId) + '-' + std::to_string(operand.secondId);
            break;
        case SnOperandKind::Remaining:
            text_ += 'R';
            if (operand.offset) text_ += std::to_string(operand.offset);
            break;
        case SnOperandKind::Item:
            WriteItem(operand, open, close);
            break;
        }
        text_ += ' ';
    }

    void WriteItem(const SnOperand& item, char open, char close) {
        for (const SnSegmentStep& segment : item.segments) {
            text_ += open + std::to_string(segment.set) + (segment.alternative ? 'I' : 'S') + close;
            WriteSubscript(segment.subscript);
        }
        if (item.set) {
            text_ += open + std::to_string(item.set) + close;
            WriteSubscript(item.setSubscript);
        }
        if (item.fieldGroup) {
            text_ += "FG";
            WriteSubscript(item.groupSubscript);
        }
        if (item.field) {
            text_ += 'F' + std::to_string(item.field);
            WriteSubscript(item.fieldSubscript);
        }
    }

    void WriteSubscript(const SnSubscript& subscript) {
        if (!subscript) return;
        text_ += ',';
        if (subscript.kind == SnSubscriptKind::Number) {
            text_ += std::to_string(subscript.value);
        } else {
            text_ += kSnSubscriptLetters[static_cast<std::size_t>(subscript.kind)];
        }
    }

    void WriteComparison(SnComparison comparison) {
        if (comparison != SnComparison::None) text_.append(ComparatorOf(comparison).written) += ' ';
    }

    void WriteConnector(SnConnector connector) {
        if (connector != SnConnector::None) text_ += connector == SnConnector::And ? "& " : "/ ";
    }

    std::string text_;
};

}  // namespace

std::string WriteSnRule(const SnRule& rule) {
    Writer writer;
    writer.Write(rule);
    return std::move(writer).Text();
}

}  // namespace Legacy
