/*
 * Works out one operator on given operands, in a logic where a value may be undetermined. Apply
 * checks the types, lets a single operand decide And and Or, and then passes on an undetermined
 * operand; only after that do the helpers for numbers, texts and conversions read the contents.
 * They depend on this order, since they take the types for granted. Results carry the origin of an
 * operand, so that a broken condition can be traced to a place in the message.
 */
#include "legacy/rules/acn/values.h"

#include <algorithm>
#include <charconv>
#include <compare>
#include <limits>

#include "legacy/rules/acn/reports.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_numbers.h"

namespace Legacy {

using enum AcnOperator;
using enum AcnValueType;

namespace {

using Operands = std::span<const AcnValue>;

// ---- Types

/// Those that can be determined must have one of the types, and all the same.
void Expect(Operands operands, std::initializer_list<AcnValueType> types, const char* error) {
    // Undetermined operands are skipped, so an absent field does not make a rule look wrongly
    // typed. The first determined operand sets the common type: 1 and 1.5 fail together even where
    // both types are allowed.
    AcnValueType common = Invalid;
    for (const AcnValue& operand : operands) {
        if (operand.IsInvalid()) continue;
        if (std::ranges::find(types, operand.type()) == types.end()) throw AcnRuleError(error);
        if (common != Invalid && common != operand.type()) throw AcnRuleError(error);
        common = operand.type();
    }
}

void CheckTypes(AcnOperator operation, Operands operands) {
    switch (operation) {
    case Equal:
    case NotEqual:
    case Less:
    case LessEqual:
    case Greater:
    case GreaterEqual:
        return Expect(operands, {Integer, Float, Symbol}, AcnError::kComparisonType);
    case Plus:
    case Minus:
    case Multiply:
    case Divide:
    case Negative:
        return Expect(operands, {Integer, Float}, AcnError::kArithmeticType);
    // Calculate relies on this, since it knows a remainder for integers only.
    case Remainder:
        return Expect(operands, {Integer}, AcnError::kArithmeticType);
    case Extract:
        // Two calls, because the operands of one call must share a type: here the text comes
        // first, then two integers.
        Expect(operands.subspan(1), {Integer}, AcnError::kSymbolType);
        return Expect(operands.first(1), {Symbol}, AcnError::kSymbolType);
    case Matches:
    case Size:
    case Concat:
        return Expect(operands, {Symbol}, AcnError::kSymbolType);
    case ToInteger:
    case ToFloat:
    case ToSymbol:
        return Expect(operands, {Integer, Float, Symbol}, AcnError::kConversionType);
    default:
        // And, Or, Xor and Not come here.
        return Expect(operands, {Boolean}, AcnError::kLogicalType);
    }
}

// ---- Origins

/// The first one that tells a place.
AcnOrigin OriginOf(Operands operands) {
    const auto found = std::ranges::find_if(operands, &AcnOrigin::IsPositioned, &AcnValue::origin);
    return found == operands.end() ? AcnOrigin() : found->origin;
}

/// The operand for which the result cannot be determined, with a place if any of them tells one; else null.
const AcnValue* FindInvalid(Operands operands) {
    const AcnValue* found = nullptr;
    for (const AcnValue& operand : operands) {
        // The choice is replaced only while it has no place: the first invalid operand with a
        // place stays, and if none has one, the last is returned.
        if (operand.IsInvalid() && (!found || !found->origin.IsPositioned())) found = &operand;
    }
    return found;
}

// ---- Numbers

/// Integers have 32 bits and wrap.
std::int32_t Wrap(std::int64_t number) {
    // Going through unsigned drops the upper 32 bits: 2147483647 + 1 becomes -2147483648.
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(number));
}

// In 64 bits the sum, difference or product of two such integers cannot overflow before Wrap. Nor
// can -2147483648 / -1, which is undefined in 32 bits; here it gives 2147483648 and wraps back to
// -2147483648.
std::int64_t Integer64(const AcnValue& value) {
    return std::get<std::int32_t>(value.data);
}

// The caller must rule out a zero divisor, and must handle Remainder itself, as it would be taken
// for a division here. Integers are cut toward zero: -7 / 2 is -3.
template <class Number> Number Calculate(AcnOperator operation, Number left, Number right) {
    switch (operation) {
    case Plus:
        return left + right;
    case Minus:
        return left - right;
    case Multiply:
        return left * right;
    default:
        return left / right;
    }
}

/// What comes from the place of the divisor: an integer that cannot be divided, and a decimal number that
/// can.
AcnValue Calculate(AcnOperator operation, const AcnValue& left, const AcnValue& right,
                   const AcnOrigin& origin) {
    const bool divides = operation == Divide || operation == Remainder;
    const AcnOrigin& ofDivisor = right.origin.IsPositioned() ? right.origin : origin;
    // Looking at the left operand is enough: CheckTypes has made sure that both have the same
    // type, and Apply has already returned undetermined ones.
    if (left.type() == Float) {
        const double number = std::get<double>(left.data), other = std::get<double>(right.data);
        // Tested before dividing, so that a zero divisor gives an undetermined value and not
        // infinity or NaN.
        if (divides && other == 0) return AcnValue::Undetermined(origin);
        return AcnValue(Calculate(operation, number, other), divides ? ofDivisor : origin);
    }
    const std::int64_t number = Integer64(left), other = Integer64(right);
    if (divides && other == 0) return AcnValue::Undetermined(ofDivisor);
    // The remainder has the sign of the left operand: -7 and 3 give -1.
    return AcnValue(Wrap(operation == Remainder ? number % other : Calculate(operation, number, other)),
                    origin);
}

AcnValue::Data Negate(const AcnValue& value) {
    if (value.type() == Float) return -std::get<double>(value.data);
    // The smallest integer has no positive counterpart, so negating -2147483648 wraps back to
    // itself.
    return Wrap(-Integer64(value));
}

// An unordered result, which comes from NaN, satisfies NotEqual alone.
bool Holds(AcnOperator comparison, std::partial_ordering order) {
    switch (comparison) {
    case Equal:
        return order == 0;
    case NotEqual:
        return order != 0;
    case Less:
        return order < 0;
    case LessEqual:
        return order <= 0;
    case Greater:
        return order > 0;
    default:
        return order >= 0;
    }
}

// ---- Conversions

std::string WithSixDecimals(double number) {
    // A sign, 309 digits, the full stop and six decimals are at most 317 characters; the buffer
    // has 324, so the conversion cannot run out of room. 1.5 becomes "1.500000".
    char text[std::numeric_limits<double>::max_exponent10 + 16];
    const auto end = std::to_chars(std::begin(text), std::end(text), number, std::chars_format::fixed, 6).ptr;
    return std::string(text, end);
}

AcnValue::Data Truncate(double number) {
    constexpr double kSmallest = std::numeric_limits<std::int32_t>::min();
    constexpr double kLargest = std::numeric_limits<std::int32_t>::max();
    // Written as a negation so that NaN is refused too. 2147483647.0 and above give nothing, while
    // numbers below the range become the smallest integer. Others are cut toward zero: -2.7 gives
    // -2.
    if (!(number < kLargest)) return {};
    return static_cast<std::int32_t>(std::max(number, kSmallest));
}

/// Nothing for a text with other characters than digits, and one full stop where a fraction may stand. Only
/// the first word counts: what follows may tell thousands, "K", and millions, "M".
AcnValue::Data ReadNumber(const std::string& text, bool mayHaveFraction) {
    const std::size_t wordEnd = std::min(text.find_first_of(" \t\n"), text.size());
    const auto word = std::string_view(text).substr(0, wordEnd);
    const auto isOther = [](char c) { return !Ascii::IsDigit(c) && c != '.'; };
    const auto points = std::count(word.begin(), word.end(), '.');
    // A sign counts as another character, so "-5" gives nothing, as does "1.5" when an integer is
    // wanted.
    if (std::any_of(word.begin(), word.end(), isOther) || points > (mayHaveFraction ? 1 : 0)) return {};

    int multiplier = 1;
    // The search starts where the first word ends: "12 K" gives 12000, while "12K" has already
    // failed above. With both letters the factor is 1000000000, which still fits an int.
    if (text.find('K', wordEnd) != std::string::npos) multiplier *= 1000;
    if (text.find('M', wordEnd) != std::string::npos) multiplier *= 1'000'000;
    if (mayHaveFraction) return ToDouble(text) * multiplier;
    // Multiplied in 64 bits, which hold the largest possible product, and only then wrapped.
    return Wrap(std::int64_t{ToInt32(text)} * multiplier);
}

AcnValue::Data Convert(const AcnValue& value, AcnOperator target) {
    if (const auto* number = std::get_if<std::int32_t>(&value.data)) {
        if (target == ToFloat) return static_cast<double>(*number);
        if (target == ToSymbol) return std::to_string(*number);
    } else if (const auto* decimal = std::get_if<double>(&value.data)) {
        if (target == ToInteger) return Truncate(*decimal);
        if (target == ToSymbol) return WithSixDecimals(*decimal);
    } else if (target != ToSymbol) {
        return ReadNumber(value.Text(), target == ToFloat);
    }
    // A value that already has the target type arrives here and stays unchanged.
    return value.data;
}

/// `count` characters from the one with the number `first`, the first being 1.
AcnValue::Data ExtractFrom(const std::string& text, std::int64_t first, std::int64_t count) {
    // From "ABCDE", first 2 and count 3 make last 4 and give "BCD". In 64 bits the sum cannot
    // overflow.
    const std::int64_t size = static_cast<std::int64_t>(CountCharacters(text)), last = first + count - 1;
    // Must come before the casts below, which would turn a negative number into a huge one.
    if (first < 1 || first > size || last < 1 || last > size || count < 0) return {};
    return std::string(
        SubCharacters(text, static_cast<std::size_t>(first - 1), static_cast<std::size_t>(count)));
}

}  // namespace

AcnValue Apply(AcnOperator operation, Operands operands) {
    // Types are checked first, so a wrongly typed operand throws even where the other one would
    // decide the result.
    CheckTypes(operation, operands);
    // With a single operand, left and right are the same one. The list must not be empty.
    const AcnValue &left = operands.front(), &right = operands.back();
    if (operation == And || operation == Or) {
        // The same with true and false exchanged: one value decides, whatever the other is.
        const bool deciding = operation == Or;
        // Returned with its own origin, so the result points at the operand that decided.
        // Undetermined and false give false; undetermined and true go on and stay undetermined.
        if (left.Is(deciding)) return left;
        if (right.Is(deciding)) return right;
    }
    if (const AcnValue* invalid = FindInvalid(operands)) return *invalid;

    const AcnOrigin origin = OriginOf(operands);
    switch (operation) {
    case Plus:
    case Minus:
    case Multiply:
    case Divide:
    case Remainder:
        return Calculate(operation, left, right, origin);
    case Negative:
        return AcnValue(Negate(left), origin);
    case Matches:
        // Reached only with determined operands; an undetermined one has been returned above.
        throw NoValue();
    case Size:
        return AcnValue(static_cast<std::int32_t>(CountCharacters(left.Text())), origin);
    case Concat:
        return AcnValue(left.Text() + right.Text(), origin);
    case Extract:
        return AcnValue(ExtractFrom(left.Text(), Integer64(operands[1]), Integer64(right)), origin);
    case ToInteger:
    case ToFloat:
    case ToSymbol:
        return AcnValue(Convert(left, operation), origin);
    case And:
    case Or:
        // A deciding value has been returned above, so both operands are true for And and false
        // for Or.
        return AcnValue(operation == And, origin);
    case Xor:
        // With left true the result is the opposite of right, placed at left. If only right is
        // true, it is itself the result.
        if (left.Is(true)) return AcnValue(!right.Is(true), left.origin);
        return right.Is(true) ? right : AcnValue(false, origin);
    case Not:
        return AcnValue(!left.Is(true), origin);
    default:
        // Both operands hold the same type by now, so the variants compare by content and not by
        // index.
        return AcnValue(Holds(operation, left.data <=> right.data), origin);
    }
}

}  // namespace Legacy
