/*
 * Matches texts against patterns and compares numbers for rule operands. A number becomes whole
 * millionths if ReadMillionths accepts it, otherwise a GMP float, or a word if that fails too.
 * Compare stays with integers unless one side is long.
 */
#include "zireru4/sn/evaluation/value.h"

#include <cstring>

#include "runtime/platform/numeric_locale.h"
#include "runtime/short_number.h"

namespace Zireru4::SN {
namespace {

/// Takes what stands between the next two slashes off the front of a text.
std::string_view TakeQuoted(std::string_view& text) {
    const auto opening = text.find('/');
    const auto closing = text.find('/', opening + 1);
    const std::string_view quoted = text.substr(opening + 1, closing - opening - 1);
    text.remove_prefix(closing + 1);
    return quoted;
}

/// GMP ends the process when an exponent asks for more memory than there is.
bool HasHugeExponent(const char* text) {
    // The length includes the exponent letter, so ten or more characters behind it are too many.
    const char* const exponent = std::strpbrk(text, "eE@");
    return exponent && std::strlen(exponent) > 10;
}

}  // namespace

TextPattern::TextPattern(std::string_view written) {
    const bool openInFront = written.starts_with('*');
    text_ = TakeQuoted(written);
    beginning_ = openInFront ? 0 : text_.size();
    open_ = openInFront || written.find('*') != written.npos;
    if (written.find('/') != written.npos) text_.replace(beginning_, text_.npos, TakeQuoted(written));
}

bool TextPattern::Matches(std::string_view value) const {
    if (!open_) return value == text_;
    const std::string_view text = text_;
    return value.size() >= text.size() && value.starts_with(text.substr(0, beginning_)) &&
           value.ends_with(text.substr(beginning_));
}

Number::Number(const char* text) {
    if (const auto millionths = ReadMillionths(text)) {
        millionths_ = *millionths;
    } else {
        // Must live until set_str returns, because GMP takes the decimal point from the locale.
        const NumericLocale decimalPoint;
        isWord_ = HasHugeExponent(text) || long_.emplace().set_str(text, 10) != 0;
    }
}

mpf_class Number::AsLong() const {
    return long_ ? *long_ : mpf_class(std::to_string(millionths_)) / kOne;
}

std::partial_ordering Number::Compare(const Number& other) const {
    if (isWord_ || other.isWord_) return std::partial_ordering::unordered;
    if (!long_ && !other.long_) return millionths_ <=> other.millionths_;
    return cmp(AsLong(), other.AsLong()) <=> 0;
}

}  // namespace Zireru4::SN
