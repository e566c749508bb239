#pragma once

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

/// A number that rules compare. Short ones are whole millionths; GMP has the rest.
class Number {
public:
    explicit Number(std::int64_t count) : millionths_(count * kOne) {}

    /// Reads as GMP does: "1 2" is 12, "1E3" is 1000, "+5" is none. Throws std::invalid_argument for what is
    /// no number.
    explicit Number(const char* text);

    /// Below 0 when this one is less than the other, and above 0 when it is greater.
    int Compare(const Number& other) const;

private:
    static constexpr std::int64_t kOne = 1'000'000;

    mpf_class AsLong() const;

    std::int64_t millionths_ = 0;
    std::optional<mpf_class> long_;  ///< in place of the millionths
};

/// A number of a rule, kept as it is written. There are thousands, and few are ever asked for.
class RuleNumber {
public:
    explicit RuleNumber(std::string written) : written_(std::move(written)) {}

    /// Throws for "- 5", which rules may hold: it spoils only the judgement for which it is needed.
    Number Value() const { return Number(written_.c_str()); }
    bool IsReadable() const;

private:
    std::string written_;
};

}  // namespace Zireru4::SN
