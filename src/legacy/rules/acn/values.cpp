#include "legacy/rules/acn/values.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>
#include <limits>

#include "legacy/rules/acn/reports.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_numbers.h"

namespace Legacy {

namespace {

using enum ACNValueType;

/// The first origin that tells a place, or else the first one.
const ACNOrigin& FirstOrigin(const ACNValue& first, const ACNValue& second) {
    return first.origin.IsPositioned() || !second.origin.IsPositioned() ? first.origin : second.origin;
}

/// The first origin, or else the second one, whether or not it tells a place.
const ACNOrigin& OriginOrElse(const ACNValue& first, const ACNValue& second) {
    return first.origin.IsPositioned() ? first.origin : second.origin;
}

// ---- Comparisons

template <class Comparison> ACNValue Compare(const ACNValue& left, const ACNValue& right, Comparison holds) {
    if (left.type() == Boolean || right.type() == Boolean) throw ACNRuleError(AcnError::ComparisonType);
    if (left.IsInvalid())
        return ACNValue::Undetermined(right.IsInvalid() ? OriginOrElse(left, right) : left.origin);
    if (right.IsInvalid()) return ACNValue::Undetermined(right.origin);
    if (left.type() != right.type()) throw ACNRuleError(AcnError::ComparisonType);
    const bool result = std::visit(
        [&](const auto& value) { return holds(value, std::get<std::decay_t<decltype(value)>>(right.data)); },
        left.data);
    return ACNValue(result, FirstOrigin(left, right));
}

// ---- Arithmetic

/// Two numbers of the same type, or one that is invalid: then there is a result already.
bool HasNumbers(const ACNValue& left, const ACNValue& right, bool takesFloat, ACNValue& result) {
    for (const ACNValue* operand : {&left, &right}) {
        const ACNValueType type = operand->type();
        if (type == Symbol || type == Boolean || (type == Float && !takesFloat))
            throw ACNRuleError(AcnError::ArithmeticType);
    }
    if (left.IsInvalid()) {
        result = ACNValue::Undetermined(right.IsInvalid() ? OriginOrElse(left, right) : left.origin);
    } else if (right.IsInvalid()) {
        result = ACNValue::Undetermined(right.origin);
    } else if (left.type() != right.type()) {
        throw ACNRuleError(AcnError::ArithmeticType);
    } else {
        return true;
    }
    return false;
}

/// Integers have 32 bits and wrap.
std::int32_t Wrap(std::int64_t number) {
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(number));
}

std::int64_t Integer64(const ACNValue& value) {
    return std::get<std::int32_t>(value.data);
}

template <class Operation>
ACNValue Calculate(const ACNValue& left, const ACNValue& right, Operation calculate) {
    ACNValue result;
    if (!HasNumbers(left, right, true, result)) return result;
    result.origin = FirstOrigin(left, right);
    if (left.type() == Integer) {
        result.data = Wrap(calculate(Integer64(left), Integer64(right)));
    } else {
        result.data = calculate(std::get<double>(left.data), std::get<double>(right.data));
    }
    return result;
}

// ---- Conversions

std::string WithSixDecimals(double number) {
    char text[std::numeric_limits<double>::max_exponent10 + 16];
    const auto end = std::to_chars(std::begin(text), std::end(text), number, std::chars_format::fixed, 6).ptr;
    return std::string(text, end);
}

ACNValue::Data Truncate(double number) {
    constexpr double kSmallest = std::numeric_limits<std::int32_t>::min();
    constexpr double kLargest = std::numeric_limits<std::int32_t>::max();
    if (!(number < kLargest)) return {};
    return static_cast<std::int32_t>(std::max(number, kSmallest));
}

/// Nothing for a text with other characters than digits, and one full stop where a fraction may stand. Only
/// the first word counts: what follows may tell thousands, "K", and millions, "M".
ACNValue::Data ReadNumber(const std::string& text, bool mayHaveFraction) {
    const std::size_t wordEnd = std::min(text.find_first_of(" \t\n"), text.size());
    const auto word = std::string_view(text).substr(0, wordEnd);
    const auto isOther = [](char c) { return !Ascii::IsDigit(c) && c != '.'; };
    const auto points = std::count(word.begin(), word.end(), '.');
    if (std::any_of(word.begin(), word.end(), isOther) || points > (mayHaveFraction ? 1 : 0)) return {};

    int multiplier = 1;
    if (text.find('K', wordEnd) != std::string::npos) multiplier *= 1000;
    if (text.find('M', wordEnd) != std::string::npos) multiplier *= 1'000'000;
    if (mayHaveFraction) return ToDouble(text) * multiplier;
    return Wrap(std::int64_t{ToInt32(text)} * multiplier);
}

ACNValue::Data ConvertInteger(std::int32_t number, ACNValueType target) {
    if (target == Float) return static_cast<double>(number);
    if (target == Symbol) return std::to_string(number);
    return number;
}

ACNValue::Data ConvertFloat(double number, ACNValueType target) {
    if (target == Integer) return Truncate(number);
    if (target == Symbol) return WithSixDecimals(number);
    return number;
}

}  // namespace

ACNValue ACNValue::Equals(const ACNValue& right) const {
    return Compare(*this, right, std::equal_to());
}
ACNValue ACNValue::NotEquals(const ACNValue& right) const {
    return Compare(*this, right, std::not_equal_to());
}
ACNValue ACNValue::Less(const ACNValue& right) const {
    return Compare(*this, right, std::less());
}
ACNValue ACNValue::LessEqual(const ACNValue& right) const {
    return Compare(*this, right, std::less_equal());
}
ACNValue ACNValue::Greater(const ACNValue& right) const {
    return Compare(*this, right, std::greater());
}
ACNValue ACNValue::GreaterEqual(const ACNValue& right) const {
    return Compare(*this, right, std::greater_equal());
}

ACNValue ACNValue::Plus(const ACNValue& right) const {
    return Calculate(*this, right, std::plus());
}
ACNValue ACNValue::Minus(const ACNValue& right) const {
    return Calculate(*this, right, std::minus());
}
ACNValue ACNValue::Multiply(const ACNValue& right) const {
    return Calculate(*this, right, std::multiplies());
}

/// The error belongs to the divisor if that is 0, for integers. For decimal numbers it is the other way
/// round.
ACNValue ACNValue::Divide(const ACNValue& right) const {
    ACNValue result;
    if (!HasNumbers(*this, right, true, result)) return result;
    if (type() == Integer) {
        if (Integer64(right) == 0) return ACNValue::Undetermined(FirstOrigin(right, *this));
        return ACNValue(Wrap(Integer64(*this) / Integer64(right)), FirstOrigin(*this, right));
    }
    const double divisor = std::get<double>(right.data);
    if (divisor == 0) return ACNValue::Undetermined(FirstOrigin(*this, right));
    return ACNValue(std::get<double>(data) / divisor, FirstOrigin(right, *this));
}

ACNValue ACNValue::Remainder(const ACNValue& right) const {
    ACNValue result;
    if (!HasNumbers(*this, right, false, result)) return result;
    if (Integer64(right) == 0) return ACNValue::Undetermined(FirstOrigin(right, *this));
    return ACNValue(Wrap(Integer64(*this) % Integer64(right)), FirstOrigin(*this, right));
}

ACNValue ACNValue::Uminus() const {
    switch (type()) {
    case Invalid:
        return *this;
    case Integer:
        return ACNValue(Wrap(-Integer64(*this)), origin);
    case Float:
        return ACNValue(-std::get<double>(data), origin);
    default:
        throw ACNRuleError(AcnError::ArithmeticType);
    }
}

// ---- Texts

namespace {

/// True for a text, false for an invalid value.
bool IsText(const ACNValue& value) {
    if (value.type() != Symbol && !value.IsInvalid()) throw ACNRuleError(AcnError::SymbolType);
    return !value.IsInvalid();
}

}  // namespace

ACNValue ACNValue::Matches() const {
    if (IsText(*this)) throw NoValue();
    return *this;
}

ACNValue ACNValue::Size() const {
    if (!IsText(*this)) return *this;
    return ACNValue(static_cast<std::int32_t>(CountCharacters(Text())), origin);
}

ACNValue ACNValue::Concat(const ACNValue& right) const {
    const bool hasLeft = IsText(*this), hasRight = IsText(right);
    if (!hasLeft) return ACNValue::Undetermined(hasRight ? origin : FirstOrigin(*this, right));
    if (!hasRight) return ACNValue::Undetermined(right.origin);
    return ACNValue(Text() + right.Text(), FirstOrigin(*this, right));
}

ACNValue ACNValue::Extract(const ACNValue& start, const ACNValue& length) const {
    const bool hasText = IsText(*this);
    for (const ACNValue* number : {&start, &length}) {
        if (number->type() != Integer && !number->IsInvalid()) throw ACNRuleError(AcnError::SymbolType);
    }
    if (!hasText || start.IsInvalid() || length.IsInvalid()) {
        // The first invalid operand that tells a place, or else the first one.
        const ACNValue* cause = nullptr;
        for (const ACNValue* operand : {this, &start, &length}) {
            if (!operand->IsInvalid()) continue;
            if (!cause || (!cause->origin.IsPositioned() && operand->origin.IsPositioned())) cause = operand;
        }
        return ACNValue::Undetermined(cause->origin);
    }

    const ACNOrigin& from = origin.IsPositioned() ? origin : FirstOrigin(start, length);
    const std::int64_t size = static_cast<std::int64_t>(CountCharacters(Text()));
    const std::int64_t first = Integer64(start), count = Integer64(length), last = first + count - 1;
    if (first < 1 || first > size || last < 1 || last > size || count < 0)
        return ACNValue::Undetermined(from);
    return ACNValue(std::string(SubCharacters(Text(), static_cast<std::size_t>(first - 1),
                                              static_cast<std::size_t>(count))),
                    from);
}

ACNValue ACNValue::Convert(ACNValueType target) const {
    switch (type()) {
    case Invalid:
        return *this;
    case Integer:
        return ACNValue(ConvertInteger(std::get<std::int32_t>(data), target), origin);
    case Float:
        return ACNValue(ConvertFloat(std::get<double>(data), target), origin);
    case Symbol:
        if (target == Symbol) return *this;
        return ACNValue(ReadNumber(Text(), target == Float), origin);
    default:
        throw ACNRuleError(AcnError::ConversionType);
    }
}

// ---- Logic

namespace {

void ExpectLogical(const ACNValue& value) {
    if (value.type() != Boolean && !value.IsInvalid()) throw ACNRuleError(AcnError::LogicalType);
}

/// "and" and "or" are the same with true and false exchanged: one value decides, whatever the other is.
ACNValue Decide(const ACNValue& left, const ACNValue& right, bool deciding) {
    ExpectLogical(left);
    ExpectLogical(right);
    if (left.Is(deciding)) return left;
    if (right.Is(deciding)) return right;
    if (left.IsInvalid())
        return ACNValue::Undetermined(right.IsInvalid() ? FirstOrigin(left, right) : left.origin);
    if (right.IsInvalid()) return right;
    return ACNValue(!deciding, FirstOrigin(left, right));
}

}  // namespace

ACNValue ACNValue::And(const ACNValue& right) const {
    return Decide(*this, right, false);
}

ACNValue ACNValue::Or(const ACNValue& right) const {
    return Decide(*this, right, true);
}

ACNValue ACNValue::Xor(const ACNValue& right) const {
    ExpectLogical(*this);
    ExpectLogical(right);
    if (IsInvalid()) return ACNValue::Undetermined(right.IsInvalid() ? FirstOrigin(*this, right) : origin);
    if (right.IsInvalid()) return right;
    if (Is(true)) return ACNValue(!right.Is(true), origin);
    return right.Is(true) ? right : ACNValue(false, FirstOrigin(*this, right));
}

ACNValue ACNValue::Not() const {
    ExpectLogical(*this);
    return IsInvalid() ? *this : ACNValue(!Is(true), origin);
}

}  // namespace Legacy
