#include "zireru4/store/definition/field_format.h"

#include <algorithm>

#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_padding.h"
#include "zireru4/store/definition/character_patterns.h"
#include "zireru4/store/definition/regular_expression.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4::Definition {

std::string MakeFfirnFudnKey(std::uint32_t ffirn, std::uint32_t fudn) {
    if (ffirn == 0) return "000" + PadLeftWithZeros(4, std::to_string(fudn));
    return PadLeftWithZeros(4, std::to_string(ffirn)) + "/" + PadLeftWithZeros(3, std::to_string(fudn));
}

FieldFormat::FieldFormat(Heap* heap, ElementalFieldFormat* elementalFormat,
                         CompositeFieldFormat* compositeFormat)
    : name(heap), fudName(heap), explanation(heap), characterPatterns(heap), elemental(elementalFormat),
      composite(compositeFormat) {}

/// Of the two types of a free text the simple one has the numbers, so that a reference with numbers finds it.
bool FieldFormat::IsFreeText() const {
    return elemental && (elemental->kind == FieldKind::FreeText || name.View().ends_with("FreeTextBaseType"));
}

/// Many write a blank as \s, which names line ends, too: it means them where a value can be longer than a
/// line.
bool FieldFormat::KeepsLines() const {
    if (IsComposite()) {
        return std::ranges::any_of(composite->elements,
                                   [](const auto& element) { return element->format.KeepsLines(); });
    }
    const bool isLong = elemental->maximumLength > Standard::kMaximumLineLength;
    return IsFreeText() || std::ranges::any_of(characterPatterns, [&](const Text& pattern) {
               return NamesLineFeed(pattern, isLong);
           });
}

bool FieldFormat::KeepsMarkers() const {
    return IsFreeText() || (KeepsLines() && std::ranges::any_of(characterPatterns, [](const Text& pattern) {
                                return RegularExpression::Match(Standard::kFieldSeparator, pattern);
                            }));
}

std::string FieldFormat::GetFirnFudn() const {
    return MakeFfirnFudnKey(ffirn, fudn);
}

void FieldFormat::AddPattern(std::string_view xsdPattern) {
    characterPatterns.emplace_back(HeapOf(characterPatterns), AdaptRegularExpression(xsdPattern));
}

void FieldFormat::AddComposedPattern(std::string_view characters) {
    std::string pattern = "[";
    for (const std::string_view character : DistinctCharacters(characters)) {
        if (std::string_view("-[\\]^").find(character) != std::string_view::npos) pattern += '\\';
        pattern += character;
    }
    AddPattern(pattern + "]");
}

bool FieldFormat::ContainsIndividualValue(std::string_view value) const {
    const ElementalFieldFormat* format = IsComposite() ? composite->FindElement(1) : elemental.get();
    return format && format->kind == FieldKind::IndividualValues && format->listEntry->Contains(value);
}

ErrorCode FieldFormat::Validate(std::string_view value, std::string* illegal) const {
    if (IsComposite()) return composite->Validate(value);
    return value == Standard::kNoDataMarker ? ErrorCode::None : elemental->Validate(value, illegal);
}

ErrorCode FieldFormat::CheckAndSplit(std::string_view value, std::vector<std::string>& parts) const {
    if (IsComposite()) return composite->CheckAndSplit(value, parts);
    return value == Standard::kNoDataMarker ? ErrorCode::None : ErrorCode::NoFormat;
}

namespace {

/// Only a number that breaks the bounds is told them: "7.50" lies between 0.1 and 49.9, and is illegal where
/// one decimal place is wanted.
template <class Range> ErrorCode JudgeNumber(const Range& range, std::string_view value) {
    if (range.Contains(value)) return ErrorCode::None;
    const bool isBetween = Entry::IsBetween(Ascii::Trim(value), range.lowerBound, range.upperBound);
    return isBetween ? ErrorCode::NoMatch : ErrorCode::NumberOutOfRange;
}

/// The length first, then what the kind asks for. `checkPatterns` judges the kinds that patterns describe.
template <class CheckPatterns>
ErrorCode JudgeElemental(const ElementalFieldFormat& format, std::string_view value,
                         CheckPatterns checkPatterns) {
    if (format.kind != FieldKind::FreeText) {
        const std::size_t length = CountCharacters(value);
        if (length < format.minimumLength || length > format.maximumLength) {
            return format.minimumLength == format.maximumLength ? ErrorCode::WrongFixedLength
                                                                : ErrorCode::LengthOutOfBounds;
        }
    }
    if (IsInvalidFreeText(value) && format.format.KeepsMarkers()) return ErrorCode::NoMatch;
    switch (format.kind) {
    case FieldKind::FreeText:
        if (!format.instructiveEntry) return ErrorCode::None;
        [[fallthrough]];
    case FieldKind::Instructive:
        return checkPatterns(format.instructiveEntry->patterns);
    case FieldKind::AlphaNumericRange:
        return checkPatterns(format.alphaNumericRange->patterns);
    case FieldKind::IntegerRange:
        return JudgeNumber(*format.integerRange, value);
    case FieldKind::DecimalRange:
        return JudgeNumber(*format.decimalRange, value);
    case FieldKind::IndividualValues:
        return format.listEntry->Contains(value) ? ErrorCode::None : ErrorCode::NotInList;
    case FieldKind::NoValues:
    case FieldKind::Undefined:
        break;
    }
    return value == Standard::kNoDataMarker ? ErrorCode::None : ErrorCode::NoMatch;
}

/// With all digits that a value needs: a schema may have "500" where only "500.0" is legal. It may also ask
/// for millions of them, so no more zeros are added than a line has room for.
std::string WriteBound(const ElementalFieldFormat& format, std::string_view bound) {
    constexpr std::uint32_t kMostZeros = Standard::kMaximumLineLength;
    std::string text(bound);
    const bool isDecimal = format.kind == FieldKind::DecimalRange;
    const std::size_t places =
        isDecimal ? std::min({format.decimalRange->minimumDecimalPlaces, format.maximumLength, kMostZeros})
                  : 0;
    const std::size_t point = text.find('.');
    const std::size_t written = point == text.npos ? 0 : text.size() - point - 1;
    if (places > written) {
        if (point == text.npos) text += '.';
        text.append(places - written, '0');
    }
    return PadLeftWithZeros(std::min(format.minimumLength, kMostZeros), text);
}

}  // namespace

ElementalFieldFormat::ElementalFieldFormat(Heap* heap) : format(heap, this, nullptr) {}

ErrorCode ElementalFieldFormat::Validate(std::string_view value, std::string* illegal) const {
    return JudgeElemental(*this, value, [&](const List<Text>& patterns) {
        return Entry::CheckPatterns(value, patterns, format.characterPatterns, illegal);
    });
}

bool ElementalFieldFormat::IsValid(std::string_view value) const {
    return ErrorCode::None == JudgeElemental(*this, value, [&](const List<Text>& patterns) {
               return Entry::MatchesAny(value, patterns) ? ErrorCode::None : ErrorCode::NoMatch;
           });
}

char ElementalFieldFormat::GetTypeCode() const {
    switch (kind) {
    case FieldKind::Instructive:
        return 'N';
    case FieldKind::IntegerRange:
    case FieldKind::AlphaNumericRange:
    case FieldKind::DecimalRange:
        return 'R';
    case FieldKind::IndividualValues:
        return listEntry->individuals.size() == 1 ? 'S' : 'B';
    default:
        return 'B';
    }
}

std::string ElementalFieldFormat::GetRangeMinimumText() const {
    if (kind == FieldKind::DecimalRange) return WriteBound(*this, decimalRange->lowerBound);
    return kind == FieldKind::IntegerRange ? WriteBound(*this, integerRange->lowerBound) : "";
}

std::string ElementalFieldFormat::GetRangeMaximumText() const {
    if (kind == FieldKind::DecimalRange) return WriteBound(*this, decimalRange->upperBound);
    return kind == FieldKind::IntegerRange ? WriteBound(*this, integerRange->upperBound) : "";
}

AssignedFieldFormat::AssignedFieldFormat(Heap* heap, FieldFormat* assignedFormat)
    : fieldFormat(assignedFormat), descriptor(heap), elementName(heap), defaultVariable(heap),
      useDescription(heap) {}

}  // namespace Zireru4::Definition
