#include "zireru4/sn/syntax/parser.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>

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

    std::optional<Rule> RuleText() {
        auto path = ElementPath();
        if (!path) return std::nullopt;
        if (Take("RP")) {
            auto condition = ConditionExpr();
            if (!condition) return std::nullopt;
            return Rule{Occurrence(std::move(*path), ReqPro::RequiredIf), std::move(condition)};
        }
        auto statement = StatementExpr(std::move(*path));
        if (!statement) return std::nullopt;
        return Rule{std::move(*statement), ConditionExpr()};
    }

    bool IsAtEnd() const { return NextToken() == text_.size(); }

private:
    using Kind = Expression::Kind;
    using MaybeExpression = std::optional<Expression>;
    template <class Result> using Production = std::optional<Result> (SNGrammar::*)();

    MaybeExpression StatementExpr(Path path) {
        if (auto comparison = ComparisonExpr(path)) return comparison;
        if (Take("P")) return Occurrence(std::move(path), ReqPro::Prohibited);
        if (Take("R")) return Occurrence(std::move(path), ReqPro::Required);
        if (!IsField(path) || !Take("A")) return std::nullopt;
        const auto value = QuotedText();
        if (!value) return std::nullopt;
        return Expression{.kind = Kind::Assignment, .path = std::move(path), .value = std::string(*value)};
    }

    // Conditions. The operands of "&" and "|" have parentheses of their own, and the whole has one pair more.

    MaybeExpression ConditionExpr() {
        auto logic = InParentheses(&SNGrammar::OrExpr);
        return logic ? std::move(logic) : InParentheses(&SNGrammar::SimpleCondition);
    }

    MaybeExpression OrExpr() { return Chain(&SNGrammar::AndExpr, "|", Kind::Or); }
    MaybeExpression AndExpr() { return Chain(&SNGrammar::PrimaryExpr, "&", Kind::And); }

    MaybeExpression PrimaryExpr() {
        auto nested = InParentheses(&SNGrammar::OrExpr);
        return nested ? Join(Kind::Parentheses, std::move(*nested))
                      : InParentheses(&SNGrammar::SimpleCondition);
    }

    MaybeExpression SimpleCondition() {
        auto path = ElementPath();
        if (!path) return std::nullopt;
        if (auto comparison = ComparisonExpr(*path)) return comparison;
        if (Take("@")) return Occurrence(std::move(*path), ReqPro::Required);
        if (Take("!@")) return Occurrence(std::move(*path), ReqPro::Prohibited);
        return std::nullopt;
    }

    MaybeExpression InParentheses(Production<Expression> production) {
        return Try([&]() -> MaybeExpression {
            auto inner = After("(", production);
            return inner && Take(")") ? std::move(inner) : std::nullopt;
        });
    }

    MaybeExpression Chain(Production<Expression> production, std::string_view sign, Kind kind) {
        auto result = (this->*production)();
        if (!result) return result;
        while (auto next = After(sign, production)) result = Join(kind, std::move(*result), std::move(*next));
        return result;
    }

    template <class... Parts> static Expression Join(Kind kind, Parts... parts) {
        Expression joined{.kind = kind};
        joined.parts.reserve(sizeof...(parts));
        (joined.parts.push_back(std::move(parts)), ...);
        return joined;
    }

    static Expression Occurrence(Path path, ReqPro reqPro) {
        return {.kind = Kind::Occurrence, .path = std::move(path), .reqPro = reqPro};
    }

    // Comparisons

    MaybeExpression ComparisonExpr(const Path& path) {
        for (const auto& row : kComparators) {
            if (!row.countsOccurrences && !IsField(path)) continue;
            auto comparison = Try([&] { return ComparisonWith(row); });
            if (!comparison) continue;
            comparison->path = path;
            return comparison;
        }
        return std::nullopt;
    }

    MaybeExpression ComparisonWith(const ComparatorRow& row) {
        if (!Take(row.written) || !Take(row.writtenSecond)) return std::nullopt;
        const auto operand = OperandOf(row.operand);
        auto next = (this->*operand)();
        if (!next) return std::nullopt;
        Expression comparison{.kind = Kind::Comparison, .comparator = row.comparator};
        do {
            comparison.rightOperands.push_back(std::move(*next));
            next = row.joiner.empty() ? std::nullopt : After(row.joiner, operand);
        } while (next);
        return comparison;
    }

    static Production<RightOperand> OperandOf(OperandKind kind) {
        switch (kind) {
        case OperandKind::FieldFormat:
            return &SNGrammar::FieldFormatOperand;
        case OperandKind::Text:
            return &SNGrammar::TextOperand;
        default:
            return &SNGrammar::NumericOperand;
        }
    }

    std::optional<RightOperand> FieldFormatOperand() {
        const auto ffirn = After("FF", &SNGrammar::UnsignedNumber);
        const auto fudn = ffirn ? After("-", &SNGrammar::UnsignedNumber) : std::nullopt;
        if (!fudn) return std::nullopt;
        return RightOperand{.ffirn = *ffirn, .fudn = *fudn};
    }

    std::optional<RightOperand> TextOperand() {
        if (const auto text = Try([this] { return TextValue(); }))
            return RightOperand{.value = std::string(*text)};
        auto path = ElementPath();
        if (!path || !IsField(*path)) return std::nullopt;
        return RightOperand{.path = std::move(path)};
    }

    std::optional<RightOperand> NumericOperand() {
        if (const auto text = Try([this] { return NumberText(); }))
            return RightOperand{.value = std::string(*text)};
        auto path = NumericPath();
        if (!path) return std::nullopt;
        return RightOperand{.path = std::move(path)};
    }

    // Paths

    static bool IsField(const Path& path) { return path.set && path.set->field; }

    /// A segment, set, field group or field.
    std::optional<Path> ElementPath() {
        Path path = SegmentsAndSet();
        if (path.set) ReadFieldOf(*path.set);
        if (!path.set && path.segments.empty()) return std::nullopt;
        return path;
    }

    /// A field, or something whose occurrences are counted: its last subscript says which ones.
    std::optional<Path> NumericPath() {
        Path path = SegmentsAndSet();
        return (path.set ? IsNumeric(*path.set) : EndsWithCount(path)) ? std::optional(path) : std::nullopt;
    }

    bool IsNumeric(Set& set) {
        const auto behindSet = position_;
        ReadFieldOf(set);
        if (set.field) return true;
        position_ = behindSet;
        set.fieldGroupSubscript = After("FG", &SNGrammar::CountSubscript);
        if (set.fieldGroupSubscript) return true;
        set.subscript = CountSubscript();  // in place of one that stands before it: [3],5,Z means [3],Z
        return set.subscript.has_value();
    }

    bool EndsWithCount(Path& path) {
        if (auto last = SegmentWith(&SNGrammar::CountSubscript)) {
            path.segments.push_back(std::move(*last));
            return true;
        }
        if (path.segments.empty()) return false;
        const auto type = path.segments.back().subscript.type;
        return type == Subscript::Every || type == Subscript::Corresponding;
    }

    Path SegmentsAndSet() {
        Path path;
        while (auto segment = SegmentWith(&SNGrammar::SubscriptRef))
            path.segments.push_back(std::move(*segment));
        path.set = Try([this] { return SetRef(); });
        if (path.set) path.set->subscript = SubscriptRef();
        return path;
    }

    void ReadFieldOf(Set& set) {
        set.fieldGroupSubscript = After("FG", &SNGrammar::SubscriptRef);
        if (const auto number = After("F", &SNGrammar::UnsignedNumber)) {
            set.field = Field{*number, false};
        } else if (const auto significant = After("FS", &SNGrammar::UnsignedNumber)) {
            set.field = Field{*significant, true};
        }
    }

    std::optional<Set> SetRef() {
        if (!Take("[")) return std::nullopt;
        const auto number = Take("^") ? Set::kUnnumbered : UnsignedNumber();
        if (!number || !Take("]")) return std::nullopt;
        return Set{.number = *number};
    }

    std::optional<Segment> SegmentWith(Production<Subscript> production) {
        return Try([&]() -> std::optional<Segment> {
            auto segment = SegmentRef();
            const auto subscript = segment ? (this->*production)() : std::nullopt;
            if (!subscript) return std::nullopt;
            segment->subscript = *subscript;
            return segment;
        });
    }

    std::optional<Segment> SegmentRef() {
        auto number = After("[", &SNGrammar::UnsignedNumber);
        if (!number) return std::nullopt;
        Segment segment;
        if (const auto last = After("..", &SNGrammar::UnsignedNumber)) {
            segment.first = *number;
            segment.last = *last;
        } else {
            for (; number; number = After(",", &SNGrammar::UnsignedNumber))
                segment.numbers.push_back(*number);
        }
        return Take("S") && Take("]") ? std::optional(segment) : std::nullopt;
    }

    // Subscripts

    std::optional<Subscript> SubscriptRef() { return After(",", &SNGrammar::SubscriptText); }

    std::optional<Subscript> SubscriptText() {
        if (Take("P")) {
            const auto letter = After(",", &SNGrammar::QuantorLetter);
            return letter ? Subscript(*letter, Subscript::Corresponding | Subscript::Previous)
                          : Subscript('P');
        }
        if (const auto letter = LetterExcept("T")) return Subscript(*letter);
        if (Take("0")) return Subscript('0', Subscript::NoOccurrence);
        const auto number = UnsignedNumber();
        return number ? std::optional(Subscript(*number)) : std::nullopt;
    }

    /// Behind something whose occurrences are counted.
    std::optional<Subscript> CountSubscript() { return After(",", &SNGrammar::CountSubscriptText); }

    std::optional<Subscript> CountSubscriptText() {
        if (Take("Z")) return Subscript('Z');
        if (const auto letter = QuantorLetter()) return Subscript(*letter);
        const auto letter = Take("T") ? After(",", &SNGrammar::QuantorLetter) : std::nullopt;
        if (!letter) return std::nullopt;
        return Subscript(*letter, Subscript::Corresponding | Subscript::This);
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

    /// Letters beyond ASCII have only bytes beyond it.
    static bool IsTextCharacter(char c) {
        const auto byte = static_cast<unsigned char>(c);
        return byte > ' ' && byte != 0x7F && c != '/' && c != ':' && c != '`';
    }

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
    template <class Read> std::invoke_result_t<Read> Try(Read read) {
        const auto start = position_;
        auto result = read();
        if (!result) position_ = start;
        return result;
    }

    /// A production behind a token.
    template <class Result>
    std::optional<Result> After(std::string_view token, Production<Result> production) {
        return Try([&] { return Take(token) ? (this->*production)() : std::nullopt; });
    }

    std::string_view text_;
    std::size_t position_ = 0;
};

}  // namespace

std::optional<Rule> ParseRule(std::string_view text) {
    if (std::count(text.begin(), text.end(), '(') > kMostParentheses) return std::nullopt;
    SNGrammar grammar(text);
    auto rule = grammar.RuleText();
    return grammar.IsAtEnd() ? std::move(rule) : std::nullopt;
}

}  // namespace Zireru4::SN
