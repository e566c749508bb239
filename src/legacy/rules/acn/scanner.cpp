#include "legacy/rules/acn/scanner.h"

#include <algorithm>
#include <array>

#include "legacy/rules/acn/expressions.h"
#include "runtime/ascii.h"
#include "runtime/text_numbers.h"

namespace Legacy {

using Kind = AcnToken::Kind;

namespace {

/// Carriage returns are no blanks.
bool IsBlank(char c) {
    return c == ' ' || c == '\t' || c == '\n';
}

template <class Test> std::size_t CountWhile(std::string_view text, Test holds) {
    return static_cast<std::size_t>(std::find_if_not(text.begin(), text.end(), holds) - text.begin());
}

/// Between two words any blanks may stand, or none.
struct Keyword {
    std::string_view first, second = {};
    Kind kind = {};
    int code = 0;
};

template <class Operator> constexpr int Code(Operator code) {
    return static_cast<int>(code);
}

constexpr auto kKeywords = std::to_array<Keyword>({
    {";", "", Kind::Separator},
    {":", "", Kind::Colon},
    {"(", "", Kind::Open},
    {")", "", Kind::Close},
    {",", "", Kind::Comma},
    {".", "", Kind::Dot},
    {"[", "", Kind::OpenSubscript},
    {"]", "", Kind::CloseSubscript},
    {"=", "", Kind::Comparison, Code(ACNComparison::Operator::Equal)},
    {"/=", "", Kind::Comparison, Code(ACNComparison::Operator::NotEqual)},
    {"<", "", Kind::Comparison, Code(ACNComparison::Operator::Less)},
    {"<=", "", Kind::Comparison, Code(ACNComparison::Operator::LessEqual)},
    {">", "", Kind::Comparison, Code(ACNComparison::Operator::Greater)},
    {">=", "", Kind::Comparison, Code(ACNComparison::Operator::GreaterEqual)},
    {"++", "", Kind::Concatenation},
    {"+", "", Kind::Sum, Code(ACNArithmetic::Operator::Plus)},
    {"-", "", Kind::Sum, Code(ACNArithmetic::Operator::Minus)},
    {"*", "", Kind::Product, Code(ACNArithmetic::Operator::Multiply)},
    {"/", "", Kind::Product, Code(ACNArithmetic::Operator::Divide)},
    {"remainder", "", Kind::Product, Code(ACNArithmetic::Operator::Remainder)},
    {"and", "", Kind::Logical, Code(ACNLogicalExpr::Operator::And)},
    {"or", "", Kind::Logical, Code(ACNLogicalExpr::Operator::Or)},
    {"xor", "", Kind::Logical, Code(ACNLogicalExpr::Operator::Xor)},
    {"not", "", Kind::Not},
    {"is", "present", Kind::PresenceTest, Code(ACNOccurrence::Operator::Present)},
    {"is", "absent", Kind::PresenceTest, Code(ACNOccurrence::Operator::Absent)},
    {"is", "defined", Kind::ValueTest, Code(ACNOccurrence::Operator::Defined)},
    {"is", "nodata", Kind::ValueTest, Code(ACNOccurrence::Operator::Nodata)},
    {"is", "unknown", Kind::ValueTest, Code(ACNOccurrence::Operator::Unknown)},
    {"is", "integer", Kind::TypeTest, Code(ACNValueType::Integer)},
    {"is", "float", Kind::TypeTest, Code(ACNValueType::Float)},
    {"is", "symbol", Kind::TypeTest, Code(ACNValueType::Symbol)},
    {"is", "", Kind::Is},
    {"to", "integer", Kind::Conversion, Code(ACNValueType::Integer)},
    {"to", "float", Kind::Conversion, Code(ACNValueType::Float)},
    {"to", "symbol", Kind::Conversion, Code(ACNValueType::Symbol)},
    {"convert", "", Kind::Convert},
    {"extract", "", Kind::Extract},
    {"size", "of", Kind::SizeOf},
    {"repetitions", "of", Kind::Repetitions},
    {"field", "group", Kind::FieldGroup},
    {"when", "", Kind::When},
    {"if", "", Kind::If},
    {"then", "", Kind::Then},
    {"else", "", Kind::Else},
    {"select", "", Kind::Select},
    {"from", "", Kind::From},
    {"case", "", Kind::Case},
    {"case", "nodata", Kind::CaseNodata},
    {"case", "absent", Kind::CaseAbsent},
    {"as", "", Kind::As},
    {"others", "", Kind::Others},
    {"end", "", Kind::EndOfSelect},
    {"for", "all", Kind::For, Code(ACNQuantification::Quantifier::All)},
    {"for", "some", Kind::For, Code(ACNQuantification::Quantifier::Some)},
    {"for", "none", Kind::For, Code(ACNQuantification::Quantifier::None)},
    {"indexed", "by", Kind::IndexedBy},
    {"with", "", Kind::With},
    {"value", "of", Kind::ValueOf},
    {"named", "", Kind::Named},
    {"true", "", Kind::Literal, true},
    {"false", "", Kind::Literal, false},
});

/// How much of the text the keyword takes; 0 when the text does not begin with it.
std::size_t Match(const Keyword& keyword, std::string_view text) {
    if (!text.starts_with(keyword.first)) return 0;
    std::size_t length = keyword.first.size();
    if (keyword.second.empty()) return length;
    length += CountWhile(text.substr(length), IsBlank);
    return text.substr(length).starts_with(keyword.second) ? length + keyword.second.size() : 0;
}

AcnToken Literal(ACNValue::Data value) {
    return {.kind = Kind::Literal, .value = std::move(value)};
}

/// The place of a letter, which is the code of what it stands for; nothing for any other letter.
template <class Result> bool Decode(std::string_view letters, char letter, Result& result) {
    const std::size_t place = letters.find(letter);
    if (place == std::string_view::npos) return false;
    result = static_cast<Result>(place);
    return true;
}

}  // namespace

AcnToken AcnScanner::Next() {
    Take(CountWhile(rest_, IsBlank));
    if (rest_.empty()) return {.kind = Kind::End};
    const char first = rest_[0];
    if (Ascii::IsDigit(first)) return ReadNumber();
    if (Ascii::IsUpper(first) || first == '^') return ReadCapitals();
    if (first == '"') return ReadText();
    if (first == '#') return ReadReference();
    return ReadKeyword();
}

std::string_view AcnScanner::Take(std::size_t length) {
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(taken.size());
    return taken;
}

/// "12", "1.5", and with thousands or millions "12 K", "1.5M"
AcnToken AcnScanner::ReadNumber() {
    std::size_t length = CountWhile(rest_, Ascii::IsDigit);
    const bool hasFraction = rest_.substr(length).starts_with('.');
    if (hasFraction) length += 1 + CountWhile(rest_.substr(length + 1), Ascii::IsDigit);
    const std::string_view digits = Take(length);

    int multiplier = 1;
    const std::size_t blanks = CountWhile(rest_, IsBlank);
    const std::string_view unit = rest_.substr(blanks, 1);
    if (unit == "K") multiplier = 1000;
    if (unit == "M") multiplier = 1'000'000;
    if (multiplier > 1) Take(blanks + 1);

    if (hasFraction) return Literal(ToDouble(digits) * multiplier);
    // Integers have 32 bits and wrap.
    return Literal(static_cast<std::int32_t>(static_cast<std::uint32_t>(ToInt32(digits)) *
                                             static_cast<std::uint32_t>(multiplier)));
}

/// A text that is never closed takes all that follows.
AcnToken AcnScanner::ReadText() {
    const std::size_t end = rest_.find('"', 1);
    const std::string_view text = Take(end == std::string_view::npos ? end : end + 1);
    if (end == std::string_view::npos) return {.kind = Kind::End};
    return Literal(std::string(text.substr(1, text.size() - 2)));
}

/// '#', the type of the value, the kind of the item, and its number.
AcnToken AcnScanner::ReadReference() {
    const std::size_t letters = CountWhile(rest_.substr(1, 2), Ascii::IsUpper);
    const std::size_t digits = CountWhile(rest_.substr(1 + letters), Ascii::IsDigit);
    if (letters < 2 || digits == 0) {
        Take(1);
        return {};
    }
    const std::string_view text = Take(1 + letters + digits);
    AcnToken token{.kind = Kind::Reference, .code = ToInt32(text.substr(1 + letters))};
    // Letters in the order of ACNValueType and ACNRefKind.
    const bool isRight = Decode("UIFSB", text[1], token.type) && Decode("IS?FAU", text[2], token.item);
    return isRight ? token : AcnToken();
}

AcnToken AcnScanner::ReadCapitals() {
    const auto isOfLabel = [](char c) { return Ascii::IsUpper(c) || Ascii::IsDigit(c) || c == '_'; };
    const std::string_view text = Take(std::max<std::size_t>(CountWhile(rest_, isOfLabel), 1));
    if (text == "TRUE" || text == "FALSE") return Literal(text == "TRUE");
    if (text.size() == 1 && text != "^") return {.kind = Kind::Abbreviation, .text = text};
    constexpr std::size_t kLongestLabel = 30;
    return {.kind = text.size() > kLongestLabel ? Kind::Error : Kind::Label, .text = text};
}

AcnToken AcnScanner::ReadKeyword() {
    constexpr std::string_view kMatches = "matches";
    if (rest_.starts_with(kMatches)) {
        const auto isOfPattern = [](char c) {
            return Ascii::IsLetter(c) || Ascii::IsDigit(c) || std::string_view("'(),-.:[]").find(c) < 9;
        };
        const std::size_t blanks = CountWhile(rest_.substr(kMatches.size()), IsBlank);
        const std::size_t length = CountWhile(rest_.substr(kMatches.size() + blanks), isOfPattern);
        if (blanks > 0 && length > 0) {
            std::string_view pattern = Take(kMatches.size() + blanks + length).substr(kMatches.size());
            pattern.remove_prefix(CountWhile(pattern, [](char c) { return c == ' '; }));
            return {.kind = Kind::Matches, .text = pattern};
        }
    }

    const Keyword* longest = nullptr;
    std::size_t length = 0;
    for (const Keyword& keyword : kKeywords) {
        const std::size_t matched = Match(keyword, rest_);
        if (matched <= length) continue;
        length = matched;
        longest = &keyword;
    }
    Take(std::max<std::size_t>(length, 1));
    if (!longest) return {};
    if (longest->kind == Kind::Literal) return Literal(longest->code != 0);
    return {.kind = longest->kind, .code = longest->code};
}

}  // namespace Legacy
