#include <algorithm>

#include "legacy/rules/acn/expressions.h"

// Conditions as text, for findings and the log. Names stand without their numbers.

namespace Legacy {

using enum AcnOperator;

namespace {

/// How tightly each construct binds, and how it is written. A, B and C are its operands, N the alternatives
/// that it names, and L the letter that it gives.
constexpr struct Form {
    AcnOperator operation;
    int level;
    std::string_view text;
} kForms[] = {
    {Literal, 1, ""},
    {Pattern, 1, ""},
    {Item, 1, ""},
    {Present, 2, "A is present"},
    {Absent, 2, "A is absent"},
    {Defined, 2, "A is defined"},
    {Nodata, 2, "A is nodata"},
    {Unknown, 2, "A is unknown"},
    {Repetitions, 2, "repetitions of A"},
    {IsInteger, 2, "A is integer"},
    {IsFloat, 2, "A is float"},
    {IsSymbol, 2, "A is symbol"},
    {IsAlternative, 2, "A is N"},
    {Equal, 7, "A = B"},
    {NotEqual, 7, "A /= B"},
    {Less, 7, "A < B"},
    {LessEqual, 7, "A <= B"},
    {Greater, 7, "A > B"},
    {GreaterEqual, 7, "A >= B"},
    {Plus, 5, "A + B"},
    {Minus, 5, "A - B"},
    {Multiply, 4, "A * B"},
    {Divide, 4, "A / B"},
    {Remainder, 4, "A remainder B"},
    {Negative, 3, "-A"},
    {Matches, 2, "A matches B"},
    {Size, 2, "size of A"},
    {Concat, 6, "A ++ B"},
    {Extract, 2, "extract (A,B,C)"},
    {ToInteger, 2, "convert A to integer"},
    {ToFloat, 2, "convert A to float"},
    {ToSymbol, 2, "convert A to symbol"},
    {And, 10, "A and B"},
    {Or, 10, "A or B"},
    {Xor, 10, "A xor B"},
    {Not, 8, "not A"},
    {When, 11, "when A : B"},
    {If, 11, "if A then B else C"},
    {Select, 11, "select A from"},
    {Case, kOutermostLevel, " case N : A"},
    {CaseNamed, kOutermostLevel, " case N as L : A"},
    {CaseNodata, kOutermostLevel, " case nodata : A"},
    {CaseAbsent, kOutermostLevel, " case absent : A"},
    {Others, kOutermostLevel, " others : A"},
    {ForAll, 11, "for all A indexed by L : B"},
    {ForSome, 11, "for some A indexed by L : B"},
    {ForNone, 11, "for none A indexed by L : B"},
    {WithValue, 11, "with value of A named L : B"},
    {WithItem, 11, "with A named L : B"},
};

const Form& FormOf(AcnOperator operation) {
    return *std::ranges::find(kForms, operation, &Form::operation);
}

void Write(const AcnExpression& expression, std::string& text);

/// In parentheses when it binds less tightly than what is around it.
void Write(const AcnExpression& expression, int outerLevel, std::string& text) {
    const bool isLooser = LevelOf(expression.operation) > outerLevel;
    if (isLooser) text += '(';
    Write(expression, text);
    if (isLooser) text += ')';
}

/// Between operators of the same level the left one comes first: "9 - (4 - 2)" needs its parentheses. Nobody
/// remembers that of "and", "or" and "xor": these get them wherever they meet.
void WriteOperand(const AcnExpression& expression, std::size_t number, std::string& text) {
    const Form& form = FormOf(expression.operation);
    const AcnExpression& operand = *expression.operands[number];
    const bool isInfix = form.text.starts_with("A ");
    const bool isOtherLogic = form.level == LevelOf(And) && operand.operation != expression.operation;
    const bool isTighter = isInfix && (number == 1 || isOtherLogic);
    Write(operand, isTighter ? form.level - 1 : form.level, text);
}

void WriteItem(std::span<const AcnElement> item, std::string& text) {
    for (const AcnElement& element : item) {
        if (element.kind == AcnRefKind::FieldGroup) {
            text += " field group";
            continue;
        }
        if (&element != &item.front()) text += '.';
        text += element.letter ? std::string(1, element.letter) : element.name;
        if (!element.subscript) continue;
        text += '[';
        Write(*element.subscript, LevelOf(Item), text);
        text += ']';
    }
}

void WriteLiteral(const AcnValue::Data& data, std::string& text) {
    if (const auto* words = std::get_if<std::string>(&data)) {
        text += '"' + *words + '"';
    } else if (const auto* truth = std::get_if<bool>(&data)) {
        text += *truth ? "true" : "false";
    } else {
        const AcnValue number(data);
        text += Apply(ToSymbol, {&number, 1}).Text();
    }
}

void Write(const AcnExpression& expression, std::string& text) {
    if (expression.operation == Literal) return WriteLiteral(expression.value, text);
    if (expression.operation == Item) return WriteItem(expression.elements, text);
    const Form& form = FormOf(expression.operation);
    for (const char c : form.text) {
        if (c >= 'A' && c <= 'C') {
            WriteOperand(expression, static_cast<std::size_t>(c - 'A'), text);
        } else if (c == 'N') {
            for (const AcnElement& alternative : expression.elements) {
                if (&alternative != &expression.elements.front()) text += ", ";
                text += alternative.name;
            }
        } else {
            text += c == 'L' ? expression.letter : c;
        }
    }
    if (expression.operation == Pattern) text += std::get<std::string>(expression.value);
    if (expression.operation != Select) return;
    for (std::size_t i = 1; i < expression.operands.size(); ++i) Write(*expression.operands[i], text);
    if (expression.operands.back()->operation != Others) text += " end";
}

}  // namespace

int LevelOf(AcnOperator operation) {
    return FormOf(operation).level;
}

std::string TextOf(const AcnExpression& expression) {
    std::string text;
    Write(expression, text);
    return text;
}

std::string TextOf(std::span<const AcnElement> item) {
    std::string text;
    WriteItem(item, text);
    return text;
}

std::string AcnRule::Text() const {
    return (expression ? TextOf(*expression) : "") + ';';
}

}  // namespace Legacy
