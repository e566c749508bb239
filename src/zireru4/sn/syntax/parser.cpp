#include "zireru4/sn/syntax/parser.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <type_traits>

#include "runtime/ascii.h"

namespace Zireru4::SN {

namespace {

/// Rules have a handful. Every level of the tree costs one, so no tree is too deep to be walked.
constexpr int kMostParentheses = 1000;

/// Recursive descent, one method for each production. A production answers what it has read and has moved on,
/// or it answers nothing; whoever has another way to go on then calls it through After or Try. What is
/// optional or may be repeated is taken when it is there and never given back.
class SNGrammar {
public:
    explicit SNGrammar(std::string_view text) : text_(text) {}

    std::shared_ptr<Rule> RuleText() {
        const auto path = ElementPath();
        if (!path) return nullptr;
        if (Take("RP")) {
            const auto condition = ConditionExpr();
            return condition ? std::make_shared<Rule>(Occurrence(path, ReqPro::RequiredIf), condition)
                             : nullptr;
        }
        const auto statement = StatementExpr(path);
        return statement ? std::make_shared<Rule>(statement, ConditionExpr()) : nullptr;
    }

    bool IsAtEnd() const { return NextToken() == text_.size(); }

private:
    using PathPtr = std::shared_ptr<Path>;
    using SubscriptPtr = std::shared_ptr<Subscript>;
    using ExpressionPtr = std::shared_ptr<Expression>;
    using LeftOperandPtr = std::shared_ptr<LeftOperandExpression>;

    LeftOperandPtr StatementExpr(const PathPtr& path) {
        if (auto comparison = ComparisonExpr(path)) return comparison;
        if (Take("P")) return Occurrence(path, ReqPro::Prohibited);
        if (Take("R")) return Occurrence(path, ReqPro::Required);
        if (!IsField(*path) || !Take("A")) return nullptr;
        const auto value = QuotedText();
        return value ? std::make_shared<AssignmentExpression>(path, std::string(*value)) : nullptr;
    }

    // Conditions. The operands of "&" and "|" have parentheses of their own, and the whole has one pair more.

    ExpressionPtr ConditionExpr() {
        const auto logic = InParentheses(&SNGrammar::OrExpr);
        return logic ? logic : InParentheses(&SNGrammar::SimpleCondition);
    }

    ExpressionPtr OrExpr() { return Chain(&SNGrammar::AndExpr, "|", LogicOperators::Or); }
    ExpressionPtr AndExpr() { return Chain(&SNGrammar::PrimaryExpr, "&", LogicOperators::And); }

    ExpressionPtr PrimaryExpr() {
        const auto nested = InParentheses(&SNGrammar::OrExpr);
        return nested ? std::make_shared<LogicExpression>(nested)
                      : InParentheses(&SNGrammar::SimpleCondition);
    }

    ExpressionPtr SimpleCondition() {
        const auto path = ElementPath();
        if (!path) return nullptr;
        if (auto comparison = ComparisonExpr(path)) return comparison;
        if (Take("@")) return Occurrence(path, ReqPro::Required);
        return Take("!@") ? Occurrence(path, ReqPro::Prohibited) : nullptr;
    }

    ExpressionPtr InParentheses(ExpressionPtr (SNGrammar::*production)()) {
        const auto start = position_;
        if (Take("(")) {
            if (auto inner = (this->*production)(); inner && Take(")")) return inner;
        }
        position_ = start;
        return nullptr;
    }

    ExpressionPtr Chain(ExpressionPtr (SNGrammar::*production)(), std::string_view sign, LogicOperators op) {
        auto result = (this->*production)();
        if (!result) return nullptr;
        while (const auto next = After(sign, production)) {
            result = std::make_shared<LogicExpression>(result, op, next);
        }
        return result;
    }

    static LeftOperandPtr Occurrence(const PathPtr& path, ReqPro reqPro) {
        return std::make_shared<UnaryExpression>(path, reqPro);
    }

    // Comparisons

    LeftOperandPtr ComparisonExpr(const PathPtr& path) {
        for (const auto& row : kComparators) {
            if (!row.countsOccurrences && !IsField(*path)) continue;
            if (auto comparison = Try([&] { return ComparisonExpr(path, row); })) return comparison;
        }
        return nullptr;
    }

    std::shared_ptr<CombinedExpression> ComparisonExpr(const PathPtr& path, const ComparatorRow& row) {
        if (!Take(row.written) || !Take(row.writtenSecond)) return nullptr;
        const auto operand = OperandOf(row.operand);
        auto next = (this->*operand)();
        if (!next) return nullptr;
        auto comparison = std::make_shared<CombinedExpression>(path, row.comparator);
        do {
            comparison->rightOperands.push_back(next);
            next = row.joiner.empty() ? nullptr : After(row.joiner, operand);
        } while (next);
        return comparison;
    }

    using OperandProduction = std::shared_ptr<RightOperand> (SNGrammar::*)();

    static OperandProduction OperandOf(OperandKind kind) {
        switch (kind) {
        case OperandKind::FieldFormat:
            return &SNGrammar::FieldFormatOperand;
        case OperandKind::Text:
            return &SNGrammar::TextOperand;
        default:
            return &SNGrammar::NumericOperand;
        }
    }

    std::shared_ptr<RightOperand> FieldFormatOperand() {
        const auto ffirn = After("FF", &SNGrammar::UnsignedNumber);
        const auto fudn = ffirn ? After("-", &SNGrammar::UnsignedNumber) : std::nullopt;
        return fudn ? std::make_shared<RightOperand>(*ffirn, *fudn) : nullptr;
    }

    std::shared_ptr<RightOperand> TextOperand() {
        if (const auto text = Try([this] { return TextValue(); }))
            return std::make_shared<RightOperand>(std::string(*text));
        const auto path = ElementPath();
        return path && IsField(*path) ? std::make_shared<RightOperand>(path) : nullptr;
    }

    std::shared_ptr<RightOperand> NumericOperand() {
        if (const auto text = Try([this] { return NumberText(); }))
            return std::make_shared<RightOperand>(std::string(*text));
        const auto path = NumericPath();
        return path ? std::make_shared<RightOperand>(path) : nullptr;
    }

    // Paths

    static bool IsField(const Path& path) { return path.set && path.set->field; }

    /// A segment, set, field group or field.
    PathPtr ElementPath() {
        auto path = SegmentsAndSet();
        if (path->set) ReadFieldOf(*path->set);
        return path->set || !path->segments.empty() ? path : nullptr;
    }

    /// A field, or something whose occurrences are counted: its last subscript says which ones.
    PathPtr NumericPath() {
        auto path = SegmentsAndSet();
        if (!path->set) return EndsWithCount(*path) ? path : nullptr;

        auto& set = *path->set;
        const auto behindSet = position_;
        ReadFieldOf(set);
        if (set.field) return path;
        position_ = behindSet;
        set.fieldGroupSubscript = After("FG", &SNGrammar::CountSubscript);
        if (set.fieldGroupSubscript) return path;
        set.subscript = CountSubscript();  // in place of one that stands before it: [3],5,Z means [3],Z
        return set.subscript ? path : nullptr;
    }

    bool EndsWithCount(Path& path) {
        if (const auto last = SegmentWith(&SNGrammar::CountSubscript)) {
            path.segments.push_back(last);
            return true;
        }
        if (path.segments.empty()) return false;
        const auto type = path.segments.back()->subscript->type;
        return type == Subscript::Every || type == Subscript::Corresponding;
    }

    PathPtr SegmentsAndSet() {
        auto path = std::make_shared<Path>();
        while (const auto segment = SegmentWith(&SNGrammar::SubscriptRef)) path->segments.push_back(segment);
        path->set = Try([this] { return SetRef(); });
        if (path->set) path->set->subscript = SubscriptRef();
        return path;
    }

    void ReadFieldOf(Set& set) {
        set.fieldGroupSubscript = After("FG", &SNGrammar::SubscriptRef);
        if (const auto number = After("F", &SNGrammar::UnsignedNumber)) {
            set.field = std::make_shared<Field>(Field{*number, false});
        } else if (const auto significant = After("FS", &SNGrammar::UnsignedNumber)) {
            set.field = std::make_shared<Field>(Field{*significant, true});
        }
    }

    std::shared_ptr<Set> SetRef() {
        if (!Take("[")) return nullptr;
        const auto number = Take("^") ? Set::kUnnumbered : UnsignedNumber();
        return number && Take("]") ? std::make_shared<Set>(*number) : nullptr;
    }

    std::shared_ptr<Segment> SegmentWith(SubscriptPtr (SNGrammar::*subscript)()) {
        return Try([&]() -> std::shared_ptr<Segment> {
            auto segment = SegmentRef();
            if (!segment) return nullptr;
            segment->subscript = (this->*subscript)();
            return segment->subscript ? segment : nullptr;
        });
    }

    std::shared_ptr<Segment> SegmentRef() {
        auto number = After("[", &SNGrammar::UnsignedNumber);
        if (!number) return nullptr;
        auto segment = std::make_shared<Segment>();
        if (const auto last = After("..", &SNGrammar::UnsignedNumber)) {
            segment->first = *number;
            segment->last = *last;
        } else {
            for (; number; number = After(",", &SNGrammar::UnsignedNumber))
                segment->numbers.push_back(*number);
        }
        return Take("S") && Take("]") ? segment : nullptr;
    }

    // Subscripts

    SubscriptPtr SubscriptRef() { return After(",", &SNGrammar::SubscriptText); }

    SubscriptPtr SubscriptText() {
        if (Take("P")) {
            const auto letter = After(",", &SNGrammar::QuantorLetter);
            return letter
                       ? std::make_shared<Subscript>(*letter, Subscript::Corresponding | Subscript::Previous)
                       : std::make_shared<Subscript>('P');
        }
        if (const auto letter = LetterExcept("T")) return std::make_shared<Subscript>(*letter);
        if (Take("0")) return std::make_shared<Subscript>('0', Subscript::NoOccurrence);
        const auto number = UnsignedNumber();
        return number ? std::make_shared<Subscript>(*number) : nullptr;
    }

    /// Behind something whose occurrences are counted.
    SubscriptPtr CountSubscript() { return After(",", &SNGrammar::CountSubscriptText); }

    SubscriptPtr CountSubscriptText() {
        if (Take("Z")) return std::make_shared<Subscript>('Z');
        if (const auto letter = QuantorLetter()) return std::make_shared<Subscript>(*letter);
        const auto letter = Take("T") ? After(",", &SNGrammar::QuantorLetter) : std::nullopt;
        return letter ? std::make_shared<Subscript>(*letter, Subscript::Corresponding | Subscript::This)
                      : nullptr;
    }

    /// A letter that a rule can choose freely: the same letter means the same occurrence.
    std::optional<char> QuantorLetter() { return LetterExcept("LNPTZ"); }

    // Texts and numbers

    std::optional<std::string_view> TextValue() {
        const auto start = NextToken();
        const bool endsWith = Take("*");
        if (!QuotedText()) return std::nullopt;
        if (!endsWith && Take("*")) Try([this] { return QuotedText(); });
        return text_.substr(start, position_ - start);
    }

    std::optional<std::string_view> QuotedText() {
        const auto start = NextToken();
        if (!Take("/") || !TakeAll(IsTextCharacter) || !Take("/")) return std::nullopt;
        return text_.substr(start, position_ - start);
    }

    std::optional<std::string_view> NumberText() {
        const auto start = NextToken();
        Take("-");
        if (!TakeAll(Ascii::IsDigit)) return std::nullopt;
        const auto behindWhole = position_;
        if (!Take(".") || !TakeAll(Ascii::IsDigit)) position_ = behindWhole;
        return text_.substr(start, position_ - start);
    }

    static bool IsTextCharacter(char c) { return c > ' ' && c <= '~' && c != '/' && c != ':' && c != '`'; }

    std::optional<std::uint32_t> UnsignedNumber() {
        const char* const end = text_.data() + text_.size();
        std::uint32_t number = 0;
        const auto [behind, error] = std::from_chars(text_.data() + NextToken(), end, number);
        if (error != std::errc{}) return std::nullopt;
        position_ = static_cast<std::size_t>(behind - text_.data());
        return number;
    }

    std::optional<char> LetterExcept(std::string_view others) {
        const auto next = NextToken();
        if (next == text_.size() || !Ascii::IsUpper(text_[next])) return std::nullopt;
        if (others.find(text_[next]) != std::string_view::npos) return std::nullopt;
        position_ = next + 1;
        return text_[next];
    }

    // Tokens. Blanks may stand before each of them; one that is not there leaves them alone.

    bool Take(std::string_view token) {
        const auto next = NextToken();
        if (!text_.substr(next).starts_with(token)) return false;
        position_ = next + token.size();
        return true;
    }

    /// Takes characters of a class, at least one.
    bool TakeAll(bool (*isOfClass)(char)) {
        const auto start = position_;
        for (auto next = NextToken(); next < text_.size() && isOfClass(text_[next]); next = NextToken()) {
            position_ = next + 1;
        }
        return position_ != start;
    }

    std::size_t NextToken() const {
        auto next = position_;
        while (next < text_.size() && Ascii::IsSpace(text_[next])) ++next;
        return next;
    }

    /// What the production answers. When that is nothing, the position is again where it was.
    template <class Production> std::invoke_result_t<Production> Try(Production production) {
        const auto start = position_;
        auto result = production();
        if (!result) position_ = start;
        return result;
    }

    /// A production behind a token.
    template <class Result> Result After(std::string_view token, Result (SNGrammar::*production)()) {
        return Try([&] { return Take(token) ? (this->*production)() : Result(); });
    }

    std::string_view text_;
    std::size_t position_ = 0;
};

}  // namespace

std::shared_ptr<Rule> RuleParser::Parse(std::string_view text) {
    if (std::count(text.begin(), text.end(), '(') > kMostParentheses) return nullptr;
    SNGrammar grammar(text);
    auto rule = grammar.RuleText();
    return rule && grammar.IsAtEnd() ? rule : nullptr;
}

}  // namespace Zireru4::SN
