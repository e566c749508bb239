#include "legacy/message/fields/binary_value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "legacy/catalogue/files/catalogue.h"
#include "runtime/ascii.h"
#include "runtime/text_numbers.h"

namespace Legacy {

namespace {

constexpr double kFullTurn = 360;

std::string FormatDecimals(double value, int decimals) {
    char text[400];  // the largest double has 309 digits
    const auto end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, std::max(0, decimals));
    const std::string_view written(text, end.ptr);
    const bool isMinusZero = written.starts_with('-') && written.find_first_not_of("-0.") == written.npos;
    return std::string(written.substr(isMinusZero));
}

int DecimalsOf(const ValueEncoding& encoding) {
    return std::clamp(encoding.decimalPlaces, 0, 30);
}

/// `number` may be below 0.
std::string FormatNumber(double number, const ValueEncoding& encoding) {
    const double value =
        (number + encoding.offset) * encoding.pIncrement / encoding.qIncrement + encoding.postOffset;
    const int decimals = DecimalsOf(encoding);
    std::string text = FormatDecimals(value, decimals);
    if (encoding.length <= 0) return text;
    const bool hasRoomForSign =
        encoding.field && std::cmp_greater(encoding.field->maximumLength, encoding.length);
    const int excess =
        static_cast<int>(text.size()) - encoding.length - (text.starts_with('-') && hasRoomForSign);
    return excess > 0 ? FormatDecimals(value, decimals - excess) : text;
}

bool IsListed(std::string_view number, const ValueEncoding& encoding) {
    return encoding.field && ListsNumber(*encoding.catalogue, *encoding.field, number);
}

}  // namespace

std::optional<ValueEncoding> EncodingOf(const Catalogue& catalogue, std::string_view fieldId,
                                        std::string_view className, const Model::Field* field) {
    const Model::FieldEncoding* const found = catalogue.Root().encodings.Find(fieldId, className);
    const auto number = [](std::uint32_t stored) { return static_cast<int>(stored); };
    if (!found || number(found->bitSize) < 0) return std::nullopt;
    return ValueEncoding{.type = found->type,
                         .bitSize = number(found->bitSize),
                         .pIncrement = number(found->pIncrement),
                         .qIncrement = number(found->qIncrement),
                         .offset = number(found->offset),
                         .postOffset = number(found->postOffset),
                         .decimalPlaces = number(found->decimalPlaces),
                         .length = number(found->length),
                         .catalogue = &catalogue,
                         .field = field};
}

std::optional<std::string> UnsignedToText(std::uint32_t raw, const ValueEncoding& encoding) {
    if (encoding.qIncrement == 0) return std::nullopt;
    const double codes = std::exp2(encoding.bitSize);
    std::string text = FormatNumber(raw, encoding);
    if (raw < codes / 2 || !encoding.field || IsListed(text, encoding)) return text;
    std::string below = FormatNumber(raw - codes, encoding);
    return IsListed(below, encoding) ? below : text;
}

std::optional<std::uint32_t> TextToUnsigned(std::string_view text, const ValueEncoding& encoding) {
    const std::optional<double> value = AsNumber(Ascii::TrimLeft(text));
    if (!value || encoding.pIncrement == 0 || encoding.qIncrement == 0 || encoding.bitSize > kLongestNumber)
        return std::nullopt;

    const double codes = std::exp2(encoding.bitSize),
                 increment = static_cast<double>(encoding.pIncrement) / encoding.qIncrement,
                 step = std::max(std::abs(increment), std::pow(10, -DecimalsOf(encoding)));
    const bool mayTurn = codes * increment == kFullTurn && IsListed(text, encoding);
    const auto isRead = [&](std::uint32_t raw) {
        const double distance = std::abs(*AsNumber(*UnsignedToText(raw, encoding)) - *value);
        const double lessThanOneStep = 0.9999 * step;  // doubles are not exact
        return distance < lessThanOneStep || (mayTurn && std::abs(distance - kFullTurn) < lessThanOneStep);
    };
    const double exact =
        (*value - encoding.postOffset) * encoding.qIncrement / encoding.pIncrement - encoding.offset;
    const double nearest = std::round(exact), beside = nearest + (exact < nearest ? -1 : 1);
    // The first and the last number may be read as texts that were rounded beyond them.
    for (const double number : {nearest, beside, 0.0, codes - 1}) {
        if (std::abs(number) > 2 * codes) continue;
        const auto raw = static_cast<std::uint32_t>(static_cast<std::int64_t>(number) &
                                                    (static_cast<std::int64_t>(codes) - 1));
        if (isRead(raw)) return raw;
    }
    return std::nullopt;
}

ErrorCode CheckBits(std::string_view value, const ValueEncoding& encoding) {
    const auto checkText = [&](std::size_t longest, auto isCode) {
        if (!std::ranges::all_of(value, isCode)) return ErrorCode::IllegalCombination;
        return value.size() > longest ? ErrorCode::FieldTooLong : ErrorCode::None;
    };
    const auto bits = static_cast<std::size_t>(encoding.bitSize), characters = bits / kCharacterBits;
    switch (encoding.type) {
    case 'B':
        return checkText(bits, [](char c) { return c == '0' || c == '1'; });
    case 'F':
        return checkText(characters, [](char c) { return static_cast<unsigned char>(c) < 128; });
    case 'L':  // the last character would end it
        return checkText(characters, [](char c) { return static_cast<unsigned char>(c) < 127; });
    case 'U':
        if (TextToUnsigned(value, encoding)) return ErrorCode::None;
        return AsNumber(Ascii::TrimLeft(value)) ? ErrorCode::ValueOutOfRange : ErrorCode::IllegalValue;
    default:
        return ErrorCode::None;
    }
}

}  // namespace Legacy
