/*
 * Cuts the text of conditions into tokens from left to right. Next skips blanks and lets the first
 * character choose the reader: digits, capitals, a quote, '#', or the keyword table for the rest.
 * The readers share the unread remainder and shorten it through Take, by at least one character
 * even on an error, so a loop that calls Next until it gets End does finish. Wrong input becomes
 * an Error token, and reading goes on behind it.
 */
#include "legacy/rules/acn/scanner.h"

#include <algorithm>

#include "runtime/ascii.h"
#include "runtime/text_numbers.h"

namespace Legacy {

using Kind = AcnToken::Kind;
using enum AcnOperator;

namespace {

bool IsBlank(char c) {
    return c == ' ' || c == '\t' || c == '\n' || c == '\r';
}

// The length of the leading run for which the test holds: 0 if the first character fails, the full
// size if no character does.
template <class Test> std::size_t CountWhile(std::string_view text, Test holds) {
    return static_cast<std::size_t>(std::find_if_not(text.begin(), text.end(), holds) - text.begin());
}

// An entry with a text alone is a plain Word. The order of the entries has no effect, because
// ReadKeyword compares the lengths of the matches: "<" may stand before "<=".
constexpr struct Keyword {
    std::string_view text;
    Kind kind = Kind::Word;
    AcnOperator operation = Literal;
} kKeywords[] = {
    {";"},
    {":"},
    {"("},
    {")"},
    {","},
    {"."},
    {"["},
    {"]"},
    {"=", Kind::Infix, Equal},
    {"/=", Kind::Infix, NotEqual},
    {"<", Kind::Infix, Less},
    {"<=", Kind::Infix, LessEqual},
    {">", Kind::Infix, Greater},
    {">=", Kind::Infix, GreaterEqual},
    {"++", Kind::Infix, Concat},
    {"+", Kind::Infix, Plus},
    {"-", Kind::Infix, Minus},
    {"*", Kind::Infix, Multiply},
    {"/", Kind::Infix, Divide},
    {"remainder", Kind::Infix, Remainder},
    {"and", Kind::Infix, And},
    {"or", Kind::Infix, Or},
    {"xor", Kind::Infix, Xor},
    {"is present", Kind::Test, Present},
    {"is absent", Kind::Test, Absent},
    {"is defined", Kind::Test, Defined},
    {"is nodata", Kind::Test, Nodata},
    {"is unknown", Kind::Test, Unknown},
    {"is integer", Kind::Test, IsInteger},
    {"is float", Kind::Test, IsFloat},
    {"is symbol", Kind::Test, IsSymbol},
    {"to integer", Kind::Conversion, ToInteger},
    {"to float", Kind::Conversion, ToFloat},
    {"to symbol", Kind::Conversion, ToSymbol},
    {"is"},
    {"not"},
    {"convert"},
    {"extract"},
    {"size of"},
    {"repetitions of"},
    {"field group"},
    {"when"},
    {"if"},
    {"then"},
    {"else"},
    {"select"},
    {"from"},
    {"case"},
    {"case nodata"},
    {"case absent"},
    {"as"},
    {"others"},
    {"end"},
    {"for all"},
    {"for some"},
    {"for none"},
    {"indexed by"},
    {"with"},
    {"with value of"},
    {"named"},
    {"true", Kind::Literal},
    {"false", Kind::Literal},
};

/// How much of the text the keyword takes; 0 when the text does not begin with it. Between its words any
/// blanks may stand, or none.
std::size_t Match(std::string_view keyword, std::string_view text) {
    // A blank in the keyword stands for a run of blanks in the text, so "is present" takes 12
    // characters of "is   present" and 9 of "ispresent".
    std::size_t length = 0;
    for (const char c : keyword) {
        if (c == ' ') {
            length += CountWhile(text.substr(length), IsBlank);
        } else if (text.substr(length).starts_with(c)) {
            ++length;
        } else {
            return 0;
        }
    }
    return length;
}

AcnToken LiteralToken(AcnValue::Data value) {
    return {.kind = Kind::Literal, .value = std::move(value)};
}

/// The place of a letter, which is the code of what it stands for; nothing for any other letter.
template <class Result> bool Decode(std::string_view letters, char letter, Result& result) {
    // An unknown letter leaves the result as it was.
    const std::size_t place = letters.find(letter);
    if (place == std::string_view::npos) return false;
    result = static_cast<Result>(place);
    return true;
}

}  // namespace

AcnToken AcnScanner::Next() {
    Take(CountWhile(rest_, IsBlank));
    // The remainder stays empty, so further calls give End again.
    if (rest_.empty()) return {.kind = Kind::End};
    const char first = rest_[0];
    if (Ascii::IsDigit(first)) return ReadNumber();
    if (Ascii::IsUpper(first) || first == '^') return ReadCapitals();
    if (first == '"') return ReadText();
    if (first == '#') return ReadReference();
    return ReadKeyword();
}

// A length beyond the end, npos included, takes what is left. The view points into the text given
// to the scanner, which must therefore outlive the tokens of labels and letters.
std::string_view AcnScanner::Take(std::size_t length) {
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(taken.size());
    return taken;
}

/// "12", "1.5", and with thousands or millions "12 K", "1.5M"
AcnToken AcnScanner::ReadNumber() {
    std::size_t length = CountWhile(rest_, Ascii::IsDigit);
    const bool hasFraction = rest_.substr(length).starts_with('.');
    // A full stop makes the number a float even without digits behind it: "12.5" takes four
    // characters, "1." takes two.
    if (hasFraction) length += 1 + CountWhile(rest_.substr(length + 1), Ascii::IsDigit);
    const std::string_view digits = Take(length);

    int multiplier = 1;
    // The blanks are only counted here. They are taken together with a unit, and otherwise left
    // for the next call.
    const std::size_t blanks = CountWhile(rest_, IsBlank);
    const std::string_view unit = rest_.substr(blanks, 1);
    if (unit == "K") multiplier = 1000;
    if (unit == "M") multiplier = 1'000'000;
    if (multiplier > 1) Take(blanks + 1);

    // The full stop decides the type, not the value: "1.5M" is the float 1500000. Without one,
    // "3000 M" wraps to the integer -1294967296; the unsigned product keeps that overflow defined.
    if (hasFraction) return LiteralToken(ToDouble(digits) * multiplier);
    // Integers have 32 bits and wrap.
    return LiteralToken(static_cast<std::int32_t>(static_cast<std::uint32_t>(ToInt32(digits)) *
                                                  static_cast<std::uint32_t>(multiplier)));
}

/// A text that is never closed is an error, and takes all that follows.
AcnToken AcnScanner::ReadText() {
    // The search begins behind the opening quote. There is no escape sign: the next quote ends the
    // text, and two quotes in a row give an empty one.
    const std::size_t end = rest_.find('"', 1);
    const std::string_view text = Take(end == std::string_view::npos ? end : end + 1);
    if (end == std::string_view::npos) return {};
    return LiteralToken(std::string(text.substr(1, text.size() - 2)));
}

/// '#', the type of the value, the kind of the item, and its number.
AcnToken AcnScanner::ReadReference() {
    const std::size_t letters = CountWhile(rest_.substr(1, 2), Ascii::IsUpper);
    const std::size_t digits = CountWhile(rest_.substr(1 + letters), Ascii::IsDigit);
    // Without two capitals and a digit only the '#' is taken, and what follows it is read as
    // tokens of its own.
    if (letters < 2 || digits == 0) {
        Take(1);
        return {};
    }
    const std::string_view text = Take(1 + letters + digits);
    // In "#US4" two letters and one digit make four characters to take; U is place 0, which is
    // Invalid, S is place 1, and the number is 4.
    AcnToken token{.kind = Kind::Reference, .number = ToInt32(text.substr(1 + letters))};
    // Letters in the order of AcnValueType and AcnRefKind.
    const bool isRight = Decode("UIFSB", text[1], token.type) && Decode("IS?FAU", text[2], token.item);
    // The '?' keeps the place of an item kind without a letter; it cannot match, since both
    // letters are capitals. Wrong letters, as in "#XS4", make one error of the whole reference,
    // which is already taken.
    return isRight ? token : AcnToken();
}

AcnToken AcnScanner::ReadCapitals() {
    const auto isOfLabel = [](char c) { return Ascii::IsUpper(c) || Ascii::IsDigit(c) || c == '_'; };
    // The count is 0 for "^", which is no character of a label, so the minimum of 1 takes it.
    const std::string_view text = Take(std::max<std::size_t>(CountWhile(rest_, isOfLabel), 1));
    // Compared only after the whole run is taken, so "TRUE_1" remains a label.
    if (text == "TRUE" || text == "FALSE") return LiteralToken(text == "TRUE");
    if (text.size() == 1 && text != "^") return {.kind = Kind::Letter, .text = text};
    constexpr std::size_t kLongestLabel = 30;
    // A label that is too long is still taken whole, so that its tail does not turn up as another
    // token.
    return {.kind = text.size() > kLongestLabel ? Kind::Error : Kind::Label, .text = text};
}

AcnToken AcnScanner::ReadKeyword() {
    constexpr std::string_view kMatches = "matches";
    // Patterns are read before the table is searched, since they may hold signs such as "(" and
    // "." that are tokens elsewhere.
    if (rest_.starts_with(kMatches)) {
        const auto isOfPattern = [](char c) {
            return Ascii::IsLetter(c) || Ascii::IsDigit(c) ||
                   std::string_view("'(),-.:[]").find(c) != std::string_view::npos;
        };
        const std::size_t blanks = CountWhile(rest_.substr(kMatches.size()), IsBlank);
        const std::size_t length = CountWhile(rest_.substr(kMatches.size() + blanks), isOfPattern);
        // Without a blank and a pattern the word goes on to the table, which has no entry for it;
        // then its "m" alone is taken, as an error.
        if (blanks > 0 && length > 0) {
            // For "matches (A-Z)" this takes 7 + 1 + 5 characters, and "(A-Z)" remains as the
            // pattern.
            std::string_view pattern = Take(kMatches.size() + blanks + length).substr(kMatches.size());
            pattern.remove_prefix(CountWhile(pattern, [](char c) { return c == ' '; }));
            return {.kind = Kind::Infix, .operation = Matches, .value = std::string(pattern)};
        }
    }

    const Keyword* longest = nullptr;
    std::size_t length = 0;
    for (const Keyword& keyword : kKeywords) {
        const std::size_t matched = Match(keyword.text, rest_);
        // Must be strictly longer, so that an entry that does not match, with 0, is not chosen.
        if (matched <= length) continue;
        length = matched;
        longest = &keyword;
    }
    Take(std::max<std::size_t>(length, 1));
    if (!longest) return {};
    if (longest->kind == Kind::Literal) return LiteralToken(longest->text == "true");
    return {.kind = longest->kind, .text = longest->text, .operation = longest->operation};
}

}  // namespace Legacy
