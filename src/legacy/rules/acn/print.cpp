#include <array>

#include "legacy/rules/acn/expressions.h"

// Conditions as text, for findings and the log. Names stand without their numbers.

namespace Legacy {

namespace {

/// The word of an operator; blanks around it belong to it.
template <std::size_t count, class Code>
const char* WordOf(const std::array<const char*, count>& words, Code code) {
    return words.at(static_cast<std::size_t>(code));
}

constexpr std::array<const char*, 5> kTypes{"", "integer", "float", "symbol", "boolean"};

/// The level outside of an expression: nothing needs parentheses.
constexpr int kOutermost = 12;

std::string LiteralText(const ACNValue& value) {
    switch (value.type()) {
    case ACNValueType::Symbol:
        return '"' + value.Text() + '"';
    case ACNValueType::Boolean:
        return value.Is(true) ? "true" : "false";
    default:
        return value.Convert(ACNValueType::Symbol).Text();
    }
}

}  // namespace

/// Operands as tight as what is around them get no parentheses: "1 - (2 - 3)" reads "1 - 2 - 3".
void ACNExpression::Print(std::string& text, int outerLevel) const {
    if (outerLevel < level_) text += '(';
    Write(text);
    if (outerLevel < level_) text += ')';
}

std::string ACNExpression::Text() const {
    std::string text;
    Print(text, kOutermost);
    return text;
}

std::string ACNRule::Text() const {
    return (expression_ ? expression_->Text() : "") + ';';
}

void ACNLiteral::Write(std::string& text) const {
    text += LiteralText(value_);
}

std::string ACNReference::TextFrom(std::size_t element) const {
    std::string text;
    WriteFrom(element, text);
    return text;
}

void ACNReference::WriteFrom(std::size_t element, std::string& text) const {
    for (std::size_t i = element; i < elements_.size(); ++i) {
        const ACNElement& part = elements_[i];
        if (part.kind == ACNRefKind::FieldGroup) {
            text += " field group";
            continue;
        }
        if (i > element) text += '.';
        text += part.letter ? std::string(1, part.letter) : part.name;
        if (!part.subscript) continue;
        text += '[';
        part.subscript->Print(text, Level());
        text += ']';
    }
}

void ACNOccurrence::Write(std::string& text) const {
    constexpr std::array kTests{" is present", " is absent", " is defined", " is nodata", " is unknown"};
    if (operator_ == Operator::Repetitions) text += "repetitions of ";
    item_->Print(text, Level());
    if (operator_ != Operator::Repetitions) text += WordOf(kTests, operator_);
}

void ACNComparison::Write(std::string& text) const {
    constexpr std::array kSigns{" = ", " /= ", " < ", " <= ", " > ", " >= "};
    left_->Print(text, Level());
    text += WordOf(kSigns, operator_);
    right_->Print(text, Level());
}

void ACNArithmetic::Write(std::string& text) const {
    constexpr std::array kSigns{" + ", " - ", " * ", " / ", " remainder "};
    if (operator_ == Operator::Uminus) text += '-';
    left_->Print(text, Level());
    if (operator_ == Operator::Uminus) return;
    text += WordOf(kSigns, operator_);
    right_->Print(text, Level());
}

void ACNSymbolExpr::Write(std::string& text) const {
    if (operator_ == Operator::Size) text += "size of ";
    if (operator_ == Operator::Extract) text += "extract (";
    first_->Print(text, Level());
    if (operator_ == Operator::Size) return;
    constexpr std::array kBetween{" matches ", "", " ++ ", ","};
    text += WordOf(kBetween, operator_);
    second_->Print(text, Level());
    if (operator_ != Operator::Extract) return;
    text += ',';
    third_->Print(text, Level());
    text += ')';
}

void ACNLogicalExpr::Write(std::string& text) const {
    constexpr std::array kWords{" and ", " or ", " xor "};
    if (operator_ == Operator::Not) text += "not ";
    left_->Print(text, Level());
    if (operator_ == Operator::Not) return;
    text += WordOf(kWords, operator_);
    right_->Print(text, Level());
}

void ACNCondition::Write(std::string& text) const {
    text += alternative_ ? "if " : "when ";
    condition_->Print(text, Level());
    text += alternative_ ? " then " : " : ";
    consequence_->Print(text, Level());
    if (!alternative_) return;
    text += " else ";
    alternative_->Print(text, Level());
}

void ACNDiscrimination::Write(std::string& text) const {
    item_->Print(text, Level());
    text += " is ";
    text += type_ == ACNValueType::Invalid ? alternative_.name : WordOf(kTypes, type_);
}

void ACNSelect::Write(std::string& text) const {
    text += "select ";
    selector_->Print(text, Level());
    text += " from";
    for (const ACNCase& clause : cases_) {
        constexpr std::array kForms{" case nodata", " case absent", " case "};
        text += WordOf(kForms, clause.form);
        for (const ACNAlternative& alternative : clause.alternatives) {
            if (&alternative != &clause.alternatives.front()) text += ", ";
            text += alternative.name;
        }
        if (clause.letter) text += std::string(" as ") + clause.letter;
        text += " : ";
        clause.expression->Print(text, kOutermost);
    }
    text += others_ ? " others : " : " end";
    if (others_) others_->Print(text, kOutermost);
}

void ACNQuantification::Write(std::string& text) const {
    constexpr std::array kQuantifiers{"for all ", "for some ", "for none "};
    text += WordOf(kQuantifiers, quantifier_);
    item_->Print(text, Level());
    text += std::string(" indexed by ") + letter_ + " : ";
    body_->Print(text, Level());
}

void ACNConversion::Write(std::string& text) const {
    text += "convert ";
    operand_->Print(text, Level());
    text += std::string(" to ") + WordOf(kTypes, target_);
}

void ACNWith::Write(std::string& text) const {
    text += value_ ? "with value of " : "with ";
    if (value_) value_->Print(text, Level());
    if (item_) item_->Print(text, Level());
    text += std::string(" named ") + letter_ + " : ";
    body_->Print(text, Level());
}

}  // namespace Legacy
