#include <algorithm>
#include <utility>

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

/// A faulty pattern is reported at every use; one line for each question is enough.
class FirstReport final : public ErrorHandler::IErrorHandler {
public:
    void Error(const SourceLocation& place, const std::string& message) override {
        if (!std::exchange(reported_, true)) log_.Error(place, message);
    }
    [[noreturn]] void Fatal(const SourceLocation& place, const std::string& message) override {
        log_.Fatal(place, message);
    }

private:
    ErrorHandler::DefaultErrorHandler log_;
    bool reported_ = false;
};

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
    FirstReport errors;
    std::string characters;
    const auto test = [&](char character) {
        const bool legal = std::any_of(
            format.characterPatterns.begin(), format.characterPatterns.end(), [&](const Text& pattern) {
                return MtfRegularExpression::MatchCharacter(character, pattern, errors);
            });
        if (legal) characters += character;
    };
    test('\t');
    for (char character = ' '; character < 127; ++character) test(character);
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
