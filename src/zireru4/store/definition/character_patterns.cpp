#include "zireru4/store/definition/character_patterns.h"

#include <algorithm>

#include "runtime/characters.h"
#include "zireru4/store/definition/regular_expression.h"

namespace Zireru4 {

namespace {

void AppendAlternative(std::string& alternatives, std::string_view next) {
    if (next.empty()) return;
    if (!alternatives.empty()) alternatives += '|';
    alternatives += next;
}

/// Up to the next bracket or brace that is not escaped.
std::string_view PlainBeginning(std::string_view pattern) {
    std::size_t length = 0;
    while (length < pattern.size() &&
           std::string_view("[]{}").find(pattern[length]) == std::string_view::npos) {
        length += pattern[length] == '\\' ? 2 : 1;
    }
    return pattern.substr(0, length);
}

/// The characters of a piece of pattern without brackets and braces, as one bracket expression.
std::string BracketsOf(std::string_view plainText) {
    std::string characters;
    for (std::size_t i = 0; i < plainText.size(); ++i) {
        const char c = plainText[i];
        if (c == '\\') {
            characters += plainText.substr(i++, 2);
        } else if (c == '-' || c == '^') {
            characters += {'\\', c};
        } else if (std::string_view("|*()+?").find(c) == std::string_view::npos) {
            characters += c;
        }
    }
    return characters.empty() ? characters : '[' + characters + ']';
}

bool ListsLineFeed(std::string_view brackets, bool countsWhiteSpace) {
    if (brackets.starts_with("[^")) return false;
    countsWhiteSpace = countsWhiteSpace && brackets.find("\\S") == brackets.npos;
    for (std::size_t i = 1; i + 1 < brackets.size(); ++i) {
        const bool isEscaped = brackets[i] == '\\';
        if (isEscaped) ++i;
        const char c = brackets[i];
        if (c == '\n' || (isEscaped && (c == 'n' || (c == 's' && countsWhiteSpace)))) return true;
        const bool isTab = c == '\t' || (isEscaped && c == 't');
        const bool beginsRange = brackets[i + 1] == '-' && i + 3 < brackets.size();
        if (isTab && beginsRange) return true;  // the line feed comes next to it
    }
    return false;
}

}  // namespace

bool NamesLineFeed(std::string_view characterPattern, bool countsWhiteSpace) {
    while (!characterPattern.empty()) {
        const std::string_view brackets = BracketsAtBeginning(characterPattern);
        if (ListsLineFeed(brackets, countsWhiteSpace)) return true;
        characterPattern.remove_prefix(std::max<std::size_t>(brackets.size(), 1));
    }
    return false;
}

std::set<std::string_view> DistinctCharacters(std::string_view text) {
    std::set<std::string_view> characters;
    const CharacterText all(text);
    for (std::size_t i = 0; i < all.Length(); ++i) characters.insert(all.Part(i, i + 1));
    return characters;
}

std::string JoinPatterns(const List<Text>& patterns) {
    std::string joined;
    for (const std::string_view pattern : std::set<std::string_view>(patterns.begin(), patterns.end())) {
        joined.append(pattern).append(1, '|');
    }
    if (!joined.empty()) joined.pop_back();
    return joined;
}

std::string IllegalCharactersText(std::string_view value, const List<Text>& characterPatterns) {
    const std::string pattern = JoinPatterns(characterPatterns);
    std::string illegal;
    for (const std::string_view character : DistinctCharacters(value)) {
        if (RegularExpression::Match(character, pattern)) continue;
        if (!illegal.empty()) illegal += ' ';
        illegal += character == " " ? "[space]" : character;
    }
    return illegal;
}

std::string AdaptRegularExpression(std::string_view xsdPattern) {
    if (xsdPattern.empty()) return ".";

    std::string brackets, plainCharacters;
    for (std::string_view rest = xsdPattern, piece; !rest.empty(); rest.remove_prefix(piece.size())) {
        piece = PlainBeginning(rest);
        if (!piece.empty()) {
            AppendAlternative(plainCharacters, BracketsOf(piece));
            continue;
        }
        piece = BracketsAtBeginning(rest);
        if (piece.size() <= 2) return "";  // one without its partner, or without content
        if (piece.front() == '[') AppendAlternative(brackets, piece);
    }
    AppendAlternative(brackets, plainCharacters);
    return brackets;
}

}  // namespace Zireru4
