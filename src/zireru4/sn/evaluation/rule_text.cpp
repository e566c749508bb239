#include "zireru4/sn/evaluation/rule_text.h"

#include <stdexcept>
#include <string_view>
#include <utility>

#include "runtime/ascii.h"
#include "runtime/capitalize_words.h"
#include "runtime/text_padding.h"

namespace Zireru4::SN {
namespace {

struct SubscriptPhrase {
    std::uint32_t type;
    Phrase::Id phrase;
};

/// A subscript has the phrase of each of its types, in this order.
constexpr SubscriptPhrase kSubscriptPhrases[] = {
    {Subscript::NoOccurrence, Phrase::NoOccurrence},   {Subscript::This, Phrase::ThisOccurrence},
    {Subscript::Previous, Phrase::PreviousOccurrence}, {Subscript::Last, Phrase::LastOccurrence},
    {Subscript::Some, Phrase::SomeOccurrence},         {Subscript::Every, Phrase::EveryOccurrence},
};

std::string UpperCase(std::string_view name) {
    const std::string_view first = name.substr(0, 1);
    return std::string(first) + Ascii::ToUpper(name.substr(first.size()));
}

struct ComparatorPhrases {
    Phrase::Id statement, condition;
};

ComparatorPhrases PhrasesOf(Comparator comparator) {
    switch (comparator) {
    case Comparator::UsesAlternative:
        return {Phrase::MustUseAlternative, Phrase::UsesAlternative};
    case Comparator::DoesNotUseAlternative:
        return {Phrase::MustNotUseAlternative, Phrase::DoesNotUseAlternative};
    case Comparator::Equals:
        return {Phrase::MustEqual, Phrase::Equals};
    case Comparator::DoesNotEqual:
        return {Phrase::MustNotEqual, Phrase::DoesNotEqual};
    case Comparator::NumericallyEquals:
        return {Phrase::NumericallyMustEqual, Phrase::NumericallyEquals};
    case Comparator::NumericallyDoesNotEqual:
        return {Phrase::NumericallyMustNotEqual, Phrase::NumericallyDoesNotEqual};
    case Comparator::GreaterThan:
        return {Phrase::MustBeGreaterThan, Phrase::IsGreaterThan};
    case Comparator::LessThan:
        return {Phrase::MustBeLessThan, Phrase::IsLessThan};
    case Comparator::OccursFewerThan:
        return {Phrase::MustOccurFewerThan, Phrase::OccursFewerThan};
    case Comparator::DoesNotOccurTimes:
        return {Phrase::MustNotOccurTimes, Phrase::DoesNotOccurTimes};
    case Comparator::OccursMoreThan:
        return {Phrase::MustOccurMoreThan, Phrase::OccursMoreThan};
    case Comparator::OccursTimes:
        return {Phrase::MustOccurTimes, Phrase::OccursTimes};
    }
    return {Phrase::UnknownOperator, Phrase::UnknownOperator};
}

bool IsEvery(const Subscript& subscript) {
    return (subscript.type & Subscript::Every) != 0;
}

/// Writes the text of a rule, phrase by phrase.
class SLFormatter final : public ASTVisitor {
public:
    explicit SLFormatter(const TextSettings& settings) : settings_(settings) {}

    const std::string& GetText() const { return text_; }

    void Visit(Rule& rule) override {
        condition_ = rule.condition.get();
        rule.statement->Accept(*this);
        if (rule.condition && rule.statement->reqPro != ReqPro::RequiredIf) {
            Write(Phrase::If);
            WriteCondition();
        }
        Write(Phrase::FullStop);
    }

    void Visit(UnaryExpression& expression) override {
        expression.path->Accept(*this);
        if (expression.reqPro == ReqPro::Required) {
            Write(inCondition_ ? Phrase::Occurs : Phrase::IsRequired);
        } else if (expression.reqPro == ReqPro::Prohibited) {
            Write(inCondition_ ? Phrase::DoesNotOccur : Phrase::IsProhibited);
        } else if (expression.reqPro == ReqPro::RequiredIf && !inCondition_) {
            Write(Phrase::IsRequiredIf);
            WriteCondition();
            Write(Phrase::OtherwiseProhibited);
        } else {
            const auto requirement = std::to_string(static_cast<int>(expression.reqPro));
            throw std::runtime_error(Fill(Phrase::UnexpectedRequirement, requirement));
        }
    }

    void Visit(LogicExpression& expression) override {
        const bool wasInLogic = std::exchange(inLogic_, true);
        if (expression.op == LogicOperators::Single) {
            Write(Phrase::OpeningParenthesis);
            expression.left->Accept(*this);
            Write(Phrase::ClosingParenthesis);
        } else {
            expression.left->Accept(*this);
            Write(Phrase::Blank);
            Write(expression.op == LogicOperators::And ? Phrase::And : Phrase::Or);
            Write(Phrase::Blank);
            expression.right->Accept(*this);
        }
        inLogic_ = wasInLogic;
    }

    /// "L must equal A or B"; inside "and" and "or" in full, "(L equals A or L equals B)".
    void Visit(CombinedExpression& expression) override {
        const auto [statement, condition] = PhrasesOf(expression.comparator);
        const Phrase::Id phrase = inCondition_ ? condition : statement;
        const std::string place = TextOf(*expression.path);
        const bool inParentheses = inLogic_ && expression.rightOperands.size() > 1;

        if (inParentheses) Write(Phrase::OpeningParenthesis);
        for (const auto& operand : expression.rightOperands) {
            const bool isFirst = operand == expression.rightOperands.front();
            if (!isFirst) WriteJoiningWord(RowOf(expression.comparator).joiner == "&" ? "and" : "or");
            const std::string value = TextOf(*operand);
            text_ += isFirst || inLogic_ ? place + Fill(phrase, value) : value;
        }
        if (inParentheses) Write(Phrase::ClosingParenthesis);
    }

    void Visit(AssignmentExpression& expression) override {
        expression.path->Accept(*this);
        Write(Phrase::IsAssigned, expression.value);
    }

    void Visit(RightOperand& operand) override {
        if (operand.path) {
            operand.path->Accept(*this);
        } else if (!operand.value.empty()) {
            text_ += operand.value;
        } else {
            Write(Phrase::FieldFormat);
            text_ += PadLeftWithZeros(4, std::to_string(operand.ffirn));
            Write(Phrase::Hyphen);
            text_ += PadLeftWithZeros(3, std::to_string(operand.fudn));
        }
    }

    void Visit(Path& path) override {
        if (path.set) {
            path.set->Accept(*this);
        } else {
            path.segments.back()->Accept(*this);
        }
    }

    /// "Every occurrence" goes without saying for a set and for a field group, but not for what a field is
    /// in.
    void Visit(Set& set) override {
        if (set.field) set.field->Accept(*this);
        if (set.fieldGroupSubscript) {
            if (set.field || !IsEvery(*set.fieldGroupSubscript)) set.fieldGroupSubscript->Accept(*this);
            Write(Phrase::FieldGroupIn);
        }
        const bool isSetAlone = !set.field && !set.fieldGroupSubscript;
        if (set.subscript && !(isSetAlone && IsEvery(*set.subscript))) set.subscript->Accept(*this);
        const bool isNumbered = set.number != Set::kUnnumbered;
        Write(Phrase::Set, isNumbered ? std::to_string(set.number) : "^", isNumbered ? NameOf(set) : "^");
    }

    void Visit(Segment& segment) override {
        if (!IsEvery(*segment.subscript)) segment.subscript->Accept(*this);
        Write(Phrase::Segment);
        if (segment.numbers.empty()) {
            Write(Phrase::NumberRange, std::to_string(segment.first), std::to_string(segment.last));
        }
        std::string_view separator;
        for (const std::uint32_t number : segment.numbers) {
            text_.append(separator).append(std::to_string(number));
            separator = ", ";
        }
        Write(Phrase::Name, NameOf(segment));
    }

    void Visit(Subscript& subscript) override {
        if (subscript.type == Subscript::Numbered) {
            Write(Phrase::NumberedOccurrence, std::to_string(subscript.number));
            return;
        }
        for (const auto& [type, phrase] : kSubscriptPhrases) {
            if (subscript.type & type) Write(phrase);
        }
        if (subscript.type & Subscript::Corresponding)
            Write(Phrase::Corresponding, std::string(1, subscript.letter));
    }

    void Visit(Field& field) override {
        Write(field.significant ? Phrase::SignificantFieldIn : Phrase::FieldIn, std::to_string(field.number));
    }

private:
    void WriteCondition() {
        inCondition_ = true;
        condition_->Accept(*this);
    }

    /// The words of lists are no phrases: they only follow their case.
    void WriteJoiningWord(std::string_view word) {
        Write(Phrase::Blank);
        text_ += settings_.phrases.IsUpperCase() ? Ascii::ToUpper(word) : std::string(word);
        Write(Phrase::Blank);
    }

    template <class Node> std::string TextOf(Node& node) const {
        SLFormatter formatter(settings_);
        node.Accept(formatter);
        return formatter.text_;
    }

    std::string NameOf(const Set& set) const {
        const int number = static_cast<int>(set.number);
        const IMtfDefinition& definition = settings_.definition;
        const std::string name = settings_.longNames ? SplitWords(definition.GetSetXmlName(number))
                                                     : std::string(definition.GetSetName(number));
        if (settings_.upperCaseNames) return UpperCase(name);
        return settings_.longNames ? name : TitleCase(name);
    }

    std::string NameOf(const Segment& segment) const {
        const std::uint32_t number = segment.numbers.empty() ? segment.first : segment.numbers.front();
        const std::string_view name = settings_.definition.GetSegmentName(static_cast<int>(number));
        return settings_.upperCaseNames ? std::string(name) : TitleCase(name);
    }

    template <class... Values> void Write(int phrase, const Values&... values) {
        text_ += Fill(phrase, values...);
    }

    /// Values are texts: a stream would write numbers as the host's locale has them.
    template <class... Values> std::string Fill(int phrase, const Values&... values) const {
        return (settings_.phrases.GetPhrase(phrase) % ... % values).str();
    }

    const TextSettings& settings_;
    std::string text_;
    Expression* condition_ = nullptr;
    bool inCondition_ = false;
    bool inLogic_ = false;  ///< between the operands of "and" and "or", or in parentheses
};

}  // namespace

std::string DescribeRule(Rule& rule, const TextSettings& settings) {
    SLFormatter formatter(settings);
    rule.Accept(formatter);
    return formatter.GetText();
}

}  // namespace Zireru4::SN
