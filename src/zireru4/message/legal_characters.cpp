#include <algorithm>

#include "zireru4/message/processing.h"
#include "zireru4/store/definition/character_patterns.h"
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

std::string_view NameOf(std::string_view character) {
    if (character == "\t") return "<tab>";
    if (character == " ") return "<space>";
    return character;
}

/// Those behind ASCII up to code 255 that can be seen.
constexpr std::string_view kOtherCharacters = "¡¢£¤¥¦§¨©ª«¬®¯°±²³´µ¶·¸¹º»¼½¾¿ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐ"
                                              "ÑÒÓÔÕÖ×ØÙÚÛÜÝÞßàáâãäåæçèéêëìíîïðñòóôõö÷øùúûüýþÿ";

}  // namespace

std::string GetLegalCharacterSet(const FieldFormat& format) {
    const auto& patterns = format.characterPatterns;
    std::string characters = "\t";
    for (char character = ' '; character < 127; ++character) characters += character;
    characters += kOtherCharacters;
    const auto faulty = std::find_if(patterns.begin(), patterns.end(), [](const Text& pattern) {
        return RegularExpression::Of(pattern).IsFaulty();
    });
    // It accepts everything, and is reported at every use: one line for each question is enough.
    if (faulty != patterns.end() && RegularExpression::Match(characters, *faulty)) return characters;

    characters += JoinPatterns(patterns);  // these may name further ones
    std::string legal;
    for (const std::string_view character : DistinctCharacters(characters)) {
        const auto matches = [&](const Text& pattern) {
            return RegularExpression::Match(character, pattern);
        };
        if (std::any_of(patterns.begin(), patterns.end(), matches)) legal += character;
    }
    return legal;
}

std::string DescribeLegalCharacters(const FieldFormat& format) {
    if (format.elemental && format.elemental->kind == FieldKind::IntegerRange) {
        const auto& range = *format.elemental->integerRange;
        const std::string highest = BoundText(range.upperBound);
        if (highest.size() == 1) return BoundText(range.lowerBound) + "-" + highest;
    }

    std::string legal = GetLegalCharacterSet(format);
    std::string text;
    const auto add = [&](std::string_view item) {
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
    for (const std::string_view character : DistinctCharacters(legal)) add(NameOf(character));
    return text;
}

}  // namespace Zireru4
