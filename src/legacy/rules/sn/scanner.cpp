#include "legacy/rules/sn/scanner.h"

#include <algorithm>

#include "legacy/rules/sn/comparators.h"
#include "runtime/ascii.h"
#include "runtime/text_numbers.h"

namespace Legacy {

namespace {

/// Words of more than one character.
constexpr std::string_view kWords[] = {"MP", "QP", "FF", "FG", "!@"};

/// The text from its first word on.
std::string_view SkipBlanks(std::string_view text) {
    for (;;) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
        if (!text.starts_with('%')) return text;
        text.remove_prefix(std::min(text.find('\n'), text.size()));
    }
}

std::size_t CountDigits(std::string_view text) {
    return static_cast<std::size_t>(std::ranges::find_if_not(text, Ascii::IsDigit) - text.begin());
}

/// A text in quotes that is not empty and has no control character but line ends; 0 when there is none.
std::size_t LengthOfLiteral(std::string_view text) {
    if (!text.starts_with('"')) return 0;
    const auto end = std::find_if(text.begin() + 1, text.end(), [](char c) {
        return c == '"' || (c > 0 && c < ' ' && c != '\n') || c == 127;
    });
    const auto length = static_cast<std::size_t>(end - text.begin());
    return end != text.end() && *end == '"' && length > 1 ? length + 1 : 0;
}

/// Literals with single stars between them, before and behind them. `stars` counts these.
std::size_t LengthOfLiterals(std::string_view text, int& stars) {
    std::size_t length = text.starts_with('*');
    stars = static_cast<int>(length);
    for (;;) {
        const std::size_t literal = LengthOfLiteral(text.substr(length));
        if (!literal) return length > 1 ? length : 0;
        length += literal;
        if (!text.substr(length).starts_with('*')) return length;
        ++length;
        ++stars;
    }
}

/// The length of a subscript with its comma; 0 when there is none.
std::size_t ReadSubscript(std::string_view text, SnSubscript& subscript) {
    if (text.size() < 2 || text[0] != ',') return 0;
    if (const std::size_t digits = text[1] == '0' ? 0 : CountDigits(text.substr(1))) {
        subscript = {SnSubscriptKind::Number, ToInt32(text.substr(1, digits))};
        return 1 + digits;
    }
    const std::size_t letter = text[1] == ' ' ? text.npos : kSnSubscriptLetters.find(text[1]);
    if (letter == text.npos) return 0;
    subscript = {static_cast<SnSubscriptKind>(letter)};
    return 2;
}

/// Of several signs the longest one.
SnComparison ComparisonAt(std::string_view text) {
    SnComparison longest = SnComparison::None;  // written with no sign
    for (std::size_t code = 0; code < static_cast<std::size_t>(SnComparison::None); ++code) {
        const std::string_view written = kSnComparators[code].written;
        if (written.size() > ComparatorOf(longest).written.size() && text.starts_with(written))
            longest = static_cast<SnComparison>(code);
    }
    return longest;
}

/// Where the line with which a text begins ends, or the comment in it begins. A literal may go on over line
/// ends.
std::size_t LengthOfLine(std::string_view text) {
    std::size_t end = 0;
    while ((end = text.find_first_of("\n%\"", end)) != text.npos && text[end] == '"')
        end += std::max(LengthOfLiteral(text.substr(end)), std::size_t{1});
    return std::min(end, text.size());
}

bool BeginsWithNumber(std::string_view text) {
    return !text.empty() && Ascii::IsDigit(text.front());
}

/// Each rule begins with the number of a set or segment: "(5".
bool BeginsRule(std::string_view text) {
    return text.starts_with('(') && BeginsWithNumber(SkipBlanks(text.substr(1)));
}

/// Whether a line ends with a sign that wants more. No rule ends so.
bool IsOpen(std::string_view line) {
    line = Ascii::TrimRight(line);
    return !line.empty() && std::string_view("([&/=!<>+-").find(line.back()) != line.npos;
}

/// Whether an operand other than a number stands here.
bool BeginsOperand(std::string_view text) {
    if (text.starts_with('[') || text.starts_with('"') || text.starts_with("*\"")) return true;
    SnScanner words(text);
    const SnToken word = words.Next();
    // A word of prose, such as "FOR", is none.
    return word.text == "FG" || (word.text.starts_with('F') && words.Next().kind == SnTokenKind::Integer);
}

/// "R" is the room that is left on a line. It says something only as a value of a list.
bool BeginsRoom(std::string_view text) {
    const std::size_t next = text.find_first_not_of(" \t", 1);
    return text.starts_with('R') && (next == text.npos || !Ascii::IsLetter(text[next]));
}

/// Whether a line goes on with the rule above it: with what joins or closes conditions, with a condition, or
/// with "/" and a further value. "//" begins a remark.
bool GoesOn(std::string_view line) {
    if (line.starts_with('&') || line.starts_with(')')) return true;
    if (line.starts_with('/')) {
        line = SkipBlanks(line.substr(1));
        if (BeginsWithNumber(line) || BeginsRoom(line)) return true;
    } else if (!line.starts_with('(')) {
        return false;
    }
    // This looks behind lines of nothing but parentheses. They are open, so nobody asks about them again.
    while (line.starts_with('(')) line = SkipBlanks(line.substr(1));
    return BeginsOperand(line);
}

}  // namespace

std::string_view TakeSnRule(std::string_view& text) {
    const std::string_view rule = text = SkipBlanks(text);
    const bool isRule = BeginsRule(rule);  // in a remark, quotation marks mean nothing
    std::string_view line;
    do {
        line = text.substr(0, isRule ? LengthOfLine(text) : text.find_first_of("\n%"));
        text = SkipBlanks(text.substr(line.size()));
    } while (!BeginsRule(text) && (IsOpen(line) || GoesOn(text)));
    return rule.substr(0, rule.size() - text.size());
}

SnToken SnScanner::Next() {
    rest_ = SkipBlanks(rest_);
    if (rest_.empty()) return {};

    const char first = rest_[0];
    if (Ascii::IsDigit(first)) {
        SnToken token = Take(SnTokenKind::Integer, CountDigits(rest_));
        token.value = ToInt32(token.text);
        return token;
    }
    if (first == '"' || first == '*') {
        int stars = 0;
        if (const std::size_t length = LengthOfLiterals(rest_, stars))
            return Take(stars ? SnTokenKind::Wildcards : SnTokenKind::Literal, length);
    }
    SnSubscript subscript;
    if (const std::size_t length = ReadSubscript(rest_, subscript)) {
        SnToken token = Take(SnTokenKind::Subscript, length);
        token.subscript = subscript;
        return token;
    }
    if (const SnComparison comparison = ComparisonAt(rest_); comparison != SnComparison::None) {
        SnToken token = Take(SnTokenKind::Comparison, ComparatorOf(comparison).written.size());
        token.comparison = comparison;
        return token;
    }
    const auto word =
        std::ranges::find_if(kWords, [&](std::string_view each) { return rest_.starts_with(each); });
    return Take(SnTokenKind::Word, word == std::end(kWords) ? 1 : word->size());
}

SnToken SnScanner::Take(SnTokenKind kind, std::size_t length) {
    const SnToken token{kind, rest_.substr(0, length)};
    rest_.remove_prefix(length);
    return token;
}

}  // namespace Legacy
