#include "zireru4/sn/evaluation/value.h"

#include <stdexcept>
#include <utility>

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

}  // namespace

TextPattern::TextPattern(std::string_view written) {
    const bool openInFront = written.starts_with('*');
    const std::string_view first = TakeQuoted(written);
    open_ = openInFront || written.find('*') != written.npos;
    (openInFront ? end_ : beginning_) = first;
    if (written.find('/') != written.npos) end_ = TakeQuoted(written);
}

bool TextPattern::Matches(std::string_view value) const {
    if (!open_) return value == beginning_;
    return value.size() >= beginning_.size() + end_.size() && value.starts_with(beginning_) &&
           value.ends_with(end_);
}

Number::Number(const char* text) {
    if (const auto millionths = ReadMillionths(text)) {
        millionths_ = *millionths;
    } else {
        long_ = mpf_class(text);
    }
}

mpf_class Number::AsLong() const {
    return long_ ? *long_ : mpf_class(std::to_string(millionths_)) / kOne;
}

int Number::Compare(const Number& other) const {
    if (!long_ && !other.long_) return millionths_ < other.millionths_ ? -1 : millionths_ > other.millionths_;
    return cmp(AsLong(), other.AsLong());
}

RuleNumber::RuleNumber(std::string written) : written_(std::move(written)) {
    try {
        value_ = Number(written_.c_str());
    } catch (const std::invalid_argument&) {
        // Value tries again, and throws.
    }
}

Number RuleNumber::Value() const {
    return value_ ? *value_ : Number(written_.c_str());
}

}  // namespace Zireru4::SN
