#include <algorithm>

#include "zireru4/message/processing.h"
#include "zireru4/store/definition/regular_expression.h"

// The characters that a field may hold, found by asking its patterns about each one.

namespace Zireru4 {

using Definition::ElementalFieldFormat;
using Definition::FieldFormat;
using Definition::FieldKind;

namespace {

/// Classes that are written in short when a field allows all of them.
constexpr struct {
    char first, last;
    const char* name;
} kClasses[] = {{'A', 'Z', "A-Z"}, {'a', 'z', "a-z"}, {'0', '9', "0-9"}};

std::string BoundText(const Text& bound) {
    return bound.empty() ? "0" : std::string(bound);
}

bool AllowsNegativeNumbers(const FieldFormat& format) {
    const ElementalFieldFormat* elemental = format.elemental.get();
    if (!elemental) return true;
    switch (elemental->kind) {
    case FieldKind::IntegerRange:
        return elemental->integerRange->lowerBound.View().starts_with('-');
    case FieldKind::DecimalRange:
        return elemental->decimalRange->lowerBound.View().starts_with('-');
    default:
        return true;
    }
}

std::string NameOf(char character) {
    if (character == '\t') return "<tab>";
    if (character == ' ') return "<space>";
    return {character};
}

}  // namespace

std::string GetLegalCharacterSet(const FieldFormat& format) {
    std::string characters = "\t";
    for (char character = ' '; character < 127; ++character) characters += character;

    const auto& patterns = format.characterPatterns;
    const auto faulty = std::find_if(patterns.begin(), patterns.end(), [](const Text& pattern) {
        return RegularExpression::Of(pattern).IsFaulty();
    });
    // It accepts everything, and is reported at every use: one line for each question is enough.
    if (faulty != patterns.end() && RegularExpression::Match(characters, *faulty)) return characters;

    std::erase_if(characters, [&](char character) {
        return std::none_of(patterns.begin(), patterns.end(), [&](const Text& pattern) {
            return RegularExpression::MatchCharacter(character, pattern);
        });
    });
    return characters;
}

std::string DescribeLegalCharacters(const FieldFormat& format) {
    if (format.elemental && format.elemental->kind == FieldKind::IntegerRange) {
        const auto& range = *format.elemental->integerRange;
        const std::string highest = BoundText(range.upperBound);
        if (highest.size() == 1) return BoundText(range.lowerBound) + "-" + highest;
    }

    std::string legal = GetLegalCharacterSet(format);
    std::string text;
    const auto add = [&](const std::string& item) {
        if (!text.empty()) text += ' ';
        text += item;
    };
    for (const auto& [first, last, name] : kClasses) {
        const auto isMember = [first = first, last = last](char c) { return c >= first && c <= last; };
        if (std::count_if(legal.begin(), legal.end(), isMember) != last - first + 1) continue;
        add(name);
        std::erase_if(legal, isMember);
    }
    if (!AllowsNegativeNumbers(format)) std::erase(legal, '-');
    for (const char character : legal) add(NameOf(character));
    return text;
}

}  // namespace Zireru4
