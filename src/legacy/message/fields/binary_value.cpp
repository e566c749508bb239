#include "legacy/message/fields/binary_value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "legacy/catalogue/files/catalogue.h"
#include "runtime/ascii.h"

namespace Legacy {

namespace {

std::string FormatDecimals(double value, int decimals) {
    char text[400];  // the largest double has 309 digits
    const auto end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, std::max(0, decimals));
    return {text, end.ptr};
}

std::string FormatDecimalsWithinLength(double value, int length, int decimals) {
    decimals = std::clamp(decimals, 0, 30);
    std::string text = FormatDecimals(value, decimals);
    const bool isTooLong = length > 0 && text.size() > static_cast<std::size_t>(length);
    return isTooLong ? FormatDecimals(value, decimals + length - static_cast<int>(text.size())) : text;
}

std::optional<double> ToNumber(std::string_view text) {
    text = Ascii::TrimLeft(text);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    const bool isNumber = error == std::errc() && end == text.data() + text.size() && std::isfinite(value);
    return isNumber ? std::optional(value) : std::nullopt;
}

}  // namespace

std::optional<ValueEncoding> EncodingOf(const Catalogue& catalogue, std::string_view fieldId,
                                        std::string_view className) {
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
                         .length = number(found->length)};
}

bool KnownField::Lists(std::string_view value) const {
    if (!field || (field->values.empty() && field->ranges.empty())) return false;
    const Model::Class& fieldClass = ClassOfField(rules, field->className);
    return CheckLegalValue(rules.catalogue, *field, fieldClass, value).code == ErrorCode::None;
}

std::optional<std::string> UnsignedToText(std::uint32_t raw, const ValueEncoding& encoding) {
    if (encoding.qIncrement == 0) return std::nullopt;
    const double value =
        (static_cast<double>(raw) + encoding.offset) * encoding.pIncrement / encoding.qIncrement +
        encoding.postOffset;
    if (encoding.decimalPlaces == 0) return FormatDecimals(value, 0);
    return FormatDecimalsWithinLength(value, encoding.length, encoding.decimalPlaces);
}

std::optional<std::uint32_t> TextToUnsigned(std::string_view text, const ValueEncoding& encoding,
                                            const KnownField* field) {
    const std::optional<double> value = ToNumber(text);
    if (!value || encoding.pIncrement == 0 || encoding.bitSize > kLongestNumber) return std::nullopt;

    const double raw = std::round((*value - encoding.postOffset) * encoding.qIncrement / encoding.pIncrement -
                                  encoding.offset);
    const double nearest = std::clamp(raw, 0.0, std::exp2(encoding.bitSize) - 1);
    if (raw != nearest && raw >= std::numeric_limits<std::int32_t>::min() &&
        raw <= std::numeric_limits<std::uint32_t>::max() && field && field->Lists(text)) {
        return static_cast<std::uint32_t>(static_cast<std::int64_t>(raw));
    }
    const auto number = static_cast<std::uint32_t>(nearest);
    // The first and the last number may be read as a text that was rounded beyond them.
    const bool isSaid = raw == nearest || ToNumber(UnsignedToText(number, encoding).value_or("")) == value;
    return isSaid ? std::optional(number) : std::nullopt;
}

bool HasOnlyCodes(std::string_view text, const ValueEncoding& encoding) {
    const int codes = encoding.type == 'L' ? 127 : 128;
    return std::ranges::all_of(text, [codes](char c) { return static_cast<unsigned char>(c) < codes; });
}

ErrorCode CheckBits(std::string_view value, const ValueEncoding& encoding, const KnownField& field) {
    switch (encoding.type) {
    case 'F':
    case 'L':
        return HasOnlyCodes(value, encoding) ? ErrorCode::None : ErrorCode::IllegalCombination;
    case 'U':
        if (TextToUnsigned(value, encoding, &field)) return ErrorCode::None;
        return ToNumber(value) ? ErrorCode::ValueOutOfRange : ErrorCode::IllegalValue;
    default:
        return ErrorCode::None;
    }
}

}  // namespace Legacy
