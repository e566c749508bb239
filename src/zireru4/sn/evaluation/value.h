#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include <gmpxx.h>

namespace Zireru4::SN {

/// A field format as rules write it: FF12-3.
struct FieldFormatRef {
    std::uint32_t ffirn = 0;
    std::uint32_t fudn = 0;

    bool operator==(const FieldFormatRef&) const = default;
};

/// A text of a rule. Between its slashes every character stands for itself.
///
///     /AB/         is AB
///     /AB/*        begins with AB
///     */AB/        ends with AB
///     /AB/*/YZ/    begins with AB, ends with YZ and is long enough for both
class TextPattern {
public:
    explicit TextPattern(std::string_view written);

    bool Matches(std::string_view value) const;

private:
    std::string text_;       ///< the beginning and the end
    std::size_t beginning_;  ///< its length
    bool open_;              ///< something may stand between the two
};

/// A number that rules compare. Short ones are whole millionths; GMP has the rest. A word is neither less nor
/// greater than any number, nor equal to it.
class Number {
public:
    explicit Number(std::int64_t count) : millionths_(count * kOne) {}

    /// Reads as GMP does: "1 2" is 12, "1E3" is 1000, "+5" and "- 5" are words.
    explicit Number(const char* text);

    /// This one with the other.
    std::partial_ordering Compare(const Number& other) const;

private:
    static constexpr std::int64_t kOne = 1'000'000;

    mpf_class AsLong() const;

    bool isWord_ = false;
    std::int64_t millionths_ = 0;
    std::optional<mpf_class> long_;  ///< in place of the millionths
};

/// A number of a rule, kept as it is written. There are thousands, and few are ever asked for.
class RuleNumber {
public:
    explicit RuleNumber(std::string written) : written_(std::move(written)) {}

    Number Value() const { return Number(written_.c_str()); }

private:
    std::string written_;
};

}  // namespace Zireru4::SN
